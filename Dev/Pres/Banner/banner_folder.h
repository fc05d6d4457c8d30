// A folder with a list of banners and their pictures.
//
// "Banner", in the product's folder of the user, is the one that is shown. A new list is gathered
// beside it, and the whole folder takes the old one's place. So what is shown is always whole,
// wherever the process is killed: the old list, the new one, or between the two renames none.

#pragma once

#include <string>
#include <vector>

#include "Dev/Foun/filesystem.h"
#include "Dev/Pres/Banner/banner_info.h"

class ICPLManager;

class BannerFolder {
 public:
  static BannerFolder Shown();
  static BannerFolder Next();

  // False when there is no valid list.
  bool LoadBannersInfoFile(BannerInfo& info) const;

  // All pictures of a list together, each as often as it is shown: user interfaces get them in one
  // message. A list with more is none.
  static constexpr size_t kMostBytes = 2 << 20;

  // Empty when it is missing, larger than this, or not the very picture that the list means.
  std::string Picture(const BannerRes& banner, size_t mostBytes) const;

  // Makes this the folder of a new list. Pictures that are there from an attempt before aren't
  // fetched again. False when some are still missing, after half a minute at most, or too large.
  bool Gather(const BannerInfo& info, const ICPLManager* platform) const;

  // Nobody reads either of the two meanwhile.
  void TakePlaceOf(const BannerFolder& old) const;
  void CleanUnavailableBanner() const;  // the whole folder

 private:
  explicit BannerFolder(const char* name);

  bool DownloadBanners(const std::vector<BannerRes>& banners, const ICPLManager* platform) const;
  ghc::filesystem::path PathOf(const BannerRes& banner) const;

  const ghc::filesystem::path folder_, list_;
};
