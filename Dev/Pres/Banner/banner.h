// The banners of the desktop application: a library with the load name Banner. It keeps the list
// and the pictures on disk, whoever makes an object.

#pragma once

#include <json/value.h>

#include <string>

class ICPLManager;

class IBanner {
 public:
  virtual ~IBanner() = default;
  virtual void Release() = 0;
  // Takes the server's answer over when it has another list than the stored one. An empty or bad
  // one changes nothing. Fetches pictures, for half a minute at most: one update at a time, while
  // any thread may get banners.
  virtual void UpdateBannerInfo(const std::string& answer) const = 0;
  // An array of {"url": ..., "img": the picture in Base64}: the stored ones, or those that the
  // product brings along. True: there is at least one.
  virtual bool GetBanners(Json::Value& out) const = 0;
};

// The platform manager is lent. Null on failure.
extern "C" IBanner* CreateBannerObject(const ICPLManager* platform);
using CreateBannerFunction = IBanner* (*)(const ICPLManager*);
