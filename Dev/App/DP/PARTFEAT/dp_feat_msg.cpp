#include "Dev/App/DP/PARTFEAT/dp_feat_msg.h"

#include "Dev/App/DP/PARTFEAT/dp_pres_msg.h"

std::string DPFeatMsg::ToStr() const {
  return MessageText(L"DPC", [this](Json::Value& json) {
    json = ToJson(*this);
    if (type == DPPresMsg::kInitialize || type == DPPresMsg::kFormat ||
        type == DPPresMsg::kShrinkAndCreate)
      json["DISK_INFO"]["IS_ALLOCATION_UNIT_SIZE_PROPER"] = isAllocationSizeProper;
  });
}
