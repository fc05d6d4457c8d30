// The storage layer on a Mac of the test's own, as the service uses it.

#pragma once

#include <gmock/gmock.h>

#include <optional>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "tests/support/machine.h"

inline Owned<ISILManager> ReadyManager() {
  Owned<ISILManager> manager(CreateNew_ZOR_Manager());
  EXPECT_EQ(manager->Init(), ZOR_OK);
  return manager;
}

// In the list.
inline unsigned PlaceOf(const ISILDevIndexList& list, const std::string& drive) {
  const std::string disk = DiskOf(drive);
  for (unsigned i = 0; i < list.GetCount(); ++i) {
    const ISILDevIndex* index = nullptr;  // none: that drive is away
    const bool found = list.GetDevIndex(&index, i) == ZOR_OK;
    if (found && "disk" + std::to_string(index->PhyDrvNo()) == disk) return i;
  }
  throw std::runtime_error("not found: " + drive);
}

class Service {
 public:
  explicit Service(const std::vector<std::string>& drives) : machine_(std::in_place, drives) {
    Start();
  }
  Service() { Start(); }  // on the Mac that this process has already

  void Scan() {
    ISILDevIndexList* list = nullptr;
    EXPECT_EQ(manager_->Scan(&list), ZOR_OK);
    list_.reset(list);
  }

  ISILManager& Manager() const { return *manager_; }
  ISILDevIndexList& List() const { return *list_; }  // of the last scan

  unsigned PlaceOf(const std::string& drive) const { return ::PlaceOf(*list_, drive); }
  const ISILDevIndex& Index(const std::string& drive) const {
    const ISILDevIndex* index = nullptr;
    list_->GetDevIndex(&index, PlaceOf(drive));
    return *index;
  }

  // Null when nobody serves the request.
  template <class Interface>
  Owned<Interface> Make(const ISILDevIndex& index) const {
    return ::Make<Interface>(*manager_, index);
  }
  template <class Interface>
  Owned<Interface> Make(const std::string& drive) const {
    auto object = Make<Interface>(Index(drive));
    EXPECT_TRUE(object) << drive << " " << Interface::kInterface;
    return object;
  }
  // For tables of identifiers: `Execute` has the same place in all these interfaces.
  Owned<ISILDevVUEnable> MakeById(const ISILDevIndex& index, const char* id) const {
    void* object = nullptr;
    manager_->CreateObj(&object, &index, id);
    return Owned<ISILDevVUEnable>(static_cast<ISILDevVUEnable*>(object));
  }

 private:
  void Start() {
    BecomeTheService();
    StartDesktopApplication();
    manager_ = ReadyManager();
    Scan();
  }

  std::optional<control::TestMachine> machine_;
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
  const auto proof = service.Make<ISILDevSSDAuth>(drive);
  proof->SetPayload(payload);
  const int result = proof->Execute();
  payload = proof->GetPayload();
  return result;
}

inline int Update(const Service& service, const std::string& drive, const Bytes& image) {
  const auto update = service.Make<ISILDevFWUpdate>(drive);
  update->SetFWFileBuffer(image.data());
  update->SetFWFileSize(static_cast<unsigned>(image.size()));
  return update->Execute();
}
