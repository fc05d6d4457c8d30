// The disk information manager over the whole storage layer, on a Mac of the test's own.

#pragma once

#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/claims.h"
#include "Dev/BL/SYSINFO/manager.h"
#include "tests/support/service.h"

class Drives {
 public:
  explicit Drives(const std::vector<std::string>& drives = {}) : machine_(drives) {
    BecomeTheService();
    StartDesktopApplication();
    systemInfo_->SetHOSTOPS(platform_.get());
    systemInfo_->UpdateSysInfo();
    manager_->SetHOSTOPS(platform_.get());
    manager_->SetSIM(systemInfo_.get());
    Scan();
  }

  // Lists the drives anew, and reads them all.
  void Scan() {
    auto found =
        HandedOut<ISILDevIndexList>([&](ISILDevIndexList** list) { return storage_->Scan(list); });
    manager_->SetZOR(found.get(), storage_.get());
    list_ = std::move(found);
    manager_->UpdateDiskInfo();
  }

  IDIM* operator->() const { return manager_.get(); }
  IDIM& operator*() const { return *manager_; }

  // Its index; the number of drives when it isn't listed.
  unsigned IndexOf(const std::string& drive) const {
    const ISILDevIndex* index = nullptr;
    unsigned i = 0;
    while (list_->GetDevIndex(&index, i) == ZOR_OK &&
           "disk" + std::to_string(index->PhyDrvNo()) != DiskOf(drive)) {
      ++i;
    }
    return i;
  }
  Owned<IDIComm> Common(const std::string& drive) const {
    return Owned<IDIComm>(manager_->GetNewDiskInfo_Common(IndexOf(drive)));
  }

 private:
  control::TestMachine machine_;
  Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  Owned<ISIM> systemInfo_ = HandedOut<ISIM>(GetNewSysInfoManager);
  Owned<ISILManager> storage_ = ReadyManager();
  Owned<ISILDevIndexList> list_;
  Owned<IDIM> manager_ = HandedOut<IDIM>(GetNewDIM);
};
