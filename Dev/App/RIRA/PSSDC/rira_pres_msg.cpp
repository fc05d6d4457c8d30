/*
 * Reads a command's text into `root` and `cmdType`, and writes both back.
 */
#include "Dev/App/RIRA/PSSDC/rira_pres_msg.h"

#include <optional>
#include <utility>

#include "Dev/Foun/json.h"

bool RIRAPresMsg::Parse(const std::string& text) {
  std::optional<Json::Value> parsed = ParseJson(text);
  if (!parsed) {
    TP_LOG(L"PSSDC", Failure, "Failed to parse");
    return false;
  }
  root = std::move(*parsed);
  // A negative number or a text makes `asUInt` throw, and the answer is then false.
  return Attempt(__func__, [&] { cmdType = static_cast<int32_t>(root["CMD_TYPE"].asUInt()); });
}

std::string RIRAPresMsg::ToStr() {
  std::string text;
  Attempt(__func__, [&] {
    root["CMD_TYPE"] = cmdType;
    text = JsonText(root);
  });
  return text;
}
