// Memory cards and flash drives, and whether a card runs at full speed in its reader.

#include <cctype>
#include <cstdlib>

#include "Dev/BL/DRIVEINFO/card_speed.h"
#include "Dev/BL/DRIVEINFO/drive_reader.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/logger.h"

namespace {

// The card objects tell the card's identification, controller and health by these.
void SetCard(ISILDevInfo& info, DiskInfoSDCAndUFD& record) {
  // The same three getters give a serial number, a firmware revision and a link mode for other
  // drives, so a card's values must not be read as those.
  record.identification = TextOr(info.GetSN(), "");
  record.controllerVersion = TextOr(info.GetFR(), "");
  record.health = static_cast<uint32_t>(info.GetCurrentSataMode());
}

// Of a link that tells no speeds of ports.
UsbLink WithoutPorts(UsbLink link) {
  // Protocol, speed and the optimal mark stay as they were read.
  link.systemMaxSpeed = link.slotSpeed = link.deviceSpeed = 0;
  return link;
}

// A byte of a card's identification: two hexadecimal digits.
std::optional<unsigned char> ByteAt(const std::string& identification, size_t place) {
  // Without this test strtoul would skip a leading blank or accept a sign. The cast matters
  // because isxdigit is undefined for negative values.
  if (!std::isxdigit(static_cast<unsigned char>(identification[place]))) return {};
  return static_cast<unsigned char>(
      std::strtoul(identification.substr(place, 2).c_str(), nullptr, 16));
}

// The reader is asked for its details last, so a card that fails on model or identification costs
// no query. With "1B" at position 6 and "4a" at position 15, the lookup gets 0x1B and 0x4A.
bool IsInFastReader(const Drive& drive, const std::string& identification, ICPLDisk& platform) {
  constexpr size_t kCardCode = 6, kControllerCode = 15, kLeastLength = 18;
  const std::string model = TextOr(drive.info.GetMN(), "");
  if (model.find(product::kMaker) == std::string::npos) return false;
  // ByteAt indexes without a check of its own; this length covers the last position it reads, 16.
  if (identification.size() < kLeastLength) return false;
  const auto card = ByteAt(identification, kCardCode);
  const auto controller = ByteAt(identification, kControllerCode);
  if (!card || !controller) return false;

  std::string vendor, product, revision;
  platform.GetCardReaderDetails(drive.device.DevPath(), vendor, product, revision);
  return _FindCardReader_PerformanceType(*card, *controller, vendor, product, revision) ==
         eCardReaderPerformanceType::kHigh;
}

}  // namespace

std::optional<DiskInfoSDCAndUFD> _FillDiskInfoMM_USB_SDC(const Drive& drive) {
  DiskInfoSDCAndUFD record(drive.index);
  record.link = WithoutPorts(ReadUsbLink(drive));
  SetCard(drive.info, record);
  const Owned<ICPLDisk> platform = PlatformDisk(drive.ask.platform, __func__);
  // The link and the card's data are already read here, but are dropped with the record.
  if (!platform) return {};
  record.inFastReader = IsInFastReader(drive, record.identification, *platform);
  return record;
}

DiskInfoSDCAndUFD _FillDiskInfoMM_SDHost(const Drive& drive) {
  DiskInfoSDCAndUFD record(drive.index);
  SetCard(drive.info, record);
  return record;
}

std::optional<DiskInfoSDCAndUFD> _FillDiskInfoMM_USB_SDXCNVMe(const Drive& drive) {
  DiskInfoSDCAndUFD record(drive.index);
  record.link = WithoutPorts(ReadUsbLink(drive));
  // Only whether the object can be had matters; it isn't kept or asked anything.
  if (!PlatformDisk(drive.ask.platform, __func__)) return {};
  record.inFastReader = true;
  return record;
}

DiskInfoSDCAndUFD _FillDiskInfoMM_UFS(const Drive& drive) {
  DiskInfoSDCAndUFD record(drive.index);
  // Logged only: ReadUsbLink then returns a default link, and the card's own data still make a
  // record.
  if (drive.ask.systemInfo == nullptr) TP_LOG(kModule, Failure, L"SIM not found");
  record.link = ReadUsbLink(drive);
  SetCard(drive.info, record);
  return record;
}
