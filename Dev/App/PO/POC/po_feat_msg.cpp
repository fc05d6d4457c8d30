#include "Dev/App/PO/POC/po_feat_msg.h"

namespace {

constexpr auto kModeKeys = JsonKeys(
    JsonKey{"POMODE", &POFeatMsg::poModeState}, JsonKey{"DEVICE_INDEX", &POFeatMsg::diskIndex},
    JsonKey{"IS_DRIVE_LOCKED", &POFeatMsg::isDriveLocked},
    JsonKey{"IS_ANY_ONE_VOLUME_LOCKED", &POFeatMsg::isAnyOneVolumeLocked},
    JsonKey{"IS_ALL_VOLUMES_LOCKED", &POFeatMsg::isAllVolumesLocked});

constexpr auto kAccelerationKeys = JsonKeys(JsonKey{"VARDEN_RES_INFO", &POFeatMsg::vardenInfo});

constexpr auto kGeneralKeys = JsonKeys(
    JsonKey{"PROGRESS", &POFeatMsg::progress}, JsonKey{"DEVICE_INDEX", &POFeatMsg::diskIndex},
    JsonKey{"ERR_TYPE", &POFeatMsg::errType}, JsonKey{"LAST_PERF_TIME", &POFeatMsg::lastPerfTime},
    JsonKey{"NON_NTFS_VOL_LIST", &POFeatMsg::nonNtfsVolList},
    JsonKey{"LPM_SUPPORT", &POFeatMsg::lpmSupport}, JsonKey{"LPM_STATUS", &POFeatMsg::lpmStatus},
    JsonKey{"IS_VOLUMES_IN_USE", &POFeatMsg::isVolumesInUse});

}  // namespace

std::string POFeatMsg::ToStr() const {
  return MessageText(L"POC", [this](Json::Value& json) {
    json["RESP_TYPE"] = respType;
    switch (respType) {
      case kMode:
      case kModeSet:
        return AddMembers(json, *this, kModeKeys);
      case kAccelerationChanged:
      case kAccelerationStatus:
        return AddMembers(json, *this, kAccelerationKeys);
      case kMaxPower:
        json["MAX_POWER_STATE"] = poModeState.attrMP;
        return AddMembers(json, *this, kGeneralKeys);
      default:
        return AddMembers(json, *this, kGeneralKeys);
    }
  });
}
