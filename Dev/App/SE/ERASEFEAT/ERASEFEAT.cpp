/*
 * Carries out the secure-erase commands and turns the result of each into one JSON answer.
 * Listing, making a USB and erasing each load a logic object of their own, whose progress goes out
 * as separate messages while the command still runs; relinking uses the RIRA manager instead. An
 * erase runs through `Erase`, then `Reformat` if that was asked for, then `UpdateRecord`, and the
 * last two follow only an erase that succeeded. `host_` gives all of them the disk list and the
 * platform.
 */
#include "Dev/App/FeatCommon/portable_drives.h"
#include "Dev/App/FeatCommon/reformat.h"
#include "Dev/App/SE/ERASEFEAT/erase_feat.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/WHOLEDISK/unmounted_disk.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/json_utility.h"

namespace {

constexpr wchar_t kModule[] = L"ERASEFEAT";
constexpr char kCommand[] = "ProcessSECmd";  // all commands log as one function

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<ERASEFEAT>(out, kModule, L"std::exception [");
}

// A command reaches its method through this table. The two that act on a drive itself carry
// `Pace::kChange`; the others take the default pace.
ERASEFEAT::ERASEFEAT()
    : Feature(kModule, {{SEPresMsg::kListUSBDisks, &ERASEFEAT::ListUSBDisks},
                        {SEPresMsg::kMakeUSB, &ERASEFEAT::MakeUSB},
                        {SEPresMsg::kEraseRIRA, {&ERASEFEAT::EraseRIRA, Pace::kChange}},
                        {SEPresMsg::kRelinkRIRA, {&ERASEFEAT::RelinkRIRA, Pace::kChange}}}) {}

// For one command: an erase may run beside it.
Loaded<IERASELOGIC> ERASEFEAT::NewLogic(uint8_t diskIndex) {
  auto logic = LoadObject<CreateSecureEraseFunction>("ERASELOGIC", "CreateNew_SecureErase");
  if (!logic) {
    TP_LOG(kModule, Failure, "Failed to make Secure Delete BL");
    return logic;
  }
  logic->SetHOSTOPS(host_->GetCPLManager());
  logic->SetZOR(host_->GetZORManager(), host_->GetDevIndexList());
  // The index is captured by value, so each progress message names the drive of its own command.
  // `this` is captured too: the feature must outlive the logic object.
  logic->SetProgressCallBackFunc(
      [this, diskIndex](unsigned char value) { _UpdateSEProgress(diskIndex, value); });
  return logic;
}

// The request isn't read, so the answer carries the default disk index 255 and not the one asked
// for.
FeatureAnswer ERASEFEAT::Refusal(const SEPresMsg*) {
  SEFeatMsg answer;
  answer.type = SEFeatMsg::kRefused;
  return answer.ToStr();
}

std::string ERASEFEAT::ListUSBDisks(const SEPresMsg& request) {
  SEFeatMsg answer;
  answer.type = SEFeatMsg::kUSBDisks;
  answer.diskIndex = request.diskIndex;
  const auto logic = NewLogic(request.diskIndex);
  // Without a logic object, or with any result but 1, the answer is still `kUSBDisks`, with an
  // empty list.
  const bool listed = logic && logic->GetUSBDiskList() == 1;
  // `listed` is tested first in every round, which keeps a missing `logic` from being
  // dereferenced.
  for (unsigned char i = 0; listed && i < logic->GetUSBDiskCount(); ++i) {
    answer.usbDisks.push_back({JsonUtility::BytesOf(logic->GetUSBDriveInfo(i)),
                               JsonUtility::BytesOf(logic->GetUSBDriveLabel(i)),
                               logic->GetPhysicalDriveNum(i)});
  }
  return answer.ToStr();
}

FeatureAnswer ERASEFEAT::MakeUSB(const SEPresMsg& request) {
  const auto logic = NewLogic(request.diskIndex);
  if (!logic) return FeatureAnswer::kRefused;
  TP_LOG_AS(kCommand, kModule, Info,
            "Make USB start requested. [DISK " << unsigned{request.diskIndex} << "]");
  if (!IsDiskIndex("Make USB : ", request.diskIndex)) return FeatureAnswer::kRefused;

  SEFeatMsg answer;
  answer.diskIndex = request.diskIndex;
  const int result = logic->MakeUSB(request.usbDriveLetter.c_str(), request.isUefiSupported);
  if (result == 1) {
    TP_LOG_AS(kCommand, kModule, Info, "Make USB completed");
    answer.type = SEFeatMsg::kUSBMade;
  } else {
    TP_LOG_AS(kCommand, kModule, Failure, "Make USB failed, err code:" << result);
    // The type is still the default `kUSBFailed`, so only the error is set: 0 gives `kNoDetail`, 3
    // gives `kUSBError3`, and 5, say, gives `kUSBOtherError`. The number itself is only in the
    // log.
    answer.error = result == 0   ? SEFeatMsg::kNoDetail
                   : result == 3 ? SEFeatMsg::kUSBError3
                                 : SEFeatMsg::kUSBOtherError;
  }
  return answer.ToStr();
}

FeatureAnswer ERASEFEAT::EraseRIRA(const SEPresMsg& request) {
  const auto logic = NewLogic(request.diskIndex);
  if (!logic) return FeatureAnswer::kRefused;
  TP_LOG_AS(kCommand, kModule, Info,
            "Erase RIRA start requested. [DISK " << unsigned{request.diskIndex} << "]");
  if (!IsDiskIndex("Erase RIRA: ", request.diskIndex)) return FeatureAnswer::kRefused;

  // This stands if `WholeDrive::At` finds no drive.
  Outcome outcome = {SEFeatMsg::kNotErased, SEFeatMsg::kNoDetail};
  if (const auto drive = WholeDrive::At(*host_, request.diskIndex)) {
    outcome = Erase(*logic, *drive);
    if (outcome.type == SEFeatMsg::kErased) {
      // The outcome of the reformat replaces that of the erase: if formatting fails, the answer is
      // `kNotErased`, although the data is gone.
      if (request.isReformatWanted) outcome = Reformat(*drive);
      // Runs after a failed reformat too, since the erase has changed the drive either way.
      UpdateRecord(*host_, request.diskIndex);
    }
  }
  SEFeatMsg answer;
  answer.type = outcome.type;
  answer.error = outcome.error;
  answer.diskIndex = request.diskIndex;
  return answer.ToStr();
}

// Whoever writes to a volume meanwhile would be told that his files are safe. All drives but the
// USB-NVMe ones refuse anyway: their volumes stay.
ERASEFEAT::Outcome ERASEFEAT::Erase(IERASELOGIC& logic, const WholeDrive& drive) {
  // Declared outside the `if`, so that it lasts until the erase has ended. It stays empty for
  // drives of other interface types.
  std::optional<UnmountedDisk> disk;
  if (host_->GetDIM()->GetIntfTypeOfDev(drive.Index()) == DIM_USB_NVME) {
    disk.emplace(*host_->GetDevIndexList(), drive.Index(), *host_->GetCPLManager());
    // The star matters: `!*disk` asks whether unmounting worked, `!disk` would only ask whether it
    // was tried.
    if (!*disk) {
      TP_LOG_AS(kCommand, kModule, Failure, "Erase RIRA failed, the disk could not be unmounted");
      return {SEFeatMsg::kNotErased, SEFeatMsg::kNoDetail};
    }
  }
  const int result = logic.EraseRIRA(drive.Index());
  if (result != IERASELOGIC::kErased) {
    TP_LOG_AS(kCommand, kModule, Failure, "Erase RIRA failed, err code:" << result);
    return {SEFeatMsg::kNotErased,
            result == IERASELOGIC::kRefused ? SEFeatMsg::kDriveRefused : SEFeatMsg::kNoDetail};
  }
  // Only after a successful erase: the old volumes no longer exist. The failure returns above
  // leave without it.
  if (disk) disk->Forget();
  TP_LOG_AS(kCommand, kModule, Info, "Erase RIRA completed");
  return {SEFeatMsg::kErased, SEFeatMsg::kNoDetail};
}

// The drive leaves the bus first, so that the computer forgets what was on it.
ERASEFEAT::Outcome ERASEFEAT::Reformat(const WholeDrive& drive) {
  auto failed = [](SEFeatMsg::Error error, const char* text) {
    TP_LOG_AS(kCommand, kModule, Failure, text);
    return Outcome{SEFeatMsg::kNotErased, error};
  };
  TP_LOG_AS(kCommand, kModule, Info, "Reformat start requested");
  const Owned<IDIComm> record(host_->GetDIM()->GetNewDiskInfo_Common(drive.Index()));
  if (!record) return failed(SEFeatMsg::kNoDetail, "Failed to get required Disk Info object");
  // Read before the relink, while the drive is still on the bus; the formatting below needs it
  // afterwards.
  const uint64_t capacity = record->GetCapacity();

  const auto manager = LoadRIRAManager(*host_, kModule);
  if (!manager) return failed(SEFeatMsg::kNotFormatted, "Failed to load rira object");
  // Only `kStayed` ends here. A drive that is still away goes on to `::Reformat`, which has its
  // own result for one that doesn't come back.
  if (Relink(*manager, IPSSD::eRelinkEvent_SecureErase, drive) == Relinked::kStayed)
    return failed(SEFeatMsg::kNotFormatted, "The drive has not left the bus");

  const auto disk = Make<ICPLDisk>(*host_->GetCPLManager());
  if (!disk)
    return failed(SEFeatMsg::kNotFormatted, "CPL Manager failed to create ICPLDisk instance");
  // The `::` picks the free function; the bare name would find this method.
  switch (::Reformat(drive, *disk, capacity)) {
    case Reformatted::kNotBack:
      return failed(SEFeatMsg::kNotBack, "Failed to get the device handle to perform Re-Format");
    case Reformatted::kNotFormatted:
      return failed(SEFeatMsg::kNotFormatted,
                    "Failed to Initialize and Format Disk after Secure Erase");
    case Reformatted::kWithUsualUnits:
      TP_LOG_AS(kCommand, kModule, Info, "Failed to set allocation size");
      // Counts as a success: the drive is formatted, and the error only tells that the allocation
      // size wasn't set.
      return {SEFeatMsg::kErased, SEFeatMsg::kNoAllocationSize};
    default:
      TP_LOG_AS(kCommand, kModule, Info, "Reformat completed");
      return {SEFeatMsg::kErased, SEFeatMsg::kNoDetail};
  }
}

// Nobody's files are torn off: a drive that is in use stays.
FeatureAnswer ERASEFEAT::RelinkRIRA(const SEPresMsg& request) {
  const auto drive = WholeDrive::At(*host_, request.diskIndex);
  if (!drive) return FeatureAnswer::kRefused;
  SEFeatMsg answer;
  answer.diskIndex = request.diskIndex;
  const auto manager = LoadRIRAManager(*host_, kModule);
  if (!manager) {
    TP_LOG_AS(kCommand, kModule, Failure, "Failed to load rira object");
    // Goes out with the default type, `kUSBFailed`, which also stands for a missing manager.
    return answer.ToStr();
  }
  UnmountedDisk disk(*host_->GetDevIndexList(), drive->Index(), *host_->GetCPLManager());
  // A disk that can't be unmounted is never relinked; it is treated like one that didn't leave the
  // bus.
  const Relinked relinked =
      disk ? Relink(*manager, IPSSD::eRelinkEvent_SecureErase, *drive) : Relinked::kStayed;
  if (relinked == Relinked::kStayed) {
    TP_LOG_AS(kCommand, kModule, Failure, "The drive has not left the bus");
    return FeatureAnswer::kRefused;
  }
  disk.Forget();  // the Mac mounts what comes
  answer.type = SEFeatMsg::kRelinked;
  // Still `kRelinked`, as the drive did leave; the error adds that it hasn't come back.
  if (relinked == Relinked::kAway) answer.error = SEFeatMsg::kNotBack;
  return answer.ToStr();
}

bool ERASEFEAT::IsDiskIndex(const char* what, uint8_t diskIndex) const {
  // With three disks, 0 to 2 pass and 3 is refused.
  if (diskIndex < host_->GetDIM()->GetDiskCount()) return true;
  // `unsigned{}` makes the log show a number; a `uint8_t` would be written as a character.
  TP_LOG_AS(kCommand, kModule, Failure, what << "Invalid Disk Index " << unsigned{diskIndex});
  return false;
}

void ERASEFEAT::_UpdateSEProgress(uint8_t diskIndex, unsigned char progress) {
  SEFeatMsg message;
  message.type = SEFeatMsg::kProgress;
  message.progress = progress;
  message.diskIndex = diskIndex;
  // Written once, so that `Keep` and `Notify` get the same text.
  const std::string text = message.ToStr();
  Keep(text);
  Notify(text);
}
