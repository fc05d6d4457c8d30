// The form that every answer and event of the service has.

#pragma once

#include <string>

#include "Dev/Foun/json.h"

// The text of the message `name`, with these members. `to` is what it says of its receiver.
inline std::string ServiceMessage(const std::string& to, const char* name, Json::Value members) {
  members["from"] = "SVC";
  members["to"] = to;
  members["cmd"] = name;
  return JsonText(members);
}
