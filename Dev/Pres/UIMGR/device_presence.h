// Whether a drive is still attached, which portable drives came while the service runs, and which
// haven't left since their update.

#pragma once

#include <string>

#include "Dev/Pres/UIMGR/state.h"

// Where the drive is attached, until it leaves. Empty: nobody knows it.
std::string DevicePathOf(const UIMgrState& state, unsigned disk);
// As `AdditionalFeatureForOneDrive` has it.
bool IsUpdated(UIMgrState& state, unsigned disk);
void SetUpdated(UIMgrState& state, unsigned disk);

class DevicePresence {
 public:
  explicit DevicePresence(UIMgrState& state) : state_(state) {}

  bool PingDevice(const unsigned& disk);
  bool PingDevice(const std::string& devicePath);

  void AddDeviceSeq(const std::string& serialNumber);
  void RemoveDeviceSeq(const std::string& serialNumber);

 private:
  UIMgrState& state_;
};
