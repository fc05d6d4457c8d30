// Power settings of one drive, and a few facts about it.
//
//   auto logic = LoadObject<CreatePerfLogicFunction>("PERFLOGIC", "GetNewPERFLOGIC");
//   logic->SetDiskIndex(disk);
//   logic->SetZOR(manager, list);
//   if (logic->DoEnableLPM()) ...
//
// Each operation asks the drive once, on its caller's thread; one thread at a time. They are true
// when the drive has done it. On a failure nothing is written to an output, unless the drive's own
// object has done so. No device-family plug-in serves these settings yet: then all are false.

#pragma once

#include <cstdint>

#include "Dev/CPL/manager.h"
#include "Dev/ZOR/ZORCommon/manager.h"

class IPERFLOGIC {
 public:
  virtual ~IPERFLOGIC() = default;
  virtual void Release() = 0;

  // Both stay the caller's, and may be replaced between operations.
  virtual void SetDiskIndex(uint32_t diskIndex) = 0;  // the place in the list
  virtual void SetZOR(const ISILManager* manager, const ISILDevIndexList* devices) = 0;

  // Asks the drive for the next two, which stay as they were when that fails.
  virtual bool RetrieveDiskInfo() = 0;
  virtual bool IsDiskSupportTrim() = 0;
  virtual bool IsDiskSecurityLocked() = 0;
  virtual bool DoDiskIdentify() = 0;

  // The low power mode.
  virtual bool DoEnableLPM() = 0;
  virtual bool DoDisableLPM() = 0;
  virtual bool IsLPMEnabled(bool& enabled) = 0;

  // How much power the drive may draw. Levels travel unchanged; the drive knows what they mean.
  virtual bool GetPowerLevelingSupported(bool& supported) = 0;
  virtual bool GetMaxPower(uint8_t& level) = 0;
  virtual bool SetMaxPower(uint8_t level) = 0;

  // A file of our own on a volume, named by its mount point. `SetCPL` comes before the second one.
  virtual bool DeleteTempfiles(const wchar_t* volume) = 0;
  virtual bool CreateFilesAndFlushInVolume(const wchar_t* volume) = 0;
  virtual void SetCPL(const ICPLManager* manager) = 0;
};

// Answers 1; 0 leaves `out` as it was.
extern "C" int GetNewPERFLOGIC(IPERFLOGIC** out);
using CreatePerfLogicFunction = int (*)(IPERFLOGIC**);
