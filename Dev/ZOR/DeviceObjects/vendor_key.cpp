#include "Dev/ZOR/DeviceObjects/vendor_key.h"

#include "Dev/Foun/installation.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/errors.h"

std::vector<uint8_t> VendorKey(const char* name, size_t length) {
  if (auto key = InstallationKey(name, length)) return std::move(*key);
  TP_LOG(L"ZORCommands", Failure, L"No setting " << name);
  throw ZORCommandsLExcept(SILC_NOT_SENT, 0, nullptr);
}
