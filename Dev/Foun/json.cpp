#include "Dev/Foun/json.h"

#include <memory>

std::string JsonText(const Json::Value& value) {
// The library would rather see its newer writer, whose texts differ from what the peers know.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
  return Json::FastWriter().write(value);
#pragma GCC diagnostic pop
}

std::optional<Json::Value> ParseJson(const std::string& text) {
  const std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
  Json::Value value;
  try {
    if (reader->parse(text.data(), text.data() + text.size(), &value, nullptr)) return value;
  } catch (const Json::Exception&) {
    // Nested too deeply.
  }
  return {};
}
