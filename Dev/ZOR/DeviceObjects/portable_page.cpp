#include "Dev/ZOR/DeviceObjects/portable_page.h"

PortablePage FactoryResetPage(uint64_t key, const std::string& serialNumber) {
  enum Code : uint8_t { WITHOUT_KEY = 1, WITH_KEY = 2 };
  constexpr PageField kSerialNumber{16, 20}, kKey{64, 8};

  if (key == 0) return PortablePage(WITHOUT_KEY);
  PortablePage page(WITH_KEY);
  page.Put(kSerialNumber, serialNumber);
  const auto serial = page.bytes.begin() + kSerialNumber.offset;
  std::replace(serial, serial + kSerialNumber.length, uint8_t{0}, uint8_t{' '});
  page.PutNumber(kKey, key);
  return page;
}
