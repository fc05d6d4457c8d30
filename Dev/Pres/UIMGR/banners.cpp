#include "Dev/Pres/UIMGR/banners.h"

#include "Dev/BL/VERMGR/version_manager.h"

namespace {

Loaded<IBanner> LoadBanner(const ICPLManager* platform) {
  LoadedLibrary library("Banner");
  const auto create = library.Find<CreateBannerFunction>("CreateBannerObject");
  if (create == nullptr) return {};
  Owned<IBanner> banner(create(platform));
  return {std::move(library), std::move(banner)};
}

}  // namespace

void Banners::UpdateBannerInfo() {
  if (Loaded<IBanner> banner = LoadBanner(state_.hostOps)) banner_ = std::move(banner);
  std::string answer;
  const std::shared_ptr<IVM> versions = state_.verMgr.get();
  if (!versions->SendBannerReq(answer)) answer.clear();
  if (banner_) banner_->UpdateBannerInfo(answer);
}
