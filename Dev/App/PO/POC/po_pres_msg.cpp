#include "Dev/App/PO/POC/po_pres_msg.h"

#include "Dev/App/FeatCommon/disk_index.h"
#include "Dev/App/FeatCommon/json_record.h"

namespace {

constexpr char kDiskIndex[] = "PO_DISK_INDEX";

constexpr auto kWishes =
    JsonKeys(JsonKey{"attr_FullPowerMode", &POPresMsg::attrFullPowerMode},
             JsonKey{"attr_betterPerformance", &POPresMsg::attrBetterPerformance},
             JsonKey{"attr_varden", &POPresMsg::attrVarden}, JsonKey{"attr_OP", &POPresMsg::attrOP},
             JsonKey{"forceDisableVarden", &POPresMsg::forceDisableVarden},
             JsonKey{"attr_MP", &POPresMsg::maxPowerState});

constexpr uint8_t kNoDisk = 255;

bool ChangesDrive(POPresMsg::eCommand command) {
  return command == POPresMsg::kEnableAcceleration || command == POPresMsg::kEnableLowPower ||
         command == POPresMsg::kDisableLowPower || command == POPresMsg::kSetMode;
}

}  // namespace

bool POPresMsg::LacksDrive() const { return ChangesDrive(cmdType) && diskIndex == kNoDisk; }

bool POPresMsg::Parse(const std::string& json) {
  return ParseMessage(L"POC", json, [this](const Json::Value& message) {
    ReadJson(message["PO_CMD_TYPE"], cmdType);
    if (ChangesDrive(cmdType)) {
      diskIndex = DiskIndexIn(message, kDiskIndex).value_or(kNoDisk);
    } else {
      ReadJson(message[kDiskIndex], diskIndex);
    }
    if (cmdType == kTellDashboard) ReadJson(message["IS_MINIMODE"], isMiniMode);
    if (cmdType != kSetMode) return;

    ReadJson(message["MODE"], mode);
    if (mode >= kFullPerformance && mode <= kPowerSaving) {
      maxPowerState = static_cast<eMaxPowerState>(mode + 1);
    } else if (mode == kCustom) {
      ReadMembers(message["CUSTOM"], *this, kWishes);
    }
  });
}
