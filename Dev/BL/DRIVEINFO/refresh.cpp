// Refreshes: each drive is read on a thread of its own, and costs nobody but itself.

#include <algorithm>
#include <cwctype>
#include <set>

#include "Dev/BL/DRIVEINFO/disk_info_manager.h"
#include "Dev/BL/DRIVEINFO/volumes.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/together.h"

namespace {

// As `Make`, for a log that tells why: when it is null, `error` is never 1.
template <class Interface>
Owned<Interface> CreateObj(const ISILManager& storage, const ISILDevIndex& drive, int& error) {
  void* object = nullptr;
  error = storage.CreateObj(&object, &drive, Interface::kInterface);
  Owned<Interface> owned(static_cast<Interface*>(object));
  if (error == ZOR_OK && owned) return owned;
  if (error == ZOR_OK) error = ZOR_FAILED;
  return nullptr;
}

}  // namespace

// ---- All drives ----

int DiskInfoManager::UpdateDiskInfo() {
  constexpr unsigned kIndexes = 256;
  std::set<uint64_t> unchanged;  // disks of the same drives as before
  for (unsigned drive = 0; drive < kIndexes; ++drive) {
    const ISILDevIndex* device = _Listed(drive);
    const std::optional<DiskInfoCommon> known = common_.Find(drive);
    if (device == nullptr) {
      _Forget(drive);
    } else if (known && known->physicalDrive == device->PhyDrvNo()) {
      unchanged.insert(device->PhyDrvNo());
    }
  }
  // What can't be listed now stays as it was, and must not be another drive's.
  volumes_.Use([&](VolumeMap& volumes) {
    VolumeMap kept;
    for (uint64_t disk : unchanged) kept.insert(volumes.extract(disk));
    volumes.swap(kept);
  });
  UpdateVolumeAndPartitionInfo();
  _ScanAllDevices(__func__, kFull);
  return 1;
}

int DiskInfoManager::UpdateDiskInfoHome() {
  _ScanAllDevices(__func__, kKeeping);
  return 1;
}

void DiskInfoManager::_ScanAllDevices(const char* function, Refresh refresh) {
  const unsigned count = _CountDrives();
  TP_LOG_AS(function, kModule, Info, L"[TOTAL DISK COUNT : " << count << L"] ");

  std::vector<std::function<void()>> scans;
  for (unsigned drive = 0; drive < count; ++drive) {
    if (_Listed(drive) == nullptr) continue;  // it is away
    scans.push_back([this, drive, refresh] { _ScanOneDevice(drive, refresh); });
  }
  RunTogether(kModule, scans);
}

// What can't be read stays as it was, but for the mark of the running system.
int DiskInfoManager::UpdateVolumeAndPartitionInfo() {
  const auto hasRead = [](const auto& read) {
    return AtBoundary(kModule, "UpdateVolumeAndPartitionInfo", false, read);
  };
  VolumeMap drives;
  const bool isListed = hasRead([&] { return _ScanAllDiskVolumeInfo(ask_.platform, drives); });
  std::set<uint64_t> unread;
  for (auto& [number, drive] : drives) {
    const auto disk = static_cast<unsigned>(number);
    if (!hasRead([&, &drive = drive] {
          return _ScanOneDiskPartitionInfo(ask_.platform, disk, drive);
        })) {
      unread.insert(number);
    }
  }
  // `drives` takes the place of what is `known`. So a drive that couldn't be read gets its old
  // entry. Without a list, those that are missing in it needn't have gone: they are kept, too.
  volumes_.Use([&](VolumeMap& known) {
    for (auto& [number, drive] : drives) {
      const auto old = known.find(number);
      if (old == known.end() || (isListed && unread.count(number) == 0)) continue;
      old->second.isOsDisk = drive.isOsDisk;
      std::swap(drive, old->second);
    }
    if (!isListed) drives.merge(known);
    known.swap(drives);
  });
  return isListed && unread.empty() ? 1 : 2;
}

// ---- One drive ----

int DiskInfoManager::UpdateOneDiskInfo(unsigned char drive) {
  return AtBoundary(kModule, __func__, 2, [&] {
    _ScanOneDevice(drive, kKeeping);
    return 1;
  });
}

// A full refresh asks once more before it gives a record up: one late answer would cost the drive
// its features until the next one.
void DiskInfoManager::_ScanOneDevice(unsigned drive, Refresh refresh) {
  const bool isFull = refresh == kFull;
  if (isFull) {
    _FillAnew(drive);
  } else {
    _FillOneDiskInfo(drive, refresh);
  }

  const auto index = static_cast<unsigned char>(drive);
  const int result = _UpdateHealth(index, refresh);
  if (result == 1 || (isFull && _UpdateHealth(index, refresh) == 1)) return;
  if (isFull) smart_.Erase(index);
  TP_LOG(kModule, Failure,
         L"[DISK " << drive << L"] SMART Failed with error code[" << result << L"]");
}

void DiskInfoManager::_FillAnew(unsigned drive) {
  const auto fill = [&](Refresh refresh) {
    return AtBoundary(kModule, "_FillOneDiskInfo", false,
                      [&] { return _FillOneDiskInfo(drive, refresh); });
  };
  // One that has just left may be about to come back.
  if (!fill(kFull) && !fill(kFullAgain) && drives_->IsThere(drive)) _Forget(drive);
}

bool DiskInfoManager::_FillOneDiskInfo(unsigned drive, Refresh refresh) {
  const ISILDevIndex* device = _FindDevice(drive, __func__);
  if (device == nullptr) return false;
  int error = 0;
  const auto info = CreateObj<ISILDevInfo>(*ask_.storage, *device, error);
  if (!info) {
    TP_LOG(kModule, Failure, L"SILH CreateObj Failed with error code[" << error << L"]");
    return false;
  }
  error = info->Execute();
  if (error != DEV_OK) {
    TP_LOG(
        kModule, Failure,
        L"[DISK " << drive << L"] ZOR DiskInfo Execute Failed with error code[" << error << L"]");
    return false;
  }
  // An internal SATA drive succeeds also when it didn't answer. What is known of it stays.
  const bool isNameless = info->GetMN() == nullptr && info->GetSN() == nullptr;
  if (isNameless && refresh == kFull) return false;
  if (isNameless && refresh == kKeeping && common_.Find(drive)) return true;
  const Drive identified = {drive, *device, *info, ask_};
  DiskInfoCommon common = _FillDiskInfoComm(identified);
  // It was away, and whoever waited for its return has read it since.
  if (_Listed(drive) != device) return true;
  _FileCommon(std::move(common), drive, refresh);
  TP_LOG(kModule, Info, L"[DISK " << drive << L"] " << device->DevPath());
  _FillExtension(identified);
  return true;
}

// Puts the record in the place of the drive's former one. With kKeeping it inherits what others had
// found out. Its volumes are known by the disk's number. But where another card has taken the
// former one's place, nothing is inherited, and the volumes are read anew first.
void DiskInfoManager::_FileCommon(DiskInfoCommon common, unsigned drive, Refresh refresh) {
  TP_LOG_AS("_FillDiskInfoComm", kModule, Info,
            L"[DISK " << drive << L"] " << common.modelName << L", " << common.serialNo << L", "
                      << common.firmwareRevision << L", PHYSICALDRIVE " << common.physicalDrive);
  const std::optional<DiskInfoCommon> old = common_.Find(drive);
  const bool isAnother = old && old->serialNo != common.serialNo;
  const bool areVolumesIts =
      refresh != kKeeping || !isAnother || UpdateVolumeAndPartitionInfo() == 1;
  if (old && old->interfaceType != common.interfaceType) _ForgetExtensions(drive);

  // Freed space is reported under both locks, too, so none is lost between them.
  volumes_.Use([&](const VolumeMap& volumes) {
    const auto found = volumes.find(common.physicalDrive);
    if (found != volumes.end() && areVolumesIts) common.SetVolumes(found->second);
    common_.Use([&](auto& records) {
      const auto known = records.find(drive);
      if (refresh == kKeeping && known != records.end() && !isAnother) {
        common.CopyPolicyFrom(known->second);
      }
      records.insert_or_assign(drive, std::move(common));
    });
  });
}

void DiskInfoManager::_Forget(unsigned drive) {
  common_.Erase(drive);
  smart_.Erase(drive);
  _ForgetExtensions(drive);
}

void DiskInfoManager::_ForgetExtensions(unsigned drive) {
  sata_.Erase(drive);
  nvme_.Erase(drive);
  usb_.Erase(drive);
  cards_.Erase(drive);
}

namespace {

// Kinds have the storage layer's numbers.
eDIM_IntfType KindOf(DeviceInterface::eIntfType type) {
  const bool isKnown =
      type == DeviceInterface::SATA || type == DeviceInterface::NVME ||
      (type >= DeviceInterface::USB_SATA && type <= DeviceInterface::USB_NVME_SD_CARD);
  return isKnown ? static_cast<eDIM_IntfType>(type) : DIM_UNKNOWN;
}

}  // namespace

void DiskInfoManager::_FillExtension(const Drive& drive) {
  const auto putCard = [&](std::optional<DiskInfoSDCAndUFD> record) {
    if (record) cards_.Put(drive.index, std::move(*record));
  };
  const eDIM_IntfType kind = KindOf(drive.device.IntfType());
  interfaceTypes_.Put(drive.index, kind);
  switch (kind) {
    case DIM_SATA:
      return sata_.Put(drive.index, _FillDiskInfoSata(drive));
    case DIM_NVME:
      return _FileNvme(_FillDiskInfoNVMe(drive), drive.index);
    case DIM_USB_SATA:
    case DIM_USB_NVME:
      return usb_.Put(drive.index, _FillDiskInfoUSB(drive));
    case DIM_SD_CARD_USB_READER:
      return putCard(_FillDiskInfoMM_USB_SDC(drive));
    case DIM_USB_FLASH_DRIVE:
      return putCard(_FillDiskInfoMM_UFS(drive));
    case DIM_SD_CARD_SD_HOST:
      return putCard(_FillDiskInfoMM_SDHost(drive));
    case DIM_USB_NVME_SD_CARD:
      return putCard(_FillDiskInfoMM_USB_SDXCNVMe(drive));
    case DIM_UNKNOWN:
      TP_LOG_AS("_FillOneDiskInfo", kModule, Failure,
                L"Unknown Interface Type - cannot fill extended disk info for disk[" << drive.index
                                                                                     << L"]");
  }
}

void DiskInfoManager::_FileNvme(DiskInfoNVMe record, unsigned drive) {
  const std::string& controller = record.link.CtrlDescription;
  const bool hasDriver = controller.find(product::kMaker) != std::string::npos ||
                         controller.find("Standard") != std::string::npos;
  if (hasDriver) {
    _ChangeCommon(drive, [](DiskInfoCommon& common) { common.isNvmeCandidate = false; });
  }
  nvme_.Put(drive, std::move(record));
}

// ---- Health ----

int DiskInfoManager::UpdateSMARTInfo(unsigned char drive) { return _UpdateHealth(drive, kKeeping); }

int DiskInfoManager::_UpdateHealth(unsigned char drive, Refresh refresh) {
  return AtBoundary(kModule, "UpdateSMARTInfo", 2, [&] {
    const ISILDevIndex* device = _FindDevice(drive, "UpdateSMARTInfo");
    if (device == nullptr) return 2;
    int error = 0;
    const auto smart = CreateObj<ISILDevSMARTInfo>(*ask_.storage, *device, error);
    if (!smart) {
      TP_LOG_AS("UpdateSMARTInfo", kModule, Failure,
                L"SILH CreateObj Failed with error code[" << error << L"]");
      return 2;
    }
    constexpr int kReads = 3;  // when the data come damaged
    for (int read = 0; read < kReads; ++read) {
      error = smart->Execute();
      if (error != DEV_OK) {
        TP_LOG_AS("UpdateSMARTInfo", kModule, Failure,
                  L"[DISK " << unsigned{drive} << L"] Get SMART Failed with error code[" << error
                            << L"]");
        return 2;
      }
      if (!smart->IsCheckSumValidate()) continue;
      smart_.Put(drive, _FillSmartInfoCommon(*smart, drive));
      return 1;
    }
    if (refresh == kFull) smart_.Erase(drive);
    return 1;
  });
}

// ---- Freed space ----

namespace {

// Whether a text names this volume, or one inside it: "disk1" is the container of "disk1s6", but
// "disk7s1" isn't "disk7s10".
bool Names(const std::wstring& text, const std::wstring& volume) {
  if (volume.empty()) return false;
  for (size_t at = text.find(volume); at != std::wstring::npos; at = text.find(volume, at + 1)) {
    const size_t end = at + volume.size();
    const bool begins = at == 0 || !std::iswalnum(text[at - 1]);
    const bool ends = end == text.size() || !std::iswdigit(text[end]);
    if (begins && ends) return true;
  }
  return false;
}

}  // namespace

int DiskInfoManager::UpdateCleanupInfoTargetVolume(unsigned char drive, std::wstring target,
                                                   uint64_t freedBytes) {
  const ISILDevIndex* device = _FindDevice(drive, __func__);
  if (device == nullptr) return 2;
  const uint32_t physicalDrive = device->PhyDrvNo();
  return volumes_.Use([&](VolumeMap& drives) {
    const auto found = drives.find(physicalDrive);
    if (found == drives.end()) return 1;
    for (IDIComm::VOLUME_INFO& volume : found->second.volumes) {
      if (!Names(target, volume.volumeLetter)) continue;
      const uint64_t used = volume.totalSize - std::min(volume.freeSize, volume.totalSize);
      volume.freeSize += std::min(freedBytes, used);
      break;
    }
    int result = 2;  // without a common record
    _ChangeCommon(drive, [&](DiskInfoCommon& common) {
      common.volumes = found->second.volumes;
      common.usedCapacity -= std::min(freedBytes, common.usedCapacity);
      result = 1;
    });
    return result;
  });
}
