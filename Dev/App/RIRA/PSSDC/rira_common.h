// What the messages to and from the portable-drive feature have in common.

#pragma once

#include <json/json.h>

#include <exception>
#include <string>

#include "Dev/Foun/logger.h"

class RIRACommon {
 public:
  // A drive, as the user interface is told of it.
  struct DevInfo {
    std::string mn;    // model number
    std::string sn;    // serial number
    std::string path;  // the text by which the service knows the device

    Json::Value ToJson() const;
    void FromJson(const Json::Value& json);  // what is missing becomes empty
  };

 protected:
  // Runs one operation of a message. What JSON throws for an unfitting value is logged, and false.
  template <class Body>
  static bool Attempt(const char* operation, Body body) {
    constexpr wchar_t kModule[] = L"PSSDC";
    try {
      body();
      return true;
    } catch (const Json::Exception& e) {
      TP_LOG_AS(operation, kModule, Failure, "Unexpected JSON exception, what: " << e.what());
    } catch (const std::exception& e) {
      TP_LOG_AS(operation, kModule, Failure, "Unexpected std exception, what: " << e.what());
    }
    return false;
  }
};
