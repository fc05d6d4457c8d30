// The messages of features as JSON, by the key tables of their records (Dev/Foun/json_keys.h).
//
//   bool NRPresMsg::Parse(const std::string& text) {
//     return ParseMessage(L"NRC", text, [this](auto& json) { ReadJson(json, *this); });
//   }
//   std::string NRFeatMsg::ToStr() const {
//     return MessageText(L"NRC", [this](auto& json) { AddMembers(json, *this); });
//   }

#pragma once

#include <json/json.h>

#include <exception>
#include <string>

#include "Dev/Foun/json.h"
#include "Dev/Foun/json_keys.h"
#include "Dev/Foun/logger.h"

// Runs one operation of a message. What JSON throws for an unfitting value is logged, and false.
template <class Body>
bool Attempt(const wchar_t* module, const char* operation, Body body) {
  try {
    body();
    return true;
  } catch (const Json::Exception& e) {
    TP_LOG_AS(operation, module, Failure, "Unexpected JSON exception, what: " << e.what());
  } catch (const std::exception& e) {
    TP_LOG_AS(operation, module, Failure, "Unexpected std exception, what: " << e.what());
  }
  return false;
}

// Gives `read` the message. False: the text is none, or has a member that doesn't fit.
template <class Read>
bool ParseMessage(const wchar_t* module, const std::string& text, Read read) {
  const auto json = ParseJson(text);
  if (json) return Attempt(module, "Parse", [&] { read(*json); });
  TP_LOG_AS("Parse", module, Failure, "Failed to parse the message");
  return false;
}

// What `write` makes of an empty message, on one line that ends with a line feed. Empty after a
// failure.
template <class Write>
std::string MessageText(const wchar_t* module, Write write) {
  std::string text;
  Attempt(module, "ToStr", [&] {
    Json::Value json;
    write(json);
    text = JsonText(json);
  });
  return text;
}
