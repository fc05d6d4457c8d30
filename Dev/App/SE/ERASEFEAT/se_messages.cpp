#include "Dev/App/SE/ERASEFEAT/se_messages.h"

#include <stdexcept>

#include "Dev/App/FeatCommon/disk_index.h"

namespace {

constexpr wchar_t kModule[] = L"SEC";

}  // namespace

bool SEPresMsg::Parse(const std::string& text) {
  return ParseMessage(kModule, text, [this](const Json::Value& json) {
    ReadJson(json, *this);
    if (cmdType != kListUSBDisks && !DiskIndexIn(json, "SE_DISK_INDEX"))
      throw std::invalid_argument("no drive is named");
  });
}

std::string SEFeatMsg::ToStr() const {
  return MessageText(kModule, [this](Json::Value& json) {
    json = ToJson(*this);
    if (type == kUSBDisks) json["USB_LIST"] = ToJson(usbDisks);
  });
}
