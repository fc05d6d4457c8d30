// What others tell the UI manager or ask of it from inside: the telemetry controller, and the
// service on behalf of a feature. `IUIManager::GetUIMListener` gives the one object.

#pragma once

#include <cstdint>
#include <string>

// The state of the drive acceleration.
struct VardenStatusInfo {
  static constexpr int32_t kActive = 4;  // on a drive of this computer

  int32_t status = 0;
  std::string serialNumber;  // of that drive
  uint32_t detail = 0;       // the outside library's own code
  // Its module must not be replaced then. It may be on with an error that nobody knows.
  bool isInUse = false;
};

// Any thread may call, but from the first scan's end on.
class INotifyUIM {
 public:
  virtual void SMARTComplete() = 0;
  virtual void UninstallreportComplete() = 0;

  // The drive acceleration's module is updated in steps, since it must be off meanwhile: download,
  // then install or discard what was downloaded. True: done. While the acceleration is in use,
  // nothing is installed, and the download discarded. All of them wait, the download for the
  // server, and so does an ordered installation if another module was updated since the download.
  // What nobody has ordered gets 10 s there, and isn't done while a scan or an update runs.
  virtual bool DownloadVardenUpdate(const char* serialNumber, const wchar_t* featureCode,
                                    bool isOrdered = true) = 0;
  virtual bool ReplaceVardenUpdate(bool isOrdered = true) = 0;
  virtual bool ForceDeleteVardenUpdate() = 0;
  virtual void WriteVARDENT3Data(std::string serialNumber, std::string targetVersion,
                                 uint8_t state) = 0;
  virtual VardenStatusInfo GetVardenStatus() = 0;

  // The counts of earlier days, as the telemetry feature stored them; empty when there are none.
  virtual void GetFeatureUsageComplete(const std::string& usage) = 0;

 protected:
  ~INotifyUIM() = default;  // it lives and ends with the UI manager
};
