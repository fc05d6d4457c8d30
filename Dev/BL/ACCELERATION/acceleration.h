// The drive acceleration as all its users see it. What it does outlives its objects, so it is
// loaded for each use: its library may be replaced in between.
//
//   const auto acceleration = LoadAcceleration(kModule, __func__);
//   if (StatusOf(acceleration.get()).state == AccelerationStatus::kOn) ...

#pragma once

#include <string>

#include "Dev/Foun/error_text.h"
#include "Dev/Foun/loaded_library.h"
#include "outside/include/vardenlogic.h"

// Nothing when it isn't there; the log tells why, as the caller's `module` and `function`, with
// codes of the caller's if it has some.
Loaded<IVARDENLOGIC> LoadAcceleration(const wchar_t* module, const char* function,
                                      const ErrorText* codes = nullptr);

struct AccelerationStatus {
  // The numbers travel in messages of several features.
  enum eState : uint32_t {
    kFailed = 0,
    kUnsupported = 1,
    kOff = 2,
    kOn = 4,
    kMissing = 5,  // the acceleration itself
    kFaulty = 7,   // on, with an error
    kOnUnsupported = 11,
  };

  bool HasDrive() const { return state == kOn || state == kFaulty || state == kOnUnsupported; }

  eState state = kMissing;
  uint32_t error = 0;                         // its own code; for the unsupported ones the reason
  std::string serialNumber = {}, model = {};  // of the drive for which it is on
  uint8_t response = 0;                       // what it answered, for the log
};
AccelerationStatus StatusOf(IVARDENLOGIC* acceleration);  // null: it is missing
