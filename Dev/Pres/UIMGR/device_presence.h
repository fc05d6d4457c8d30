// Whether a drive is still attached, and which portable drives came while the service runs.

#pragma once

#include <string>

#include "Dev/Pres/UIMGR/state.h"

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
