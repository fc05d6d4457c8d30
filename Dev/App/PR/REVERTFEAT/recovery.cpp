// A portable drive whose secure area has lost its image gets one, with or without a reset. Here is
// what comes before the download.

#include "Dev/App/PR/REVERTFEAT/revert_feat.h"
#include "Dev/Foun/filesystem.h"

namespace {

bool Exists(const std::string& image) {
  std::error_code error;
  const bool exists = ghc::filesystem::exists(image, error);
  if (error) {
    TP_LOG_AS(
        "PerformRevertAndUpdateSAreaForRecovery", kModule, Failure,
        "Exception checking existance of file : " << image << ", error : " << error.message());
  }
  return exists;
}

}  // namespace

bool REVERTFEAT::NeedsRecovery(const IDIComm& drive) {
  return drive.IsSareaUpdateRequired() && drive.GetSAreaVersion() == 0;
}

FeatureAnswer REVERTFEAT::PerformSAreaRecovery(PROrder& order) {
  const Owned<IDIComm> drive = Record(order.diskIndex);
  if (!drive || !NeedsRecovery(*drive))
    return PRFeatMsg{PRFeatMsg::kNotRecovered, PRFeatMsg::kImageNotWritten}.ToStr();
  UpdateOprStageProgress(kDownloading);
  return DownloadSAreaForRecovery(order);
}

FeatureAnswer REVERTFEAT::PerformRevertAndUpdateSAreaForRecovery(PROrder& order) {
  const auto failed = [](PRFeatMsg::Error error) {
    return PRFeatMsg{PRFeatMsg::kNotRevertedForRecovery, error}.ToStr();
  };
  UpdateOprStageProgress(kValidating);
  if (const auto error = CheckPSID(order, PRFeatMsg::kNotRevertedHere)) return failed(*error);
  const Owned<IDIComm> drive = Record(order.diskIndex);
  if (!drive || !NeedsRecovery(*drive)) return failed(PRFeatMsg::kNotRevertedHere);

  if (Exists(images_[order.diskIndex].image)) return ValidateSAreaForRecovery(order);
  UpdateOprStageProgress(kDownloading);
  return DownloadSAreaForPSIDRevertInRecovery(order);
}
