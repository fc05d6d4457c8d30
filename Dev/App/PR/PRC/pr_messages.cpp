#include "Dev/App/PR/PRC/pr_messages.h"

#include "Dev/App/FeatCommon/disk_index.h"

namespace {

constexpr wchar_t kModule[] = L"PRC";

// What isn't a text is none.
void ReadText(const Json::Value& json, std::string& text) {
  if (json.isString()) text = json.asString();
}

}  // namespace

bool PRPresMsg::Parse(const std::string& text) {
  return ParseMessage(kModule, text, [this](const Json::Value& json) {
    ReadJson(json, *this);
    ReadText(json["IMAGE_PATH"], imagePath);
    ReadText(json["ZIP_PATH"], zipPath);
    ReadText(json["IMAGE_DIR"], imageDir);
    if (cmdType != kCheckSupport && cmdType != kCancel) RequireDiskIndex(json, "PR_DISK_INDEX");
  });
}

std::string PRFeatMsg::ToStr() const {
  return MessageText(kModule, [this](Json::Value& json) { json = ToJson(*this); });
}
