// What the messages to and from the portable-drive feature have in common.

#pragma once

#include <string>

#include "Dev/App/FeatCommon/json_record.h"

class RIRACommon {
 public:
  // A drive, as the user interface is told of it.
  struct DevInfo {
    std::string mn;    // model number
    std::string sn;    // serial number
    std::string path;  // the text by which the service knows the device

    static constexpr auto kKeys = JsonKeys(JsonKey{"mn", &DevInfo::mn}, JsonKey{"sn", &DevInfo::sn},
                                           JsonKey{"path", &DevInfo::path});
  };

 protected:
  template <class Body>
  static bool Attempt(const char* operation, Body body) {
    return ::Attempt(L"PSSDC", operation, body);
  }
};
