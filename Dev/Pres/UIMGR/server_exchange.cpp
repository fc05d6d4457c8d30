// The exchange with the server: the computer and its drives are described, and its answer tells
// what each can do.

#include <iomanip>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/SYSINFO/manager.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/together.h"
#include "Dev/Pres/UIMGR/feat_list.h"
#include "outside/include/featmodules.h"

namespace {

struct DescribedDrive {
  unsigned disk;
  Owned<IDIComm> record;  // null: the drive has just left
  SysInfoForUPPLC controller;
};

// Each controller is looked up in the device registry, which takes its time: so side by side.
std::vector<DescribedDrive> DescribeDrives(const IDIM& disks, ISIM& host) {
  std::vector<DescribedDrive> drives;
  for (unsigned disk = 0; disk < disks.GetDiskCount(); ++disk)
    drives.push_back({disk, Owned<IDIComm>(disks.GetNewDiskInfo_Common(disk)), {}});

  std::vector<std::function<void()>> lookUps;
  // The look-ups are made when `drives` is complete, as a later push_back could move the elements
  // that they refer to. Each writes to the `controller` of its own drive.
  for (DescribedDrive& drive : drives) {
    if (!drive.record) continue;
    lookUps.push_back([&host, &drive] {
      const auto number = static_cast<unsigned char>(drive.record->GetPhysicalDriveNumber());
      host.UpdateSysInfoForUPPLC(&drive.controller, number);
    });
  }
  RunTogether(L"UIMGR", lookUps);
  return drives;
}

// Some drives have no revision that the server could know them by.
std::string RevisionForServer(const IDIComm& drive) {
  const std::string revision = FeatList::PolicyRevision(drive);
  // "N/A" becomes "NOTVALID" for an isOrvendaSDC drive; from others it goes out as it is.
  return drive.isOrvendaSDC() && revision == "N/A" ? "NOTVALID" : revision;
}

std::string SecureArea(const IDIComm& drive) {
  if (!drive.IsOrvendaRIRA()) return "";
  std::ostringstream text;
  // Eight digits with leading zeros: 0x1a2b comes out as 00001a2b.
  text << std::hex << std::setw(8) << std::setfill('0') << drive.GetSAreaVersion();
  return text.str();
}

// The caller has to make sure that `record` isn't null.
void AddToReport(const DescribedDrive& drive, IVM& versions) {
  const IDIComm& record = *drive.record;
  const DRIVER_INFO_FORUPPLC& controller = drive.controller.driverInfo;
  versions.AddSSDInfo(record.GetModelName(), record.GetCapacity(), record.GetSerialNo(),
                      controller.driverName.c_str(), controller.driverVersion.c_str(),
                      RevisionForServer(record).c_str(), controller.vendorId.c_str(),
                      controller.deviceId.c_str(), record.GetReadBuffer(),
                      controller.revisionId.c_str(), record.GetInterface(), record.GetBBVersion(),
                      SecureArea(record).c_str());
}

// Tells the server of the drives, and how their last firmware updates went.
void ReportDrives(const std::vector<DescribedDrive>& drives, const IDIM& disks, IVM& versions) {
  versions.ClearSSDInfo();
  for (const DescribedDrive& drive : drives) {
    // With disk 1 of three gone, disks 0 and 2 are added as the first and second entries, so a
    // position in the reported list isn't a disk number.
    if (!drive.record) continue;
    const Owned<ISICommon> health(disks.GetNewSmartInfo_Common(drive.disk));
    if (!health) {
      TP_LOG_AS("GetFeatureListViaT2", L"UIMGR", Failure,
                L"Failed to get smart object for disk[" << drive.disk << L"]");
    }
    AddToReport(drive, versions);
    // A drive without a health record is still reported and checked, with 0 in place of GetPOC.
    versions.CheckFWUpdateT3File(drive.record->GetSerialNo(), drive.record->GetFWRevision(),
                                 health ? health->GetPOC() : 0);
  }
  // This comes after the loop, so that each reported drive has had its check before the files are
  // deleted.
  versions.DeleteT3FWFileAndFolder();
}

// Language and version are read back from the version manager, so the scan has to set them there
// before the exchange. The language goes out in capitals: "en" is sent as "EN".
void ReportSystem(const SysInfoUPPLCNonDevice& host, int machineType, IVM& versions) {
  std::string language, version;
  versions.GetTalveronLanguage(language);
  versions.GetTalveronCurrentVersion(version);
  versions.SetSystemInfo(host.os.name.c_str(), host.os.version.c_str(),
                         host.os.architecture.c_str(), host.motherboard.cpuVendor.c_str(),
                         host.memory.physicalTotal.c_str(),
                         tp_strutils::UpperCase(language).c_str(), version.c_str(), machineType);
}

}  // namespace

// Returns 1 however the exchange went; the outcome is in the network fields that TakeNetworkState
// stores.
int FeatList::GetFeatureListViaT2() {
  FEATMODULES& modules = *state_.featModules.get();
  ISIM& host = *modules.GetSIM();
  // Held for the whole exchange, so that the report, its answer and the notices belong to one
  // version manager, which also stays alive until the end.
  const std::shared_ptr<IVM> versions = state_.verMgr.get();

  const std::vector<DescribedDrive> drives = DescribeDrives(*modules.GetDIM(), host);
  ReportDrives(drives, *modules.GetDIM(), *versions);
  const int machineType = drives.empty() ? 0 : drives.front().controller.systemType;
  ReportSystem(*host.GetSysInfoForUPPLC_NonDevice(), machineType, *versions);
  versions->SendT2AndParseData();

  // The network state goes first, because TakeServerNotices throws when the server's lists don't
  // match in length. The state has then been stored and announced already.
  TakeNetworkState(*versions);
  TakeServerNotices(*versions);
  return 1;
}

void FeatList::TakeNetworkState(IVM& versions) {
  // Plain bools take the values first, as the fields in the state are atomics.
  bool networkConnErr = false, proxyOrOtherErr = false, certAuthErr = false, svrComErr = false;
  versions.GetNetworkState(networkConnErr, proxyOrOtherErr, certAuthErr, svrComErr);
  state_.networkConnErr = networkConnErr;
  state_.proxyOrOtherErr = proxyOrOtherErr;
  state_.certAuthErr = certAuthErr;
  state_.svrComErr = svrComErr;
  state_.httpStatusCode = versions.GetHttpStatusCode();
  // Called when all five fields are stored, so the callback can read this exchange's values. It is
  // called even if none of them differs from before.
  if (const auto changed = state_.networkStateCb) changed();
}
