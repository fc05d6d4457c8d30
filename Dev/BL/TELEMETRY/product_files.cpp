#include "Dev/BL/TELEMETRY/product_files.h"

#include "Dev/Foun/host.h"
#include "mac/clock.h"

using OSAL::SystemUtilsImplMac;

ghc::filesystem::path ProductFile(const std::wstring& name) {
  return SystemUtilsImplMac::MakeNativePath(SystemUtilsImplMac::GetCommonAppStorageDir() +
                                            L"/Orvenda/Orvenda Talveron" + name);
}

int64_t Nanoseconds() {
  return mac::Now().time_since_epoch() / std::chrono::microseconds(1) * 1000;
}
