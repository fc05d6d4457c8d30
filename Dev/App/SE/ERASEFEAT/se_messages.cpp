/*
 * Reads commands from JSON and writes answers to it, by the key tables of the two structs.
 */
#include "Dev/App/SE/ERASEFEAT/se_messages.h"

#include "Dev/App/FeatCommon/disk_index.h"

namespace {

constexpr wchar_t kModule[] = L"SEC";

}  // namespace

bool SEPresMsg::Parse(const std::string& text) {
  return ParseMessage(kModule, text, [this](const Json::Value& json) {
    ReadJson(json, *this);
    if (cmdType != kListUSBDisks) RequireDiskIndex(json, "SE_DISK_INDEX");
  });
}

std::string SEFeatMsg::ToStr() const {
  return MessageText(kModule, [this](Json::Value& json) {
    json = ToJson(*this);
    // `kKeys` leaves the list out, so other answers have no `USB_LIST`.
    if (type == kUSBDisks) json["USB_LIST"] = ToJson(usbDisks);
  });
}
