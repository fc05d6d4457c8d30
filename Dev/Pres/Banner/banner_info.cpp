/*
 * Turns JSON text into a list of banners and back, and decides which lists count. A list is taken
 * whole or not at all: one bad banner rejects it. GetStr gives the form that is stored, compared
 * and measured.
 */
#include "Dev/Pres/Banner/banner_info.h"

#include <algorithm>

#include "Dev/BL/SRVCOMM/tls_client.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/link.h"

namespace {

constexpr size_t kDigest = 32;  // bytes
constexpr size_t kMostBanners = 1000;

}  // namespace

std::string BannerRes::FileName() const {
  std::vector<unsigned char> digest;
  tp_encoder::Base64Decode(digest, hash);
  return tp_encoder::Hex({digest.begin(), digest.end()});
}

bool BannerRes::IsValid() const {
  // Two digits for each byte: a digest of 32 bytes gives 64, and any other length is refused.
  return !imageUrl.empty() && !OpenableLink(tp_strutils::WideToUTF8(link)).empty() &&
         FileName().size() == 2 * kDigest;
}

bool BannerInfo::SetBannerInfo(const std::string& text) {
  const auto json = ParseJson(text);
  if (!json) {
    TP_LOG(L"Banner", Failure, "Failed to parse the banner info json string");
    return false;
  }
  // The check follows the reading, so after false this object may already hold the refused values.
  return AtBoundary(L"Banner", __func__, [&] { ReadJson(*json, *this); }) && IsValid();
}

std::string BannerInfo::GetStr() const { return JsonText(ToJson(*this)); }

bool BannerInfo::IsValid() const {
  // A list without banners passes here.
  return !version.empty() && banners.size() <= kMostBanners &&
         GetStr().size() <= TlsLimits().answer &&
         std::all_of(banners.begin(), banners.end(),
                     [](const BannerRes& banner) { return banner.IsValid(); });
}

bool BannerInfo::HasFileName(const std::string& name) const {
  return std::any_of(banners.begin(), banners.end(),
                     [&](const BannerRes& banner) { return banner.FileName() == name; });
}
