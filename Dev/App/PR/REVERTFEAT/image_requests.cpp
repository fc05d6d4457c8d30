// The image of a drive's secure area is downloaded by the service. It answers with a command that
// repeats the request; nothing else that looks like one is taken for an image.

#include "Dev/App/PR/REVERTFEAT/revert_feat.h"
#include "Dev/Foun/json.h"

// With `held` the service looks first whether that image is still good.
FeatureAnswer REVERTFEAT::Ask(PROrder& order, const SAreaInfo* held) {
  if (IsCancelled(order)) {
    UpdateOprStageProgress(kCompleted);
    return Cancelled(order).ToStr();
  }
  Json::Value message = ToService("RequestToDownload_SArea");
  message["PR_DISK_INDEX"] = order.diskIndex;
  if (!order.psid.empty()) message["PR_PSID"] = order.psid;
  if (order.isForRecovery) {
    message["PR_RECOV_REVT_UPD_SAREA"] = true;
  } else if (!order.psid.empty()) {
    message["PR_DISK_REFORMAT"] = order.reformat;
  }
  if (held != nullptr) {
    message["PR_DIR_PATH"] = held->folder;
    message["PR_ZIP_PATH"] = held->package;
    message["PR_HASH"] = held->hash;
    message["PR_KEY"] = held->key;
  }
  order.change = Change();
  {
    const std::lock_guard lock(mutex_);
    awaited_.emplace(std::move(order));
  }
  TellService(JsonText(message));
  return FeatureAnswer::kNoneNow;
}

bool REVERTFEAT::IsAwaited(const PRPresMsg& image) {
  const std::lock_guard lock(mutex_);
  return awaited_ && image.diskIndex == awaited_->diskIndex && image.psid == awaited_->psid &&
         image.reformat == awaited_->reformat && image.isForRecovery == awaited_->isForRecovery;
}

bool REVERTFEAT::IsBusy() {
  const std::lock_guard lock(mutex_);
  return awaited_.has_value();
}

void REVERTFEAT::Forget() {
  const std::lock_guard lock(mutex_);
  awaited_.reset();
}

void REVERTFEAT::DeleteSAreaFiles(const std::string& folder) {
  Json::Value message = ToService("deleteSAreaFiles");
  message["DIR_PATH"] = folder;
  TellService(JsonText(message));
}
