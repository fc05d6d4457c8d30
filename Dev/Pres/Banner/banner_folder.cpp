/*
 * Keeps a list of banners and its pictures in one folder, and prepares a new folder until it can
 * replace the shown one. Gather clears out what belongs to other lists, fetches the missing
 * pictures and writes the list last, so a list only appears once its pictures have been checked.
 * Each read checks a picture's digest again, and a damaged file counts as missing. Nothing here
 * locks; callers keep readers away from a swap.
 */
#include "Dev/Pres/Banner/banner_folder.h"

#include "Dev/BL/SRVCOMM/fetch_file.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"
#include "outside/include/digestcheck.h"

namespace fs = ghc::filesystem;
using namespace std::chrono_literals;
using OSAL::SystemUtilsImplMac;
using tp_strutils::UTF8ToWide;

namespace {

constexpr wchar_t kModule[] = L"Banner";
// For all pictures of a list together. A scan waits for them, and much waits for the scan.
constexpr auto kLimit = 30s;

}  // namespace

BannerFolder BannerFolder::Shown() { return BannerFolder("Banner"); }
BannerFolder BannerFolder::Next() { return BannerFolder("Banner.next"); }

BannerFolder::BannerFolder(const char* name)
    : folder_(UserDataFolder() / name), list_(folder_ / BannerInfo::kFileName) {}

fs::path BannerFolder::PathOf(const BannerRes& banner) const { return folder_ / banner.FileName(); }

bool BannerFolder::LoadBannersInfoFile(BannerInfo& info) const {
  const auto text = ReadWholeFile(list_);
  if (!text) TP_LOG(kModule, Failure, "Failed to open File for Read: " << list_.string());
  return text && info.SetBannerInfo(*text);
}

std::string BannerFolder::Picture(const BannerRes& banner, size_t mostBytes) const {
  const fs::path file = PathOf(banner);
  std::error_code missing;
  // On an error file_size gives the largest number there is, so a missing file ends here too. The
  // size is tested before anything is read into memory.
  if (fs::file_size(file, missing) > mostBytes) return "";
  std::vector<unsigned char> digest;
  tp_encoder::Base64Decode(digest, banner.hash);
  if (!ValidateHash(UTF8ToWide(file).c_str(), digest.data(), digest.size())) return "";
  return ReadWholeFile(file).value_or("");
}

bool BannerFolder::Gather(const BannerInfo& info, const ICPLManager* platform) const {
  fs::create_directories(folder_);
  // Collected first: removing entries while the iterator walks the folder could upset the walk.
  std::vector<fs::path> foreign;  // of other lists
  for (const auto& file : fs::directory_iterator(folder_)) {
    // A list left by an earlier attempt goes as well: "BannerInfo" is no picture's name, which has
    // 64 hexadecimal digits.
    if (!info.HasFileName(file.path().filename())) foreign.push_back(file);
  }
  for (const fs::path& file : foreign) fs::remove_all(file);

  if (!DownloadBanners(info.banners, platform)) return false;
  if (ReplaceFile(list_, info.GetStr())) return true;
  TP_LOG(kModule, Failure, "Failed to open File for Write: " << list_.string());
  return false;
}

bool BannerFolder::DownloadBanners(const std::vector<BannerRes>& banners,
                                   const ICPLManager* platform) const {
  const Waiting waiting(kLimit);
  size_t left = kMostBytes;
  for (const BannerRes& banner : banners) {
    const char* const failure = Picture(banner, left).empty()
                                    ? FetchFile(platform, tp_strutils::WideToUTF8(banner.imageUrl),
                                                PathOf(banner), left, waiting)
                                    : nullptr;
    // The digest decides, whatever the fetch has reported. A picture that stands twice in the list
    // is fetched once but counted twice: two times 0.5 MiB leave 1 MiB of 2.
    const size_t size = Picture(banner, left).size();
    left -= size;
    if (size != 0) continue;
    if (failure != nullptr) TP_LOG(kModule, Failure, failure);
    TP_LOG(kModule, Failure,
           (failure ? "Dowload Banner Error. (" : "Image data integritiy is failed. (")
               << banner.FileName() << ")");
    fs::remove(PathOf(banner));  // perhaps it has filled the disk
    return false;
  }
  return true;
}

void BannerFolder::TakePlaceOf(const BannerFolder& old) const {
  const fs::path aside = old.folder_.string() + ".old";
  // A swap that was cut short may have left this folder, and a rename can't replace a folder that
  // has files in it.
  fs::remove_all(aside);
  std::error_code missing;
  // The error is ignored because at the first update there is no old folder. If the old one
  // couldn't be moved and still holds files, the next rename throws and it stays.
  fs::rename(old.folder_, aside, missing);
  fs::rename(folder_, old.folder_);
  fs::remove_all(aside);
}

void BannerFolder::CleanUnavailableBanner() const {
  std::error_code ignored;
  fs::remove(list_, ignored);  // first, so that whatever stays is no list
  fs::remove_all(folder_, ignored);
}
