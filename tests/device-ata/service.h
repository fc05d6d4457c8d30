// The storage layer on a Mac of the test's own, as the service uses it.

#pragma once

#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <vector>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "mac/control/control.h"
#include "mac/process.h"

namespace control = mac::control;
using Bytes = std::vector<unsigned char>;

class Service {
 public:
  explicit Service(const std::vector<std::string>& drives)
      : Service(std::make_unique<control::TestMachine>(drives)) {}

  // Without a machine it runs on the one that this process has already.
  explicit Service(std::unique_ptr<control::TestMachine> machine) : machine_(std::move(machine)) {
    control::SetIdentity(product::kSigningTeam, product::kServiceIdentifier);
    control::AddProcess(mac::NSUserName(),  // portable drives are looked for while it runs
                        "/Applications/OrvendaTalveron.app/Contents/MacOS/OrvendaTalveron");
    manager_.reset(CreateNew_ZOR_Manager());
    EXPECT_EQ(manager_->Init(), ZOR_OK);
    Scan();
  }

  void Scan() {
    ISILDevIndexList* list = nullptr;
    EXPECT_EQ(manager_->Scan(&list), ZOR_OK);
    list_.reset(list);
  }

  const ISILDevIndex& Index(const std::string& drive) const {
    std::string disk;
    for (const mac::Value& row : control::Run({"show", "drives"}).items()) {
      if (row["name"].asString() == drive) disk = row["disk"].asString().substr(4);
    }
    const ISILDevIndex* index = nullptr;
    for (unsigned i = 0; list_->GetDevIndex(&index, i) == ZOR_OK; ++i) {
      if (std::to_string(index->PhyDrvNo()) == disk) return *index;
    }
    throw std::runtime_error("not found: " + drive);
  }

  // Null when nobody serves the request.
  template <class Interface>
  Owned<Interface> Make(const ISILDevIndex& index, const char* id) const {
    void* object = nullptr;
    manager_->CreateObj(&object, &index, id);
    return Owned<Interface>(static_cast<Interface*>(object));
  }
  template <class Interface>
  Owned<Interface> Make(const std::string& drive, const char* id) const {
    auto object = Make<Interface>(Index(drive), id);
    EXPECT_TRUE(object) << drive << " " << id;
    return object;
  }

 private:
  std::unique_ptr<control::TestMachine> machine_;
  Owned<ISILManager> manager_;
  Owned<ISILDevIndexList> list_;
};
