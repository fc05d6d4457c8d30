#include "Dev/Pres/Banner/banner_info.h"

#include <algorithm>
#include <map>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"

std::wstring BannerRes::FileName() const { return imageUrl.substr(imageUrl.rfind(L'/') + 1); }

bool BannerRes::IsValid() const {
  const std::wstring name = FileName();
  return !link.empty() && !hash.empty() && !name.empty() && name != L"." && name != L"..";
}

bool BannerInfo::SetBannerInfo(const std::string& text) {
  const auto json = ParseJson(text);
  if (!json) {
    TP_LOG(L"Banner", Failure, "Failed to parse the banner info json string");
    return false;
  }
  return AtBoundary(L"Banner", __func__, [&] { ReadJson(*json, *this); }) && IsValid();
}

std::string BannerInfo::GetStr() const { return JsonText(ToJson(*this)); }

bool BannerInfo::IsValid() const {
  // Two names that differ in the case of their letters are one file.
  const auto fileOf = [](const std::wstring& name) {
    return tp_strutils::LowerCase(tp_strutils::WideToUTF8(name));
  };
  std::map<std::string, std::wstring> files = {{fileOf(kFileName), L""}};  // with their addresses
  return !version.empty() &&
         std::all_of(banners.begin(), banners.end(), [&](const BannerRes& banner) {
           const auto file = files.emplace(fileOf(banner.FileName()), banner.imageUrl).first;
           return banner.IsValid() && file->second == banner.imageUrl;
         });
}

bool BannerInfo::HasFileName(const std::wstring& name) const {
  return std::any_of(banners.begin(), banners.end(),
                     [&](const BannerRes& banner) { return banner.FileName() == name; });
}
