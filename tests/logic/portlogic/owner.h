// The owner of a portable drive, who asks the portable-drive manager for everything.

#pragma once

#include <chrono>
#include <string>

#include "Dev/BL/PORTLOGIC/manager.h"
#include "tests/support/log_records.h"
#include "tests/support/portable_drive.h"
#include "tests/support/service.h"

inline constexpr char kPassword[] = "a password";

class Owner {
 public:
  explicit Owner(const std::string& drive) : drive_(drive), mac_(drive) {
    logic_->SetHOSTOPS(platform_.get());
    Find();
  }

  IPSSD* operator->() const { return logic_.get(); }

  // Lists the drives anew. It is alone with the system's, so that one of them is its number.
  void Find() {
    service_.Scan();
    logic_->SetZOR(&service_.Manager(), &service_.List());
    const ISILDevIndex* index = nullptr;
    for (disk = 0; service_.List().GetDevIndex(&index, disk) == ZOR_OK; ++disk) {
      if (index == &service_.Index(drive_)) return;
    }
  }

  // After a relink.
  void AwaitReturn() {
    mac::Sleep(std::chrono::seconds(3));
    Find();
  }
  void Replug() {
    if (!DiskOf(drive_).empty()) Macctl("detach " + drive_);
    Macctl("attach " + drive_);
    Find();
  }

  void Set(std::vector<std::string> options) const {
    options.insert(options.begin(), {"drive", drive_});
    control::Run(options);
  }

  IPSSD::Status State() const {
    IPSSD::Status status;
    bool hasFingerprints = false;
    EXPECT_EQ(logic_->GetState(disk, status, hasFingerprints), 1);
    return status;
  }
  int Mode() const { return State().mode; }

  const Service& service() const { return service_; }
  const ICPLManager& platform() const { return *platform_; }

  unsigned char disk = 0;

 private:
  // Scans and relinks have pauses.
  struct FastMac {
    explicit FastMac(const std::string& drive) : machine({drive}) { control::SetClockSpeed(1000); }
    control::TestMachine machine;
  };

  const std::string drive_;
  const FastMac mac_;
  Service service_;
  Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  Owned<IPSSD> logic_ = HandedOut<IPSSD>(CreateNew_RIRA);
};
