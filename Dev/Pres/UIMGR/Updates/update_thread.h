// The update worker: the application, feature modules, the firmware of internal drives.
//
// Its runs take minutes, and belong on the UI manager's update thread (update_starts.h). They
// report their stages and their one result through the service's callbacks.

#pragma once

#include <list>
#include <string>

class ICommon;

class UpdateThread {
 public:
  explicit UpdateThread(ICommon* common) : common_(common) {}

  void UpdateTalveronThread();
  void UpdateFirmwareThread(std::list<unsigned> disks);
  void UpdateFeatureThread(const std::string& feature);

 private:
  ICommon* common_;
};
