#include "Dev/Pres/UIMGR/banners.h"

void Banners::UpdateBannerInfo() {}
void Banners::End() {}
