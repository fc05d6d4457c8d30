#include "Dev/App/FIT/FITC/fit_messages.h"

#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"

namespace {

// Runs one operation of a message. What JSON throws for an unfitting value is logged, and false.
template <class Body>
bool Attempt(const char* operation, Body body) {
  try {
    body();
    return true;
  } catch (const Json::Exception&) {
    TP_LOG_AS(operation, L"FITC", Failure, L"Unexpected JSON exception");
    return false;
  }
}

// Gives `read` the members of the message.
template <class Read>
bool ParseMessage(const std::string& text, Read read) {
  const auto json = ParseJson(text);
  return json && Attempt("Parse", [&, &members = *json] { read(members); });
}

template <class Write>
std::string MessageText(Write write) {
  std::string text;
  Attempt("ToStr", [&] {
    Json::Value members;
    write(members);
    text = JsonText(members);
  });
  return text;
}

}  // namespace

bool FITPresMsg::Parse(const std::string& text) {
  return ParseMessage(text, [this](const Json::Value& members) {
    cmdType = members[STR_FIT_CMD_TYPE].asUInt();
    featureUsage = members[STR_FIT_FEATURE_USAGE].asString();
    diskIndex = members[STR_FIT_DISK_INDEX].asUInt();
  });
}

std::string FITPresMsg::ToStr() const {
  return MessageText([this](Json::Value& members) {
    members[STR_FIT_CMD_TYPE] = cmdType;
    members[STR_FIT_FEATURE_USAGE] = featureUsage;
    members[STR_FIT_DISK_INDEX] = diskIndex;
  });
}

bool FITFeatMsg::Parse(const std::string& text) {
  return ParseMessage(text, [this](const Json::Value& members) {
    respType = members[STR_FIT_RESPONSE].asUInt();
    featureUsage = members[STR_FIT_FEATURE_USAGE].asString();
  });
}

std::string FITFeatMsg::ToStr() const {
  return MessageText([this](Json::Value& members) {
    members[STR_FIT_RESPONSE] = respType;
    members[STR_FIT_FEATURE_USAGE] = featureUsage;
  });
}
