// What the commands of a scan come to (ZORCommon/scan_objects.h).

#pragma once

#include <chrono>
#include <cstdint>

#include "Dev/ZOR/ZORCommon/results.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"
#include "mac/clock.h"

// Of a command that has thrown a `ZORCommandsLExcept` of this kind.
inline int ScanResult(int kind) {
  switch (kind) {
    case SILC_OPEN_FAILED:
      return SCAN_UNREACHABLE;
    case SILC_BUSY:
      return SCAN_BUSY;
    case SILC_UNCORRECTABLE:
      return SCAN_UNCORRECTABLE;
    default:
      return SCAN_FAILED;
  }
}

// Runs a command until the drive is no longer busy, for 5 s at most.
template <class Command>
int AskPatiently(Command command) {
  constexpr int kTries = 25;
  constexpr std::chrono::milliseconds kPause{200};
  int result = command();
  for (int tries = 1; result == SCAN_BUSY && tries < kTries; ++tries) {
    mac::Sleep(kPause);
    result = command();
  }
  return result;
}

template <class Command>
int ReadSectors(unsigned long long count, Command read) {
  const int result = AskPatiently(read);
  const bool isVerdict = result == SCAN_OK || result == SCAN_UNCORRECTABLE;
  return count != 1 || isVerdict ? result : int{SCAN_UNREACHABLE};
}

// Once, even if the drive is busy: the caller has looked at what he overwrites, and it may change
// until the drive is ready.
template <class Command>
int WriteSectors(Command write) {
  const int result = write();
  return result == SCAN_UNCORRECTABLE ? int{SCAN_FAILED} : result;
}
