// The banners of the desktop application, which each scan refreshes.

#pragma once

#include "Dev/Pres/UIMGR/common.h"
#include "Dev/Pres/UIMGR/state.h"

class Banners {
 public:
  Banners(ICommon& common, UIMgrState& state) : common_(common), state_(state) {}

  void UpdateBannerInfo();
  void End();

 private:
  ICommon& common_;
  UIMgrState& state_;
};
