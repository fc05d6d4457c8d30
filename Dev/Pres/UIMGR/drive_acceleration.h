// The drive acceleration: its state, and the update of its module in steps (INotifyUIM tells of
// them).
//
// What was downloaded waits until the acceleration is off, which may take long. It stays with the
// version manager that fetched it, whatever a rescan puts in its place. If another module was
// updated meanwhile, it is gone: the version manager would now install that one. So what was
// ordered is fetched anew.

#pragma once

#include "Dev/Pres/UIMGR/notify_uim.h"
#include "Dev/Pres/UIMGR/state.h"

struct U1_UpdateReqData;

class DriveAcceleration {
 public:
  explicit DriveAcceleration(UIMgrState& state) : state_(state) {}

  bool DownloadVardenUpdate(const char* serialNumber, const wchar_t* featureCode, bool isOrdered);
  bool ReplaceVardenUpdate(bool isOrdered);
  bool ForceDeleteVardenUpdate();
  void WriteVARDENT3Data(std::string serialNumber, std::string targetVersion, uint8_t state);
  void End() { downloadedBy_.reset(); }
  static VardenStatusInfo GetVardenStatus();

 private:
  bool FindModule(const std::wstring& serialNumber, const std::string& featureCode,
                  U1_UpdateReqData& request);
  bool _DownloadVardenUpdate(bool isOrdered);  // the gate is locked
  std::unique_lock<UpdateGate> Turn(bool isOrdered);
  std::shared_ptr<IVM> TakeDownload();

  UIMgrState& state_;
  // The update gate guards what follows: what was asked for last, and what was downloaded.
  std::wstring serialNumber_;
  std::string featureCode_;
  std::shared_ptr<IVM> downloadedBy_;
  unsigned number_ = 0;  // the feature's
  std::string version_;
  unsigned moduleUpdates_ = 0;  // how many there had been
};
