/*
 * Reads the health record of a memory card or flash drive and makes its identity from it, and
 * exchanges a challenge for an answer with the same devices. Both go through `OpenCard`, which
 * opens the device, notes whether it may be in health-report mode and undoes both at the end of
 * its scope. `Card::_ExecuteImp` decodes the sector with `HealthRecord`. For flash drives it then
 * replaces serial number, model and firmware, using the USB entry in the registry. What was read
 * counts only once the card has left the mode.
 */
#include "Dev/ZOR/DeviceObjects/cards.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdio>
#include <optional>

#include "Dev/Foun/ProductData/cards.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/ZOR/DeviceObjects/frame.h"
#include "Dev/ZOR/ZORCommon/card_answers.h"
#include "mac/clock.h"

namespace {

constexpr char kNothing[] = "N/A";

// An open card. At its end the card shows its owner's files again and is closed.
class OpenCard {
 public:
  OpenCard(const wchar_t* module, IGenericXfer& card) : card_(card) {
    isOpen_ = card_.Open(true) == SILC_OK;
    // Saved at once, as later calls may change `errno`.
    const int error = errno;
    if (isOpen_) return;
    TP_LOG_AS("_ExecuteImp", module, Failure, L"CreateFileA failed, error[" << error << L"]");
  }
  // Leaves the mode before closing, since the exit command needs the open card.
  ~OpenCard() {
    LeaveHealthMode();
    if (isOpen_) card_.Close();
  }
  OpenCard(const OpenCard&) = delete;
  OpenCard& operator=(const OpenCard&) = delete;

  explicit operator bool() const { return isOpen_; }

  // One of the two ways into health-report mode. A card may be in it also after a failure.
  bool Enter(int (IGenericXfer::*way)(char*)) {
    // Set before the command goes out, so that an entry that fails halfway is also followed by an
    // exit.
    mayBeInMode_ = true;
    return (card_.*way)(sector) == SILC_OK;
  }
  // False: the card has gone, and what it seemed to answer last may be anything.
  bool LeaveHealthMode() {
    // The flag stays set when the exit fails, so the destructor tries once more. Without an
    // `Enter` nothing is sent. The exit gets `sector` as its buffer, so copy what you need first.
    if (mayBeInMode_) mayBeInMode_ = card_.ExitHealthMode(sector) != SILC_OK;
    return !mayBeInMode_;
  }

  char sector[512] = {};  // what the card answered last

 private:
  IGenericXfer& card_;
  bool isOpen_ = false;
  bool mayBeInMode_ = false;
};

// Null when the table doesn't know the card.
template <size_t Rows>
const char* NameIn(const product::CardModel (&table)[Rows], char code) {
  for (const product::CardModel& row : table) {
    if (row.code == code) return row.name;
  }
  return nullptr;
}

// ---- What a card's health record says ----

using Sector = std::vector<uint8_t>;

std::optional<Sector> ReadHealthRecord(const wchar_t* module, IGenericXfer& transfer) {
  OpenCard card(module, transfer);
  if (!card) return {};
  mac::Sleep(std::chrono::milliseconds(200));
  if (!card.Enter(&IGenericXfer::EnterHealthModeAndCheckSign)) return {};
  // Copied before the mode is left, which may overwrite `card.sector`.
  Sector record(card.sector, card.sector + sizeof card.sector);
  return card.LeaveHealthMode() ? std::optional(record) : std::nullopt;
}

// Owns the bytes that `record_` looks into. `bytes_` must stay declared before `record_`, because
// members are built in that order.
class HealthRecord {
 public:
  explicit HealthRecord(Sector sector) : bytes_(std::move(sector)), record_(bytes_) {}

  char Code() const { return static_cast<char>(record_[76]); }

  // Adds 1 when the count at byte 16 isn't zero and 2 when the value at byte 20 is above the
  // limit. A card of code 'J' with 5 and 8000 gives 3; with 5 and exactly 7500 it gives 1.
  int Mode() const {
    const uint32_t limit = Code() == 'J' ? 7500 : 300;
    return (record_.Little32(16) != 0 ? 1 : 0) + (record_.Little32(20) > limit ? 2 : 0);
  }

  std::string Identification() const {
    // Four times 8 hex digits, 3 spaces and the terminator make exactly 36.
    char text[36];
    std::snprintf(text, sizeof text, "%08X %08X %08X %08X", record_.Little32(76),
                  record_.Little32(72), record_.Little32(68), record_.Little32(64));
    return text;
  }

  std::string Model() const {
    const char* name = NameIn(product::kCardModels, Code());
    if (name == nullptr) name = NameIn(product::kDatedCards, Code());
    return name ? name : "SD Card";
  }

  std::string Firmware() const {
    const bool isDated = NameIn(product::kDatedCards, Code()) != nullptr;
    if (isDated) return Card::_ConvertDateToFWRev(record_.Little32(12));
    const unsigned char patch = record_[71];
    // `isalnum` goes by the locale above 0x7F, hence the first test. A patch byte of '3' gives
    // "Patch_03", an unprintable one "N/A".
    const bool isReadable = patch < 0x80 && std::isalnum(patch) != 0;
    return isReadable ? std::string("Patch_0") + static_cast<char>(patch) : kNothing;
  }

 private:
  const Sector bytes_;
  const ByteView record_;
};

}  // namespace

Card::Card(const wchar_t* module, Owned<IGenericXfer> transfer, const ISILCDevIndex& index)
    : module_(module),
      transfer_(std::move(transfer)),
      isFlashDrive_(index.IntfType() == DeviceInterface::USB_FLASH_DRIVE) {
  // Until `Execute` succeeds, the maker is an empty text and not null, unlike the other texts.
  manufacturer.assign(1, '\0');
}

int Card::Execute() {
  return Frame(module_).Run([this] { return _ExecuteImp(); });
}

int Card::_ExecuteImp() {
  // Static, so all `Card` objects share it, with the device path as the key.
  static CardAnswers<Sector> cards;
  const auto sector =
      cards.Get(transfer_->GetDevPath(), [this] { return ReadHealthRecord(module_, *transfer_); });
  // Flash drives need the record as well: without it the USB names aren't even looked up.
  if (!sector) return DEV_NO_DATA;
  const HealthRecord record(*sector);

  unsigned long long blocks = 0, blockSize = 0;
  transfer_->GetDiskSize(blocks, blockSize);
  maxLba = blocks;
  sectorSize = blockSize;
  currentSataMode = record.Mode();

  std::string serial = record.Identification(), model = record.Model(),
              firmware = record.Firmware();
  // Only the three texts are replaced. Size and wear stay as read above.
  if (isFlashDrive_) {
    const auto device = Nearest(DiskAt(transfer_->GetDevPath()), IsUsbDevice);
    serial = mac::IORegistryEntryCreateCFProperty(device, "USB Serial Number").asString();
    if (serial.empty()) serial = kNothing;
    model =
        _getModelName(mac::IORegistryEntryCreateCFProperty(device, "USB Product Name").asString());
    firmware = kNothing;
  }
  serialNumber = tp_strutils::UpperCase(serial);
  modelNumber = std::string(product::kMaker) + " " + model;
  firmwareRevision = firmware;
  manufacturer = product::kMakerLower;
  return DEV_OK;
}

// The revision of 15 March 2022 is "V0315A00": a letter for the year, then the digits of the day.
std::string Card::_ConvertDateToFWRev(uint32_t date) {
  // Each hex digit of `date` stands for one decimal digit, with position 0 in the top four bits.
  // From 0x20220315 come the year 2022 and "0315"; (2022 + 1) % 26 is 21, which is 'V'.
  const auto digit = [date](int position) { return date >> (28 - 4 * position) & 0xF; };
  const uint32_t year = digit(0) * 1000 + digit(1) * 100 + digit(2) * 10 + digit(3);
  std::string revision(1, static_cast<char>('A' + (year + 1) % 26));
  for (int position = 4; position < 8; ++position) revision += std::to_string(digit(position));
  revision += "A00";
  return revision == "X0202A00" ? "X0227A00" : revision;
}

std::string Card::_getModelName(const std::string& usbProduct) {
  // Lowered so that the case of the USB name doesn't matter; the patterns must be lower case to
  // match.
  const std::string name = tp_strutils::LowerCase(usbProduct);
  const auto has = [&](const char* words) { return name.find(words) != std::string::npos; };

  // The long pattern goes first, so a name that fits both gets the long model. It needs at least
  // 15 characters, the short one 6.
  if (name.size() > 14 &&
      (has(product::kFlashLongPattern[0]) || has(product::kFlashLongPattern[1]))) {
    return product::kFlashLongModel;
  }
  if (name.size() >= 6 && has(product::kFlashShortPattern)) {
    return std::string(product::kFlashShortModel) + "&trade;";
  }
  return "UFD";
}

int AskForProof(const wchar_t* module, IGenericXfer& transfer,
                std::vector<unsigned char>& payload) {
  constexpr size_t kPart = 32;
  // Checked before the card is opened, as the copy below reads up to byte 63.
  if (payload.size() < 2 * kPart) return DEV_NO_DATA;

  OpenCard card(module, transfer);
  if (!card || !card.Enter(&IGenericXfer::EnterHealthMode)) return DEV_NO_DATA;
  unsigned char challenge[kPart];
  std::copy_n(&payload[kPart], kPart, challenge);
  // The read must succeed before the challenge is sent; `&&` skips the command otherwise. Both use
  // `card.sector`, so the answer lies there afterwards.
  const bool answered = transfer.DataRead(IGenericXfer::kControllerOffset, IGenericXfer::FROM_START,
                                          card.sector, sizeof card.sector) == SILC_OK &&
                        transfer.ExecuteFirstCmd(challenge, card.sector) == SILC_OK;
  if (answered) std::copy_n(card.sector, kPart, payload.begin());
  // The mode is left first, whether or not there was an answer. An answer from a card that can't
  // leave it is reported as no data.
  return card.LeaveHealthMode() && answered ? DEV_OK : DEV_NO_DATA;
}
