// Claims of drives that end with their scope.
//
//   DriveClaim claim(drives, i);
//   if (!claim) return 2;
//   ...
//   claim->UpdateSMARTInfo();

#pragma once

#include <utility>

#include "Dev/BL/DRIVEINFO/manager.h"

// One drive. Waits for it; empty when there is no such drive.
class DriveClaim {
 public:
  DriveClaim() = default;
  DriveClaim(const IDIM& drives, unsigned drive) : drive_(static_cast<unsigned char>(drive)) {
    if (drive == drive_ && drives.ClaimDeviceLock(drive_, &token_) == 1) drives_ = &drives;
  }
  DriveClaim(DriveClaim&& other) noexcept { *this = std::move(other); }
  DriveClaim& operator=(DriveClaim&& other) noexcept {
    std::swap(drives_, other.drives_);
    std::swap(token_, other.token_);
    std::swap(drive_, other.drive_);
    return *this;
  }
  ~DriveClaim() { GiveBack(); }

  void GiveBack() {
    if (drives_ != nullptr) std::exchange(drives_, nullptr)->ReleaseDeviceLock(drive_);
  }

  explicit operator bool() const { return drives_ != nullptr; }
  IDIMOwningDev* operator->() const { return token_; }

 private:
  const IDIM* drives_ = nullptr;  // while the claim is held
  IDIMOwningDev* token_ = nullptr;
  unsigned char drive_ = 0;
};

// All drives. Waits until nobody holds one.
class AllDrivesClaim {
 public:
  explicit AllDrivesClaim(const IDIM& drives) : drives_(drives) {
    drives_.ClaimAllDeviceLock(&token_);
  }
  AllDrivesClaim(const AllDrivesClaim&) = delete;
  AllDrivesClaim& operator=(const AllDrivesClaim&) = delete;
  ~AllDrivesClaim() { drives_.ReleaseAllDeviceLock(); }

  IDIMOwningAllDev* operator->() const { return token_; }

 private:
  const IDIM& drives_;
  IDIMOwningAllDev* token_ = nullptr;
};
