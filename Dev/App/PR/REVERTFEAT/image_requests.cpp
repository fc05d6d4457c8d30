// The image of a drive's secure area is downloaded by the service. It answers with a command that
// repeats the request; nothing else that looks like one is taken for an image.

#include "Dev/App/PR/REVERTFEAT/revert_feat.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/wipe.h"

// With `held` the service looks first whether that image is still good.
void REVERTFEAT::Ask(Request request, const SAreaInfo* held) {
  Json::Value message = ToService("RequestToDownload_SArea");
  message["PR_DISK_INDEX"] = request.disk;
  if (!request.psid.empty()) message["PR_PSID"] = request.psid;
  if (request.isForRecovery) {
    message["PR_RECOV_REVT_UPD_SAREA"] = true;
  } else if (!request.psid.empty()) {
    message["PR_DISK_REFORMAT"] = request.reformat;
  }
  if (held != nullptr) {
    message["PR_DIR_PATH"] = held->folder;
    message["PR_ZIP_PATH"] = held->package;
    message["PR_HASH"] = held->hash;
    message["PR_KEY"] = held->key;
  }
  awaited_ = std::move(request);
  TellService(JsonText(message));
}

bool REVERTFEAT::IsAwaited(const PRPresMsg& image) const {
  return awaited_ && image.diskIndex == awaited_->disk && image.psid == awaited_->psid &&
         image.reformat == awaited_->reformat && image.isForRecovery == awaited_->isForRecovery;
}

void REVERTFEAT::Forget() {
  if (awaited_) Wipe(awaited_->psid);
  awaited_.reset();
}

void REVERTFEAT::DeleteSAreaFiles(const std::string& folder) {
  Json::Value message = ToService("deleteSAreaFiles");
  message["DIR_PATH"] = folder;
  TellService(JsonText(message));
}
