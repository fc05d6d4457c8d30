// The update worker: the application, feature modules, the firmware of internal drives.
//
// Its runs take minutes, and belong on the UI manager's update thread (update_starts.h). They
// report their stages and their one result through the service's callbacks.

#pragma once

#include <list>
#include <string>

class PerfMonitor;
class UpdateStarts;
struct UIMgrState;

class UpdateThread {
 public:
  UpdateThread(UIMgrState& state, PerfMonitor& perfMonitor, UpdateStarts& updates)
      : state_(state), perfMonitor_(perfMonitor), updates_(updates) {}

  void UpdateTalveronThread();
  void UpdateFirmwareThread(std::list<unsigned> disks);
  void UpdateFeatureThread(const std::string& feature);

 private:
  UIMgrState& state_;
  PerfMonitor& perfMonitor_;
  UpdateStarts& updates_;  // hears of results
};
