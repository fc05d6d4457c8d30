/*
 * Converts both telemetry messages from and to JSON text with one pair of templates, which work
 * from the `kKeys` of each class.
 */
#include "Dev/App/FIT/FITC/fit_messages.h"

namespace {

constexpr wchar_t kModule[] = L"FITC";

// Whoever asks logs a text that is no message.
template <class Message>
bool Read(const std::string& text, Message& message) {
  const auto json = ParseJson(text);
  // Text that isn't JSON ends at the `&&`, so `*json` is only reached with a value.
  return json && Attempt(kModule, "Parse", [&] { ReadJson(*json, message); });
}

template <class Message>
std::string Text(const Message& message) {
  return MessageText(kModule, [&](Json::Value& json) { AddMembers(json, message); });
}

}  // namespace

bool FITPresMsg::Parse(const std::string& text) { return Read(text, *this); }
std::string FITPresMsg::ToStr() const { return Text(*this); }

bool FITFeatMsg::Parse(const std::string& text) { return Read(text, *this); }
std::string FITFeatMsg::ToStr() const { return Text(*this); }
