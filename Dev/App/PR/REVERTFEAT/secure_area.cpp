// What becomes of a drive when the image of its secure area is there. While it was downloaded, the
// drive may have left, and another one may have its number.

#include "Dev/App/FeatCommon/portable_drives.h"
#include "Dev/App/FeatCommon/reformat.h"
#include "Dev/App/PR/REVERTFEAT/revert_feat.h"
#include "Dev/CPL/disk.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

using Answer = PRFeatMsg;

namespace {

bool WriteImage(const char* function, IPSSD& manager, const PRPresMsg& image) {
  const int result =
      manager.Update_SArea(image.diskIndex, tp_strutils::UTF8ToWide(image.imagePath));
  if (result == IPSSD::eResult_Done) return true;
  TP_LOG_AS(function, kModule, Failure, "Failed to update image, ret: " << result);
  return false;
}

}  // namespace

struct REVERTFEAT::Flow {
  const char *function, *title;  // in the log
  const char* stage;
  Answer::Answer failed;
  Answer::Error otherError;  // for causes that have no number of their own
  bool isForRecovery;
  // With the image, a drive that is there, and its manager.
  Answer (REVERTFEAT::*run)(const WholeDrive&, IPSSD&, const PRPresMsg& image);

  Answer Fail(Answer::Error error, const std::string& text) const {
    TP_LOG_AS(function, kModule, Failure, text);
    return {failed, error};
  }
};

const REVERTFEAT::Flow REVERTFEAT::kRevert = {
    "RevertAndUpdateSArea",
    "PSID Revert",
    "PSIDRevertOpr_Stage_4_RIRA_Execute_Revert_And_Update_SArea",
    Answer::kNotReverted,
    Answer::kNoDetail,
    false,
    &REVERTFEAT::RevertAndUpdateSArea};
const REVERTFEAT::Flow REVERTFEAT::kRevertForRecovery = {
    "RevertAndUpdateSAreaForRecovery",
    "Try Revert Update SArea",
    "PSIDRevertOpr_Stage_4_RIRA_Execute_Revert_And_Update_SArea",
    Answer::kNotRevertedForRecovery,
    Answer::kNotRevertedHere,
    true,
    &REVERTFEAT::RevertAndUpdateSAreaForRecovery};
const REVERTFEAT::Flow REVERTFEAT::kRecovery = {
    "RecoverSArea",
    "Update SArea",
    "PSIDRevertOpr_Stage_4_RIRA_Execute_Recover_Update_SArea",
    Answer::kNotRecovered,
    Answer::kRevertFailed,
    true,
    &REVERTFEAT::RecoverSArea};

const REVERTFEAT::Flow& REVERTFEAT::FlowOf(const PRPresMsg& image) {
  if (image.psid.empty()) return kRecovery;
  return image.isForRecovery ? kRevertForRecovery : kRevert;
}

PRFeatMsg REVERTFEAT::Cancelled(const PROrder& order) {
  return {FlowOf(order).failed, Answer::kUserCancelled};
}

// An image that nobody waits for would block all that come after it: whoever gets one says that the
// run is over.
FeatureAnswer REVERTFEAT::TakeImage(const PROrder& image) {
  if (!IsAwaited(image)) {
    TP_LOG(kModule, Failure, "Nobody waits for this image");
    if (!IsBusy()) UpdateOprStageProgress(kCompleted);
    return FeatureAnswer::kRefused;
  }
  const uint8_t disk = image.diskIndex;
  const Flow& flow = FlowOf(image);
  UpdateOprStageProgress(flow.stage);
  images_.erase(disk);
  if (flow.isForRecovery)
    images_[disk] = {image.imageDir, image.imagePath, image.zipPath, image.hash, image.key};

  const Answer answer = AtBoundary(kModule, flow.function, Answer{flow.failed, flow.otherError},
                                   [&] { return Run(flow, image); });
  TP_LOG_AS(flow.function, kModule, Info, flow.title << " Completed");
  if (image.result == PRPresMsg::kReady && images_.count(disk) == 0)
    DeleteSAreaFiles(image.imageDir);
  UpdateOprStageProgress(kCompleted);
  Forget();  // the next order is accepted
  return answer.ToStr();
}

PRFeatMsg REVERTFEAT::Run(const Flow& flow, const PRPresMsg& image) {
  const std::string result = std::to_string(image.result);
  const std::string disk = "[DISK " + std::to_string(image.diskIndex) + "]";
  const auto drive = WholeDrive::At(*host_, image.diskIndex);
  if (const Owned<IDIComm> known = Record(image.diskIndex); known && drive) {
    TP_LOG_AS(flow.function, kModule, Info,
              flow.title << " start requested " << disk << " " << known->GetModelName() << ", "
                         << known->GetSerialNo() << ", " << known->GetFWRevision()
                         << ", PHYSICALDRIVE " << known->GetPhysicalDriveNumber());
    if (flow.isForRecovery && !CanBeOpened(*drive))
      return flow.Fail(Answer::kNotOpened, "Failed to open Disk handle ");
  }
  // A cancel ends the download, which may take that for something else.
  const bool isCancelled = image.result != PRPresMsg::kReady && IsCancelled(*awaited_);
  switch (isCancelled ? PRPresMsg::kCancelled : image.result) {
    case PRPresMsg::kReady:
      break;
    case PRPresMsg::kCancelled:
      return flow.Fail(Answer::kUserCancelled,
                       "Failed to download the image because of user cancelled, ret: " + result);
    case PRPresMsg::kNoAnswer:
    case PRPresMsg::kNetworkError:
      return flow.Fail(Answer::kNoNetwork,
                       "Failed to download the image because of network error ret: " + result);
    default:
      return flow.Fail(flow.otherError, flow.title + (" Failed, ret: " + result));
  }
  if (!drive) return flow.Fail(flow.otherError, "Failed to get required Disk Info object " + disk);
  return CarryOut(flow, *drive, image);
}

PRFeatMsg REVERTFEAT::CarryOut(const Flow& flow, const WholeDrive& drive, const PRPresMsg& image) {
  const auto manager = LoadRIRAManager(*host_, kModule);
  if (!manager) return flow.Fail(flow.otherError, "Failed to load rira manager");

  std::optional<UnmountedDisk> volumes;
  bool isGivenUp = IsGivenUp(*manager);
  if (!isGivenUp && &flow != &kRecovery) {
    volumes.emplace(*host_->GetDevIndexList(), drive.Index(), *host_->GetCPLManager());
    isGivenUp = IsGivenUp(*manager);  // at the last moment: unmounting may have taken long
  }
  if (isGivenUp) {
    images_.erase(image.diskIndex);
    return flow.Fail(Answer::kUserCancelled, "The drive is no longer to be changed");
  }
  if (volumes && !CanBeReset(*volumes, *manager, drive.Index()))
    return flow.Fail(flow.otherError, "The drive is in use");
  const Answer answer = (this->*flow.run)(drive, *manager, image);
  if (volumes && answer.answer != flow.failed) volumes->Forget();
  volumes.reset();  // those that are left are mounted again
  UpdateRecord(*host_, drive.Index());
  return answer;
}

// Who has found his password during the download works with his drive again, and may have locked it
// after that, or had it at another computer: it is no longer what he wanted to lose.
bool REVERTFEAT::IsGivenUp(IPSSD& manager) const {
  const PROrder& order = *awaited_;
  const bool isUsedAgain =
      !order.unusedAt.empty() && (IsInUse(manager, order.diskIndex).value_or(true) ||
                                  DevicePath(order.diskIndex) != order.unusedAt);
  return isUsedAgain || IsCancelled(order);  // in this order: the drive may take long to answer
}

// A locked drive can be opened, too: it shows its secure area.
bool REVERTFEAT::CanBeOpened(const WholeDrive& drive) const {
  const auto disk = Make<ICPLDisk>(*host_->GetCPLManager());
  const auto number = drive.DiskNumber();
  if (!disk || !number) return false;
  const int handle = disk->OpenDisk(*number, CPLDiskFlags());
  if (!disk->CheckDiskHandleValid(handle)) return false;
  disk->CloseDisk(handle);
  return true;
}

// ---- The three flows ----

// A drive that is reverted leaves the bus in any case: the computer has to forget what was on it.
PRFeatMsg REVERTFEAT::RevertAndUpdateSArea(const WholeDrive& drive, IPSSD& manager,
                                           const PRPresMsg& image) {
  const int reverted = manager.Revert(image.diskIndex, image.psid, true);
  if (reverted != IPSSD::eResult_Done) {
    TP_LOG(kModule, Failure, "Failed to revert, ret: " << reverted);
    return {Answer::kNotReverted};
  }
  const bool isWritten = WriteImage(__func__, manager, image);
  const Relinked relinked = Relink(manager, IPSSD::eRelinkEvent_Revert, drive);
  if (!isWritten) return {Answer::kNotReverted};
  if (!image.reformat) return {Answer::kReverted};
  if (relinked != Relinked::kStayed) return FormatReverted(drive, image.diskIndex);
  TP_LOG(kModule, Failure, "The drive has not left the bus");
  return {Answer::kNotReverted, Answer::kNotFormatted};
}

PRFeatMsg REVERTFEAT::FormatReverted(const WholeDrive& drive, uint8_t index) {
  const auto failed = [](Answer::Error error, const char* text) {
    TP_LOG_AS("RevertAndUpdateSArea", kModule, Failure, text);
    return Answer{Answer::kNotReverted, error};
  };
  const auto disk = Make<ICPLDisk>(*host_->GetCPLManager());
  if (!disk) return failed(Answer::kNoDetail, "CPL Manager failed to create ICPLDisk instance");
  const Owned<IDIComm> record = Record(index);
  switch (record ? Reformat(drive, *disk, record->GetCapacity()) : Reformatted::kNotBack) {
    case Reformatted::kNotBack:
      return failed(Answer::kNotFormatted, "Failed to get the device handle to perform Re-Format");
    case Reformatted::kNotFormatted:
      return failed(Answer::kNotFormatted,
                    "Failed to Initialize and Format Disk after PSID Revert");
    case Reformatted::kWithUsualUnits:
      TP_LOG_AS("RevertAndUpdateSArea", kModule, Info, "Failed to set allocation size");
      return {Answer::kReverted, Answer::kNoAllocationSize};
    default:
      return {Answer::kReverted};
  }
}

PRFeatMsg REVERTFEAT::RevertAndUpdateSAreaForRecovery(const WholeDrive&, IPSSD& manager,
                                                      const PRPresMsg& image) {
  images_.erase(image.diskIndex);
  const Answer failed = {Answer::kNotRevertedForRecovery, Answer::kNotRevertedHere};
  const int reverted = manager.Revert(image.diskIndex, image.psid, true);
  if (reverted != IPSSD::eResult_Done) {
    const char* const text = reverted == IPSSD::eResult_RevertFailed ? "Failed to revert, ret: "
                             : reverted == IPSSD::eResult_InitTcgFailed
                                 ? "Failed to initialize TCG, ret: "
                                 : "Failed to revert and initialize TCG, ret: ";
    TP_LOG(kModule, Failure, text << reverted);
    return failed;
  }
  if (!WriteImage(__func__, manager, image)) return failed;
  TP_LOG(kModule, Info, "SArea update successful");
  manager.Relink(image.diskIndex);
  return {Answer::kRevertedAndRecovered};
}

// A drive whose security was set up before refuses to have it done again, and takes the image.
PRFeatMsg REVERTFEAT::RecoverSArea(const WholeDrive&, IPSSD& manager, const PRPresMsg& image) {
  if (manager.InitTCG(image.diskIndex, true) != IPSSD::eResult_Done)
    TP_LOG(kModule, Failure, "Failed to initialize the TCG");
  if (!WriteImage(__func__, manager, image))
    return {Answer::kNotRecovered, Answer::kImageNotWritten};
  images_.erase(image.diskIndex);
  return {Answer::kRecovered};
}
