// Memory cards and flash drives: every removable disk is asked whether it is one of the maker's.

#include <optional>

#include "Dev/Foun/ProductData/cards.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/ZOR/SILUX/scanner.h"
#include "Dev/ZOR/Transfers/raw_disk.h"
#include "Dev/ZOR/ZORCommon/card_answers.h"
#include "Dev/ZOR/ZORCommon/index_detail.h"
#include "mac/disks.h"

namespace {

constexpr wchar_t kModule[] = L"SILUX";

constexpr unsigned kSectorSize = 512;

// The drives of one customer, which are left alone.
bool IsOemDrive(const mac::io_service_t& entry) {
  const auto is = [&](const char* key, const char* text) {
    const auto value = mac::IORegistryEntryCreateCFProperty(entry, key).asString();
    return tp_strutils::StrCmpICase(value.c_str(), text) == 0;
  };
  return is("Vendor Identification", "pivra") && is("Product Identification", "drive");
}

bool _CheckForOrvendaOEM(const mac::io_service_t& disk) {
  const auto entry =
      Nearest(disk, [](const auto& above) { return IsUsbInterface(above) || IsOemDrive(above); });
  return entry && !IsUsbInterface(entry);
}

// A card in the computer's own slot, not in a USB reader.
bool _IsSDHost(const mac::io_service_t& disk) { return !Nearest(disk, IsUsbInterface); }

// The code of the card's controller, which answers in five reads or not at all.
std::optional<unsigned char> ReadController(const char* function, IGenericXfer& card,
                                            char* sector) {
  for (int attempt = 0; attempt < 5; ++attempt) {
    const int result = card.DataRead(IGenericXfer::kControllerOffset, IGenericXfer::FROM_START,
                                     sector, kSectorSize);
    if (result != SILC_OK) {
      TP_LOG_AS(function, kModule, Failure, L"DataRead failed, retry count = " << attempt);
      continue;
    }
    const auto code = static_cast<unsigned char>(*sector);
    if (code == product::kCardController || code == product::kOlderCardController ||
        code == product::kFlashController) {
      return code;
    }
    TP_LOG_AS(function, kModule, Failure, L"DataRead failed");
  }
  TP_LOG_AS(function, kModule, Failure, L"DataRead failed");
  return std::nullopt;
}

// Whether the disk is a card or flash drive of the maker; `detail` then says which.
bool _CheckIsOrvendaSDCAndUFD(UsbDevIndexDetail& detail) {
  const Owned<IGenericXfer> card(new MacGenericXfer(detail.GetDevPath().c_str()));
  if (card->Open(true) != SILC_OK) {
    const int error = errno;
    TP_LOG(kModule, Failure, L"CreateFileA failed, error[" << error << L"]");
    return false;
  }
  char sector[kSectorSize] = {};
  bool left = false;
  std::optional<unsigned char> controller;
  if (card->EnterHealthMode(sector) == SILC_OK) {
    controller = ReadController(__func__, *card, sector);
    // Whatever it answered: in this mode the card hides its owner's files.
    left = card->ExitHealthMode(sector) == SILC_OK;
  }
  card->Close();
  if (!controller) return false;

  detail.SetSDC_UFDCtrlType(static_cast<UsbDevIndexDetail::eSDC_UFD_CtrlType>(*controller));
  detail.SetDevType(*controller == product::kFlashController ? UsbDevIndexDetail::DEV_FLASH_DRIVE
                                                             : UsbDevIndexDetail::DEV_SD_CARD);
  return left;
}

DevIndex::eIntfType _DecidePassThroughType(UsbDevIndexDetail& detail, uint32_t unit) {
  static CardAnswers<UsbDevIndexDetail> cards;
  const auto disk = DiskNamed(DiskName(unit));
  if (_CheckForOrvendaOEM(disk)) return DevIndex::UNKNOWN;
  const auto card = cards.Get(detail.GetDevPath(), [&] {
    return _CheckIsOrvendaSDCAndUFD(detail) ? std::optional(detail) : std::nullopt;
  });
  if (!card) return DevIndex::UNKNOWN;
  detail = *card;
  detail.SetPT(UsbDevIndexDetail::PT_RAW_DISK);
  if (detail.GetDevType() == UsbDevIndexDetail::DEV_FLASH_DRIVE) return DevIndex::USB_FLASH_DRIVE;
  return _IsSDHost(disk) ? DevIndex::SD_CARD_SD_HOST : DevIndex::SD_CARD_USB_READER;
}

}  // namespace

std::set<uint32_t> UsbDevScannerMac::_GetDeviceBSDNumbers() {
  std::set<uint32_t> units;
  mac::io_iterator_t drivers;
  mac::IOServiceGetMatchingServices(mac::IOServiceMatching("IOBlockStorageDriver"), drivers);
  while (const auto driver = mac::IOIteratorNext(drivers)) {
    const auto media = mac::IORegistryEntryGetChildEntry(driver);
    const auto unit = mac::IORegistryEntryCreateCFProperty(media, "BSD Unit");
    if (!mac::IORegistryEntryCreateCFProperty(media, "Removable").asBool() || !unit.exists()) {
      continue;
    }
    const auto session = mac::DASessionCreate();
    if (!session) {
      TP_LOG(kModule, Failure, L"Failed to create session for disk");
      break;
    }
    const std::string name = DiskName(static_cast<uint32_t>(unit.asInt()));
    const auto disk = mac::DADiskCreateFromBSDName(session, name);
    if (!disk) {  // pulled meanwhile
      TP_LOG(kModule, Failure, L"Failed to create disk from bsd name, volume: " << name);
      continue;
    }
    const auto description = mac::DADiskCopyDescription(disk);
    const bool image =
        description[mac::kDADiskDescriptionDeviceProtocolKey].asString() == "Virtual Interface";
    if (!image) units.insert(static_cast<uint32_t>(unit.asInt()));
  }
  return units;
}

void UsbDevScannerMac::_ScanBSD(ISILCScanResult* result, uint32_t unit) {
  DevIndex index;
  index.devicePath = "/dev/r" + DiskName(unit);
  index.driveNumber = unit;

  UsbDevIndexDetail detail;
  detail.SetDevType(UsbDevIndexDetail::DEV_REMOVABLE);
  detail.SetDevPath(index.devicePath);
  index.interfaceType = _DecidePassThroughType(detail, unit);
  index.detail = detail.ToStr();

  std::lock_guard lock(adding_);
  result->AddDevIndex(&index);
}
