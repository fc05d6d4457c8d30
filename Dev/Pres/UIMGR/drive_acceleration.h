// The drive acceleration: its state, and the update of its module in steps (INotifyUIM tells of
// them).

#pragma once

#include "Dev/Pres/UIMGR/common.h"
#include "Dev/Pres/UIMGR/notify_uim.h"
#include "Dev/Pres/UIMGR/state.h"

class DriveAcceleration {
 public:
  DriveAcceleration(ICommon& common, UIMgrState& state) : common_(common), state_(state) {}

  bool DownloadVardenUpdate(const char* serialNumber, const wchar_t* featureCode);
  bool ReplaceVardenUpdate();
  bool ForceDeleteVardenUpdate();
  void WriteVARDENT3Data(std::string serialNumber, std::string targetVersion, uint8_t state);
  static VardenStatusInfo GetVardenStatus();

 private:
  ICommon& common_;
  UIMgrState& state_;
};
