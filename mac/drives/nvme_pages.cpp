#include "mac/drives/nvme_pages.h"

#include <algorithm>
#include <cstdio>

#include "mac/drives/trace.h"

namespace mac::drives {

namespace {

constexpr int kKelvin = 273;
constexpr int kWarmestEver = 55;          // Celsius, unless it is warmer now
constexpr std::uint64_t kLogUnit = 1000;  // the health log counts data in so many 512-byte units

std::uint64_t LogUnits(std::uint64_t sectors) { return (sectors + kLogUnit - 1) / kLogUnit; }

// How many bytes the field of the health log has that begins there.
std::size_t FieldWidth(std::size_t at) {
  if (at >= 32 && at < 192) return 16;
  if (at == 192 || at == 196) return 4;
  return at == 1 || at >= 200 ? 2 : 1;
}

void PutVersion(std::uint8_t* at, const std::string& version) {
  int major = 1, minor = 0;
  std::sscanf(version.c_str(), "%d.%d", &major, &minor);
  PutLittle(at + 1, 1, minor);
  PutLittle(at + 2, 2, major);
}

}  // namespace

Bytes BufferDigits(const Drive& drive) {
  Bytes digits(4);
  PutBig(digits.data(), 4, drive.Digits("rbuf"));
  return digits;
}

Bytes IdentifyController(const Drive& drive) {
  Bytes page(4096);
  PutText(&page[4], 20, drive.Option("serial"));
  PutText(&page[24], 40, drive.Option("model"));
  PutText(&page[64], 8, drive.Option("firmware"));
  page[77] = static_cast<std::uint8_t>(drive.Number("mdts"));
  PutVersion(&page[80], drive.Option("nvmeVersion"));
  page[256] = 0x07;                                        // security, format, firmware commands
  PutLittle(&page[272], 4, drive.Is("hmb") ? 0x4000 : 0);  // host memory, in units of 4 KiB
  page[319] = 0x01;                                        // firmware in units of 4096 bytes
  PutLittle(&page[516], 4, 1);                             // namespaces
  page[520] = 0x04;                                        // dataset management
  page[524] = 0x04;                                        // erases by new key, too
  const Bytes digits = BufferDigits(drive);
  std::copy(digits.begin(), digits.end(), &page[3076]);
  const std::string text = drive.Option("orText").substr(0, 8);
  std::copy(text.begin(), text.end(), &page[3080]);
  return page;
}

Bytes IdentifyNamespace(const Drive& drive) {
  Bytes page(4096);
  for (std::size_t at : {0, 8, 16}) PutLittle(&page[at], 8, drive.Sectors());
  // It can be formatted with sectors of 512 and of 4096 bytes.
  page[25] = 1;
  page[26] = drive.SectorSize() == 4096 ? 1 : 0;
  page[130] = 9;
  page[134] = 12;
  return page;
}

Bytes HealthLog(const Drive& drive) {
  const Use use = UseOf(drive.Name());
  const std::int64_t cycles = drive.Number("cycles");
  const std::int64_t kelvin = drive.Number("temperature") + kKelvin;
  Bytes log(512);
  PutLittle(&log[1], 2, kelvin);
  log[3] = 100;  // spare blocks left, and the least there should be
  log[4] = 10;
  log[5] = 1;  // percentage used
  PutLittle(&log[32], 8, LogUnits(use.sectorsRead));
  PutLittle(&log[48], 8, LogUnits(Written(drive)));
  PutLittle(&log[64], 8, use.reads);
  PutLittle(&log[80], 8, use.writes);
  PutLittle(&log[96], 8, (use.reads + use.writes) / 1000);  // minutes busy
  PutLittle(&log[112], 8, cycles);
  PutLittle(&log[128], 8, HoursOn(drive));
  PutLittle(&log[144], 8, cycles / 4);  // ended without notice
  PutLittle(&log[200], 2, kelvin);

  static const std::string kReplaces = "smart.";
  for (const auto& [key, text] : drive.Given()) {
    if (key.compare(0, kReplaces.size(), kReplaces) != 0) continue;
    const std::size_t at = std::strtoul(key.c_str() + kReplaces.size(), nullptr, 10);
    if (at + FieldWidth(at) > log.size()) continue;
    const std::size_t width = std::min<std::size_t>(FieldWidth(at), 8);
    PutLittle(&log[at], width, machine::Number(drive.Given(), key));
  }
  return log;
}

Bytes FirmwareLog(const Drive& drive) {
  Bytes log(512);
  log[0] = 0x01;  // slot 1 is in use
  PutText(&log[8], 8, drive.Option("firmware"));
  return log;
}

Bytes WearPage(const Drive& drive) {
  const std::int64_t temperature = drive.Number("temperature");
  Bytes page(512);
  PutLittle(&page[4], 4, Written(drive) / std::max<std::int64_t>(1, drive.Number("sectors")) + 1);
  PutLittle(&page[8], 4, std::max<std::int64_t>(temperature, kWarmestEver));
  PutLittle(&page[12], 4, temperature);
  return page;
}

}  // namespace mac::drives
