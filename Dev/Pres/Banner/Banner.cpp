/*
 * Takes a server's answer into a stored list of banners, and hands that list out as JSON with the
 * pictures inside. An update is checked first, then gathered in a second folder without the lock,
 * and swapped in under it. Reading takes the same lock and falls back to the bundle's pictures
 * when the stored list isn't complete. GetSavedBanners takes no lock itself, so its callers hold
 * `shown`.
 */
#include "Dev/Pres/Banner/banner.h"

#include <algorithm>
#include <iterator>
#include <mutex>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "Dev/Pres/Banner/banner_folder.h"
#include "mac/bundle.h"

namespace nsBanner {

// Of the pictures that the product brings along, in their order.
constexpr const char* Urls[] = {
    "https://www.orvenda.example/talveron",
    "orvendatalveron://update",  // the desktop application's own page
    "https://www.orvenda.example/internal-ssds",
    "https://www.orvenda.example/portable-ssds",
    "https://www.orvenda.example/memory-cards",
};

}  // namespace nsBanner

namespace {

constexpr wchar_t kModule[] = L"Banner";

// Guards the folder that is shown, for all objects. Never held while pictures are fetched: the
// service's requests wait for it.
std::mutex shown;

void Add(Json::Value& banners, const std::string& link, const std::string& picture) {
  Json::Value& banner = banners.append(Json::objectValue);
  banner["url"] = link;
  std::string text;
  // Base64 makes the text about a third larger than the picture: 2 MiB of pictures become some 2.8
  // million characters.
  tp_encoder::Base64Encode(text, {picture.begin(), picture.end()});
  banner["img"] = text;
}

// All of the stored list, or none.
Json::Value GetSavedBanners() {
  BannerInfo info;
  if (!BannerFolder::Shown().LoadBannersInfoFile(info)) return {};
  // Stable, so that banners with the same index keep the list's order.
  std::stable_sort(info.banners.begin(), info.banners.end(),
                   [](const auto& one, const auto& other) { return one.index < other.index; });
  Json::Value banners(Json::arrayValue);
  // One budget for all pictures: after one of 1.5 MiB, 0.5 MiB is left of the 2 MiB, and a larger
  // next one makes the whole list count as none.
  size_t left = BannerFolder::kMostBytes;
  for (const BannerRes& banner : info.banners) {
    const std::string picture = BannerFolder::Shown().Picture(banner, left);
    if (picture.empty()) return {};
    left -= picture.size();
    Add(banners, tp_strutils::WideToUTF8(banner.link), picture);
  }
  return banners;
}

// Those whose pictures are there.
Json::Value GetEmbeddedBanners() {
  Json::Value banners(Json::arrayValue);
  const auto bundle = mac::NSBundle::bundleWithPath(
      tp_strutils::WideToUTF8(OSAL::SystemUtilsImplMac::GetCurrentExeDir()) +
      "/BannerImages.bundle");
  for (size_t i = 0; bundle && i < std::size(nsBanner::Urls); ++i) {
    // File names count from 1, links from 0: "banner_1.jpg" goes with Urls[0]. A picture that
    // can't be read is skipped together with its link.
    const std::string name = "banner_" + std::to_string(i + 1);
    const auto picture = ReadWholeFile(bundle->pathForResource(name, "jpg"));
    if (picture) Add(banners, nsBanner::Urls[i], *picture);
  }
  return banners;
}

bool _IsValidBannerResp(const std::string& answer) {
  const auto json = ParseJson(answer);
  if (!json) TP_LOG(kModule, Failure, "Failed to parse the banner resp");
  return json && json->isObject() && (*json)["MSG"] == "BannerResp" && !(*json)["BANNERS"].empty();
}

bool IsBannerNeedToUpdate(const BannerInfo& info) {
  const std::lock_guard lock(shown);
  BannerInfo old;
  // Even an unchanged list is taken again when a stored picture is missing or damaged. That test
  // comes last, since it reads the pictures and checks their digests.
  return !BannerFolder::Shown().LoadBannersInfoFile(old) || !(info == old) ||
         GetSavedBanners().empty();
}

class Banner : public IBanner {
 public:
  explicit Banner(const ICPLManager* platform) : platform_(platform) {}

  // The library that made the object also frees it; the pointer is dead afterwards.
  void Release() override { delete this; }

  void UpdateBannerInfo(const std::string& answer) const override {
    AtBoundary(kModule, __func__, [&] {
      BannerInfo info;
      if (_IsValidBannerResp(answer) && info.SetBannerInfo(answer) && IsBannerNeedToUpdate(info))
        SaveNewBanners(info);
    });
  }

  bool GetBanners(Json::Value& out) const override {
    return AtBoundary(kModule, __func__, false, [&] {
      const std::lock_guard lock(shown);
      out = GetSavedBanners();
      if (!out.empty()) return true;
      BannerFolder::Shown().CleanUnavailableBanner();  // the next answer is then a new one
      out = GetEmbeddedBanners();
      return !out.empty();
    });
  }

 private:
  void SaveNewBanners(const BannerInfo& info) const {
    const BannerFolder next = BannerFolder::Next();
    // A failed attempt leaves the shown folder untouched, and the pictures it did fetch serve the
    // next one.
    if (!next.Gather(info, platform_)) return;
    const std::lock_guard lock(shown);
    next.TakePlaceOf(BannerFolder::Shown());
  }

  const ICPLManager* const platform_;
};

}  // namespace

extern "C" EXPORTED IBanner* CreateBannerObject(const ICPLManager* platform) {
  return AtBoundary(kModule, __func__, nullptr, [&]() -> IBanner* { return new Banner(platform); });
}
