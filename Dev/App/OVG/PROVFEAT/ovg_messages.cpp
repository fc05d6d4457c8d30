#include "Dev/App/OVG/PROVFEAT/ovg_messages.h"

#include "Dev/App/FeatCommon/disk_index.h"
#include "Dev/Foun/error_text.h"

namespace {

constexpr wchar_t kModule[] = L"OVGC";
constexpr ErrorText GetTalErrorCode{"T090OVGC_MODULE_CODE1"};

// False, and logged, when a member is of another kind.
template <class Message>
bool Read(const Json::Value& json, Message& message) try {
  ReadJson(json, message);
  return true;
} catch (const Json::Exception&) {
  TP_LOG_AS("Parse", kModule, Failure, "Unexpected exception, error code:" << GetTalErrorCode(100));
  return false;
}

}  // namespace

bool OVGPresMsg::Parse(const std::string& text) {
  const auto json = ParseJson(text);
  return json && Read(*json, *this);
}

bool OVGPresMsgRequest::Parse(const OVGPresMsg& command) {
  const auto json = ParseJson(command.body);
  const bool changes = command.msgId == OVGPresMsg::kSet || command.msgId == OVGPresMsg::kClear;
  return json && Read(*json, *this) && (!changes || DiskIndexIn(*json, "DISKINDEX"));
}

void OVGFeatMsgResult::Set(OVGFeatMsg& answer) const {
  answer.msgId = 1;
  answer.body = JsonText(ToJson(*this));
}

std::string OVGFeatMsg::ToString() const { return JsonText(ToJson(*this)); }
