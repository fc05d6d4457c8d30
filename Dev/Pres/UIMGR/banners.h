// The banners of the desktop application, which each scan refreshes.

#pragma once

#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/Banner/banner.h"
#include "Dev/Pres/UIMGR/state.h"

// One thread at a time.
class Banners {
 public:
  explicit Banners(UIMgrState& state) : state_(state) {}

  void UpdateBannerInfo();
  void End() { banner_ = {}; }

 private:
  UIMgrState& state_;
  Loaded<IBanner> banner_;  // of the last refresh that found the library
};
