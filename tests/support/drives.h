// The disk information manager over the whole storage layer, as features find it.

#pragma once

#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/claims.h"
#include "Dev/BL/SYSINFO/manager.h"
#include "tests/support/service.h"

class Drives {
 public:
  explicit Drives(const std::vector<std::string>& drives) : service_(drives) { Start(); }
  Drives() { Start(); }  // on the Mac that this process has already

  // Lists the drives anew, and reads them all.
  void Scan() {
    service_.Scan();
    manager_->SetZOR(&service_.List(), &service_.Manager());
    manager_->UpdateDiskInfo();
  }

  IDIM* operator->() const { return manager_.get(); }
  IDIM& operator*() const { return *manager_; }

  // Its index; the number of drives when it isn't listed.
  unsigned IndexOf(const std::string& drive) const {
    const std::string disk = DiskOf(drive);
    const ISILDevIndex* index = nullptr;
    unsigned i = 0;
    while (service_.List().GetDevIndex(&index, i) == ZOR_OK &&
           "disk" + std::to_string(index->PhyDrvNo()) != disk) {
      ++i;
    }
    return i;
  }
  Owned<IDIComm> Common(const std::string& drive) const {
    return Owned<IDIComm>(manager_->GetNewDiskInfo_Common(IndexOf(drive)));
  }

 private:
  void Start() {
    control::SetClockSpeed(50);  // cards want pauses
    systemInfo_->SetHOSTOPS(platform_.get());
    manager_->SetHOSTOPS(platform_.get());
    manager_->SetSIM(systemInfo_.get());
    manager_->SetZOR(&service_.List(), &service_.Manager());
    manager_->UpdateDiskInfo();
  }

  Service service_;
  Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  Owned<ISIM> systemInfo_ = HandedOut<ISIM>(GetNewSysInfoManager);
  Owned<IDIM> manager_ = HandedOut<IDIM>(GetNewDIM);
};
