#include "Dev/BL/TELEMETRY/product_files.h"

#include "Dev/Foun/user_data.h"
#include "mac/clock.h"

ghc::filesystem::path ProductFile(const std::wstring& name) {
  return UserDataFolder() += tp_strutils::WideToUTF8(name);
}

int64_t Nanoseconds() {
  return mac::Now().time_since_epoch() / std::chrono::microseconds(1) * 1000;
}
