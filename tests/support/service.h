// The storage layer on a Mac of the test's own, as the service uses it.

#pragma once

#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <vector>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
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

// A drive that no scan has found, or not in this way.
struct Request : ISILDevIndex {
  Request(eIntfType type, std::string detail, std::string path = "entry_id:0,disk_num:2,")
      : type(type), detail(std::move(detail)), path(std::move(path)) {}
  eIntfType IntfType() const override { return type; }
  const char* DevPath() const override { return path.c_str(); }
  const char* Detail() const override { return detail.c_str(); }
  uint32_t PhyDrvNo() const override { return 255; }

  eIntfType type;
  std::string detail, path;
};

// The answer takes the place of the challenge.
inline int Prove(const Service& service, const std::string& drive, Bytes& payload) {
  const auto proof = service.Make<ISILDevSSDAuth>(drive, kInterfaceDevSsdAuth);
  proof->SetPayload(payload);
  const int result = proof->Execute();
  payload = proof->GetPayload();
  return result;
}

inline int Update(const Service& service, const std::string& drive, const Bytes& image) {
  const auto update = service.Make<ISILDevFWUpdate>(drive, kInterfaceDevFwUpdate);
  update->SetFWFileBuffer(image.data());
  update->SetFWFileSize(static_cast<unsigned>(image.size()));
  return update->Execute();
}
