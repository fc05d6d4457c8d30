// The system information manager on a Mac of the test's own, over the real platform layer.

#pragma once

#include <string>
#include <vector>

#include "Dev/BL/SYSINFO/manager.h"
#include "tests/support/machine.h"

class Host {
 public:
  explicit Host(const std::vector<std::string>& drives = {"system"}) : machine_(drives) {
    manager_->SetHOSTOPS(platform_.get());
  }

  ISIM* operator->() const { return manager_.get(); }

  // The host record as it is after an update.
  const SysInfo& Record() const {
    manager_->UpdateSysInfo();
    return *manager_->GetSysInfo();
  }

 private:
  control::TestMachine machine_;
  Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  Owned<ISIM> manager_ = HandedOut<ISIM>(GetNewSysInfoManager);
};

inline void Set(const std::string& key, const std::string& value) {
  control::Run({"set", key, value});
}
