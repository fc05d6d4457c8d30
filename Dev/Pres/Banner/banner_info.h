// A list of banners. The server's answer and the stored list have the same form.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/Foun/json_keys.h"

struct BannerRes {
  uint32_t index = 0;  // smaller ones are shown first
  std::wstring imageUrl, link;
  std::string hash;  // of the picture: SHA-256, in Base64
  static constexpr auto kKeys =
      JsonKeys(JsonKey{"INDEX", &BannerRes::index}, JsonKey{"IMGURL", &BannerRes::imageUrl},
               JsonKey{"LINK", &BannerRes::link}, JsonKey{"HASH", &BannerRes::hash});

  // Under which the picture is stored: its digest, in hexadecimal digits. An address can be too
  // long for a name.
  std::string FileName() const;
  bool IsValid() const;
};

struct BannerInfo {
  static constexpr char kFileName[] = "BannerInfo";

  std::string version;
  std::vector<BannerRes> banners;
  static constexpr auto kKeys = JsonKeys(JsonKey{"BANNERVER", &BannerInfo::version},
                                         JsonKey{"BANNERS", &BannerInfo::banners});

  // False when the text holds no valid list.
  bool SetBannerInfo(const std::string& text);
  std::string GetStr() const;

  // Every banner has a picture, and a link that a user may open. A list that is too large to be the
  // maker's isn't valid, whether it comes from the server or has been stored.
  bool IsValid() const;
  bool HasFileName(const std::string& name) const;
};

inline bool operator==(const BannerInfo& one, const BannerInfo& other) {
  return one.GetStr() == other.GetStr();
}
