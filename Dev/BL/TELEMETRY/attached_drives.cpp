/*
 * Turns the attached solid-state drives into JSON records. `ReadAttachedDrives` walks the
 * manager's indexes, gets each drive's common and SMART objects, and passes over drives that fail
 * the filter. A `Recorder` then picks the kind of record by how the drive is connected, fills in
 * what that kind has of its own, and ends in `Filled`, which adds what all kinds share. The
 * benchmark log is read once for the whole walk and matched to drives by serial number. A null
 * record means that the drive is left out.
 */
#include "Dev/BL/TELEMETRY/attached_drives.h"

#include <algorithm>
#include <string>

#include "Dev/BL/TELEMETRY/drive_records.h"
#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/whole_file.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"

namespace {

constexpr wchar_t kModule[] = L"TELEMETRY";
constexpr wchar_t kBenchmarkFile[] = L"/PB/PB_LOG.txt";

// Holds what is asked of the manager for one drive, and frees both objects with it. Either may be
// null; `IsFITAbleDisk` has to pass before anything else uses them.
struct Drive {
  Drive(const IDIM& drives, unsigned index)
      : index(index),
        type(drives.GetIntfTypeOfDev(index)),
        common(drives.GetNewDiskInfo_Common(index)),
        smart(drives.GetNewSmartInfo_Common(index)) {}

  const unsigned index;
  const eDIM_IntfType type;
  const Owned<IDIComm> common;
  const Owned<ISICommon> smart;
};

bool IsFITAbleDisk(const Drive& drive) {
  // The null checks must stay in front, as the rest of the line goes through both pointers.
  return drive.common && drive.smart && drive.common->IsSSD() && !drive.common->IsRemovable() &&
         drive.smart->IsSmartChecksumValidate();
}

// Needs a drive whose `common` exists. The type counts as well: the same model on plain SATA is
// not portable here and gets the SATA record.
bool IsPortable(const Drive& drive) {
  return drive.common->IsOrvendaRIRA() &&
         (drive.type == DIM_NVME || drive.type == DIM_USB_SATA || drive.type == DIM_USB_NVME);
}

const char* _AuthStatus(eDIM_AuthMode mode) {
  switch (mode) {
    case DIM_AUTH_REQUIRED:
      return "ALLOW";
    case DIM_AUTH_TRUSTED:
      return "BYPASS";
    // Any mode but the two above blocks, including ones added later.
    default:
      return "BLOCK";
  }
}

// Free and used bytes of each volume: "400-600|0-300|".
std::string Volumes(const IDIComm& drive) {
  std::string text;
  for (const IDIComm::VOLUME_INFO& volume : drive.GetVolumeInfoList()) {
    // Both sizes are unsigned, so a free size above the total would wrap to a huge number. With
    // 1000 in total and 400 free, 600 are used; with 1200 free, the minimum makes it 0.
    const uint64_t used = volume.totalSize - std::min(volume.freeSize, volume.totalSize);
    text += std::to_string(volume.freeSize) + "-" + std::to_string(used) + "|";
  }
  return text;
}

// What the performance benchmark has noted of all drives; null before it has ever run.
Json::Value BenchmarkHistory() {
  const auto text = ReadWholeFile(ProductFile(kBenchmarkFile));
  if (!text) TP_LOG(kModule, Failure, L"Failed to open PB History file");
  // An empty log is treated like an absent one, but without a failure in the logger.
  if (!text || text->empty()) return {};
  const auto history = ParseJson(*text);
  if (!history) TP_LOG(kModule, Failure, L"Fail to Parse Performance Benchmark Log to Json");
  return history.value_or(Json::Value());
}

// Null also when the history isn't what it should be: that costs no drive its record.
Json::Value LatestBenchmark(const Json::Value& history, const std::string& serialNumber) try {
  // The first entry with this serial number wins. A null history has no entries, so the drive
  // simply gets a null result.
  for (const Json::Value& entry : history["LOG_INFO"]) {
    if (entry["SERIAL_NO"].asString() != serialNumber) continue;
    Json::Value latest;
    latest["LATEST_DATA"] = entry["LATEST_DATA"];
    return latest;
  }
  return {};
} catch (const Json::Exception&) {
  TP_LOG(kModule, Failure, L"Unexpected JSON exception");
  return {};
}

// 1 the drive uses the host's memory, 2 it could, 0 it can't.
unsigned HMBUsage(const IDIComm& drive) {
  if (drive.IsHMBEnabled()) return 1;
  // The conditional takes in the whole `||`, so either kind of support gives 2. Enabled has been
  // answered before, and wins over both.
  return drive.IsHMBSupprotedDisabledOverRS2() || drive.IsHMBSupprotedUnderRS1WithSC() ? 2 : 0;
}

std::string OptionRomVersion(const IDIComm& drive) {
  const std::string version = drive.GetORVersion();
  return version.empty() ? "0" : version;
}

// -1 when nobody knows, -2 when the drive has no such levels.
int MaxPowerLeveling(const Storage& storage, unsigned drive) {
  constexpr int kOk = 1, kNotSupported = 9;
  const auto levels = storage.Make<ISILDevMaxPower>(drive);
  if (!levels) return -1;
  bool isSupported = false;
  const int result = levels->IsPowerLevelingSupported(isSupported);
  // Two answers mean that there are no levels: the call says so itself (9), or it succeeds (1) and
  // leaves the flag false. Any other result falls through to -1.
  if (result == kNotSupported || (result == kOk && !isSupported)) return -2;
  uint8_t highest = 0;
  // `GetMaxPower` is called only after a successful first query. If it fails, the answer is -1 and
  // not the 0 that `highest` began with, since 0 to 255 are real answers.
  return result == kOk && levels->GetMaxPower(highest) == kOk ? highest : -1;
}

// The names of members and getters don't go together, but the server knows them so.
void FillLink(Json::Value& record, const IDINVMe& link) {
  record["NVMeDriverName"] = link.GetCtrlDescription();
  record["NVMeDriverVer"] = link.GetDriverVersion();
  record["NVMeDriverProvider"] = link.GetDriverProvider();
  record["PCICurLinkSpeed"] = std::to_string(link.GetPCICurLinkSpeed());
  record["PCICurLinkWidth"] = std::to_string(link.GetPCICurBandWidth());
  record["PCIMaxLinkSpeed"] = std::to_string(link.GetPCIMaxLinkSpeed());
  record["PCIMaxLinkWidth"] = std::to_string(link.GetPCIMaxBandWidth());
  record["AdvPCISysMaxLinkSpeed"] = std::to_string(link.GetPCISysMaxLinkSpeed());
  record["AdvPCISysMaxLinkWidth"] = std::to_string(link.GetPCISysMaxLinkWidth());
  record["AdvPCISlotMaxLinkSpeed"] = std::to_string(link.GetPCISlotMaxLinkSpeed());
  record["AdvPCISlotMaxLinkWidth"] = std::to_string(link.GetPCISlotMaxLinkWidth());
  record["AdvPCIDriveMaxLinkSpeed"] = std::to_string(link.GetPCIDeviceMaxSpeed());
  record["AdvPCIDriveMaxLinkWidth"] = std::to_string(link.GetPCIDeviceMaxWidth());
  record["AdvPCIDriveCurLinkSpeed"] = std::to_string(link.GetPCIGeneration());
  record["AdvPCIDriveCurLinkWidth"] = std::to_string(link.GetPCICurLinkWidth());
}

// Makes records. What only drives of one kind have comes first; a drive without its extension
// record gets none, which is null.
class Recorder {
 public:
  Recorder(const IDIM& drives, const Storage& storage, int64_t time)
      : drives_(drives), storage_(storage), time_(std::to_string(time)) {}

  Json::Value Record(const Drive& drive) const {
    // Has to come first: a portable drive of type `DIM_NVME` would otherwise be recorded as a
    // built-in NVMe drive. Types that match none of the three give null.
    if (IsPortable(drive)) return MakeRIRADiskInfo(drive);
    if (drive.type == DIM_SATA) return MakeSataDiskInfo(drive);
    if (drive.type == DIM_NVME) return MakeNvmeDiskInfo(drive);
    return {};
  }

 private:
  Json::Value MakeSataDiskInfo(const Drive& drive) const {
    const Owned<IDISata> link(drives_.GetNewDiskInfo_ExtSata(drive.index));
    if (!link) return Missing(L"Sata", drive);
    Json::Value record = FITSataDiskInfo();
    // Across the three kinds, "1" is a drive for which `IsOrvendaSSD` is false; otherwise "0"
    // stands for SATA and "2" for NVMe.
    record["DiskType"] = drive.common->IsOrvendaSSD() ? "0" : "1";
    const uint32_t mode = link->GetAhciMode();
    record["AHCIModeEnabled"] = mode == 1 ? "true" : mode == 2 ? "false" : "fail";
    record["SATAMode"] = link->GetCurSataMode();
    return Filled(std::move(record), drive);
  }

  Json::Value MakeNvmeDiskInfo(const Drive& drive) const {
    const Owned<IDINVMe> link(drives_.GetNewDiskInfo_ExtNVMe(drive.index));
    if (!link) return Missing(L"NVMe", drive);
    Json::Value record = FITNvmeDiskInfo();
    record["DiskType"] = drive.common->IsOrvendaSSD() ? "2" : "1";
    FillLink(record, *link);
    record["OROMVer"] = OptionRomVersion(*drive.common);
    record["HMBUsage"] = HMBUsage(*drive.common);
    record["MaxPowerLeveling"] = MaxPowerLeveling(storage_, drive.index);
    return Filled(std::move(record), drive);
  }

  Json::Value MakeRIRADiskInfo(const Drive& drive) const {
    const bool isSata = drive.type == DIM_USB_SATA;
    // The drive behind the USB bridge decides: a `DIM_USB_NVME` drive gets the NVMe record, and a
    // `USB_SPEED` beside it.
    Json::Value record = isSata ? FITSataDiskInfo() : FITNvmeDiskInfo();
    if (drive.type != DIM_NVME) {  // that one hangs on Thunderbolt
      const Owned<IDIUsb> link(drives_.GetNewDiskInfo_ExtUSB(drive.index));
      if (!link) return Missing(L"USB", drive);
      record["USB_SPEED"] = std::to_string(link->GetUsbSpeed());
    }
    record["DiskType"] = isSata ? "0" : "2";
    if (!isSata) record["OROMVer"] = OptionRomVersion(*drive.common);
    record["IS_PWD_SET"] = drive.common->IsOrvendaRIRAPwdSet() ? "1" : "0";
    record["SMBR"] = std::to_string(drive.common->GetSAreaVersion());
    record["BBFW"] = drive.common->GetBBVersion();
    return Filled(std::move(record), drive);
  }

  static Json::Value Missing(const wchar_t* kind, const Drive& drive) {
    TP_LOG(kModule, Failure, kind << L" Disk object not found: DiskIndex(" << drive.index << L")");
    return {};
  }

  // Takes the half-filled record by value and hands it back complete, so each maker moves its own
  // in and returns the result.
  Json::Value Filled(Json::Value record, const Drive& drive) const {
    const IDIComm& common = *drive.common;
    record["TimeStamp"] = time_;
    record["SerialNumber"] = common.GetSerialNo();
    record["FirmwareVersion"] = common.GetFWRevision();
    record["ModelName"] = common.GetModelName();
    record["DiskCapacity"] = std::to_string(common.GetCapacity());
    record["InterfaceType"] = std::to_string(static_cast<int32_t>(common.GetInterface()));
    record["VolInfo"] = Volumes(common);
    record["BYPASS"] = _AuthStatus(common.GetAuthMode());
    record["IS_GENUINE"] = common.IsOrvendaSSD();
    record["IsOsDisk"] = common.IsOsDisk();
    record["SmartInfo"] = drive.smart->GetSmartDataBuf();
    record["BMResult"] = LatestBenchmark(benchmarks_, common.GetSerialNo());
    return record;
  }

  // Both references are borrowed, and must outlive the recorder.
  const IDIM& drives_;
  const Storage& storage_;
  const std::string time_;
  // Read when the recorder is made, so one walk opens the log once, however many drives there are,
  // and all its records come from the same state of it.
  const Json::Value benchmarks_ = BenchmarkHistory();
};

}  // namespace

AttachedDrives ReadAttachedDrives(const IDIM& drives, const Storage& storage, int64_t time) {
  const Recorder recorder(drives, storage, time);
  AttachedDrives attached;
  for (unsigned i = 0; i < drives.GetDiskCount(); ++i) {
    const Drive drive(drives, i);
    // Guards all that follows, as `Record` and `IsPortable` use the drive's objects unchecked.
    if (!IsFITAbleDisk(drive)) continue;
    const Json::Value record = recorder.Record(drive);
    // Skipped drives leave no gap or null entry, so a position in `all` is not the manager's disk
    // index.
    if (record.isNull()) continue;
    attached.all.push_back(record);
    if (IsPortable(drive)) attached.portable.push_back(record);
  }
  return attached;
}
