// The manager of the maker's portable drives, for features that need it now and then: loaded for
// one command.

#pragma once

#include "Dev/App/FeatCommon/loading.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/BL/PORTLOGIC/manager.h"
#include "Dev/BL/WHOLEDISK/unmounted_disk.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "outside/include/feature_plugin.h"

// Knows all drives, but not the platform layer. Empty when it isn't there; the log tells why, in
// the plug-in's name.
inline Loaded<IPSSD> LoadRIRAManager(IFeatCommonObjs& host, const wchar_t* module) {
  auto manager =
      LoadAsFeature<CreatePortLogicFunction>(module, __func__, "PORTLOGIC", "CreateNew_RIRA");
  if (!manager) return manager;
  manager->Init();
  manager->SetZOR(host.GetZORManager(), host.GetDevIndexList());
  manager->SetDIM(host.GetDIM());
  return manager;
}

// ISIL_PortableSSD::eMode. None: the drive doesn't say.
inline std::optional<uint8_t> ModeOf(IPSSD& manager, uint8_t disk) {
  IPSSD::Status status;
  bool hasFingerprints = false;
  if (manager.GetState(disk, status, hasFingerprints) != IPSSD::eResult_Done) return std::nullopt;
  return status.mode;
}

// Whether a drive can be reset as it has been unmounted. If not, somebody saves files there, and
// would be told that they are safe. What a locked drive shows is no file of his, and may stay.
inline bool CanBeReset(const UnmountedDisk& volumes, IPSSD& manager, uint8_t disk) {
  return volumes || ModeOf(manager, disk) == ISIL_PortableSSD::eMode_Locked;
}

enum class Relinked {
  kBack,
  kStayed,  // it has refused to leave, or somebody else changes it
  kAway,    // it may still come back
};

// Makes a drive leave the bus and come back, so that the computer looks at it anew. Files that are
// open on it are torn off.
inline Relinked Relink(IPSSD& manager, IPSSD::eRelinkEvent reason, const WholeDrive& drive) {
  manager.SetBlockRelinkEvent(reason);
  if (manager.Relink(drive.Index()) == IPSSD::eResult_Done) return Relinked::kBack;
  return drive.DiskNumber() ? Relinked::kStayed : Relinked::kAway;
}
