#include "Dev/ZOR/Transfers/raw_disk.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <exception>
#include <random>

#include "Dev/Foun/ProductData/cards.h"
#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/disk_questions.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/Transfers/drive_turns.h"
#include "mac/clock.h"
#include "mac/disks.h"
#include "mac/host.h"

namespace {

constexpr unsigned kSector = 512;
// Reads of other programs end a series that the card counts, and nobody hears of it.
constexpr int kDisturbances = 100;
// After this time no further read begins: each one of a dying disk may take ten seconds. A machine
// whose clock runs faster gets some real time.
constexpr std::chrono::milliseconds kPatience{5000}, kRealPatience{500};

// What a card answers to the last read of an entry series.
constexpr char kModeText[] = "ENTERED ORVENDA CARD HEALTH REPORT MODE";

bool HoldsModeText(const char* buffer) {
  return std::memcmp(buffer, kModeText, sizeof kModeText) == 0;
}

bool IsSigned(const char* record) {
  const ByteView bytes(reinterpret_cast<const uint8_t*>(record), kSector);
  return bytes.Little32(0) == product::kCardSignature &&
         bytes.Little32(128) == product::kCardSignature;
}

// From 1 on.
uint32_t randomGen() {
  std::mt19937 generator(std::random_device("/dev/urandom")());
  return std::uniform_int_distribution<uint32_t>(1)(generator);
}

uint32_t RandomWord() {
  const uint32_t high = randomGen() << 16;
  return high | randomGen();
}

// The operations answer with codes: what their insides throw ends here.
template <class Operation>
int Answer(const char* function, Operation operation) try {
  return operation();
} catch (const std::exception& e) {
  TP_LOG_AS(function, L"SILUX", Failure, L"std::exception [" << e.what() << L"]");
  return SILC_FAILED;
}

}  // namespace

// Sectors that lead a card into health mode when they are read in a row, and the one that then
// holds its record.
struct MacGenericXfer::EntrySeries {
  std::array<uint64_t, 4> sectors;
  uint64_t record;
};
const MacGenericXfer::EntrySeries MacGenericXfer::kSeriesA = {
    {0x123456, 0x654321, 0x321564, 0x123456}, 0x654321};
const MacGenericXfer::EntrySeries MacGenericXfer::kSeriesB = {
    {0x123420, 0x654340, 0x321560, 0x523480}, 0x753200};

int MacGenericXfer::Open(bool) {
  return Answer(__func__, [this] {
    Close();
    descriptor_ = mac::raw::open(path_);
    if (descriptor_ == -1) {
      if (!CheckPathExist(path_) || !_GetAuthorization(path_)) {
        TP_LOG_AS("Open", L"SILUX", Failure, L"_GetAuthorization/_CheckPathExist failed");
        return SILC_FAILED;
      }
      descriptor_ = mac::raw::open(path_);
    }
    if (descriptor_ == -1) {
      TP_LOG_AS("Open", L"SILUX", Failure, L"After _GetAuthorization also open failed");
      return SILC_FAILED;
    }
    turn_.reset(TakeTurnAt(path_));
    if (turn_) return SILC_OK;
    Close();
    return SILC_FAILED;
  });
}

int MacGenericXfer::Close() {
  if (descriptor_ == -1) return SILC_OK;
  if (inHealthMode_) {
    char sector[kSector];
    ExitHealthMode(sector);
  }
  mac::raw::close(descriptor_);
  descriptor_ = -1;
  inHealthMode_ = false;
  turn_.reset();
  return SILC_OK;
}

int MacGenericXfer::DataRead(long long offset, eSeekPosition, void* data, unsigned length) {
  if (mac::raw::lseek(descriptor_, offset) != offset) return SILC_FAILED;
  const int64_t read = mac::raw::read(descriptor_, data, length);
  if (read == length) return SILC_OK;
  if (read < 0) {
    TP_LOG(L"SILUX", Failure, L"read failed: " << std::strerror(errno));
  } else {
    TP_LOG(L"SILUX", Failure, L"read failed: " << read << L" of " << length << L" bytes");
  }
  return SILC_FAILED;
}

int MacGenericXfer::GetDiskSize(unsigned long long& sectors, unsigned long long& sectorSize) {
  sectors = sectorSize = 0;
  return Answer(__func__, [&]() -> int {
    std::string disk = path_;
    disk.erase(std::remove(disk.begin(), disk.end(), 'r'), disk.end());
    const mac::Value info = DiskInfo(disk);
    if (!info.exists()) return SILC_FAILED;

    const uint64_t size = info["Size"].asUInt();
    mac::NSLog("disk size = " + std::to_string(size));
    if (size == 0) return 0;
    sectors = size / kSector;
    sectorSize = kSector;
    return SILC_OK;
  });
}

// Reads a sector of the card's protocol. After a failure the buffer holds an empty text, so that
// nothing older is taken for the card's answer.
bool MacGenericXfer::ReadSector(uint64_t sector, char* buffer) {
  buffer[0] = 0;
  const bool read = DataRead(sector * kSector, FROM_START, buffer, kSector) == SILC_OK;
  if (HoldsModeText(buffer)) inHealthMode_ = true;
  if (!read) buffer[0] = 0;
  return read;
}

int MacGenericXfer::EnterHealthMode(char* buffer) {
  const mac::Deadline end(kPatience, kRealPatience);
  for (int attempt = 0; attempt < 5; ++attempt) {
    for (uint64_t sector : kSeriesB.sectors) {
      if (end.Left().count() == 0) {
        TP_LOG(L"SILUX", Failure, L"Disk is too slow for a card: " << path_);
        return SILC_FAILED;
      }
      if (ReadSector(sector, buffer)) continue;
      TP_LOG(L"SILUX", Failure, L"DataRead failed, retry count = " << attempt);
      break;
    }
    if (HoldsModeText(buffer)) return SILC_OK;
    TP_LOG(L"SILUX", Failure, L"Enter Health Report Mode Failed, retry count = " << attempt);
  }
  TP_LOG(L"SILUX", Failure, L"DataRead failed");
  return SILC_FAILED;
}

int MacGenericXfer::EnterHealthModeAndCheckSign(char* buffer) {
  for (const EntrySeries* series : {&kSeriesA, &kSeriesB}) {
    ReadHealthRecord(*series, buffer);
    if (IsSigned(buffer)) return SILC_OK;
  }
  return SILC_FAILED;
}

// Leaves the record in the buffer, or whatever came last. A card that enters the mode and then
// shows an empty record gets its tries anew, within limits.
void MacGenericXfer::ReadHealthRecord(const EntrySeries& series, char* buffer) {
  int restarts = 0;
  for (int attempt = 0; attempt < 4;) {
    for (uint64_t sector : series.sectors) ReadSector(sector, buffer);
    if (!HoldsModeText(buffer)) {
      TP_LOG_AS("EnterHealthModeAndCheckSign", L"SILUX", Failure,
                L"Enter Health Report Mode Failed, retry count = " << attempt);
      ++attempt;
      continue;
    }
    TP_LOG_AS("EnterHealthModeAndCheckSign", L"SILUX", Info, L"Enter Health Report passed");
    ReadSector(series.record, buffer);
    if (buffer[0] != 0) return;
    attempt = restarts++ < 4 ? 0 : attempt + 1;
  }
}

// Twenty reads all over the first 4 GiB. Only the two top bits of their offsets are meant, the rest
// is noise. Leaves the first sector in the buffer.
bool MacGenericXfer::ReadExitSeries(char* buffer) {
  for (uint32_t k = 0; k < 20; ++k) {
    const uint32_t noise = RandomWord() & 0xFFFF;
    const uint32_t offset = (k + 2) % 4 << 30 | noise << 14;
    if (DataRead(offset, FROM_START, buffer, kSector) != SILC_OK) return false;
  }
  return ReadSector(0, buffer);
}

// After a read that has failed the series begins anew, and so it does when the card still answers
// with its record: one that stays in the mode is lost to its owner.
int MacGenericXfer::ExitHealthMode(char* buffer) {
  return Answer(__func__, [&] {
    int failures = 0, disturbances = 0;
    while (failures < 5) {
      if (!ReadExitSeries(buffer)) {
        TP_LOG_AS("ExitHealthMode", L"SILUX", Failure, L"DataRead failed");
        ++failures;
      } else if (!IsSigned(buffer)) {
        inHealthMode_ = false;
        return SILC_OK;
      } else if (++disturbances == kDisturbances) {
        TP_LOG_AS("ExitHealthMode", L"SILUX", Failure, L"Card stays in health mode");
        return SILC_FAILED;
      }
    }
    return SILC_FAILED;
  });
}

// One read anywhere in a range of its own, then sixteen that carry two bytes of the command each.
int MacGenericXfer::ExecuteFirstCmd(unsigned char* command, char* buffer) {
  return Answer(__func__, [&] {
    for (int disturbances = 0; disturbances < kDisturbances; ++disturbances) {
      bool arrived = ReadSector(0x800020 + (RandomWord() & 0x1FFF9F), buffer);
      for (uint64_t k = 0; arrived && k < 16; ++k) {
        arrived = ReadSector(
            (6 + k) << 21 | uint64_t{command[2 * k + 1]} << 13 | uint64_t{command[2 * k]} << 5,
            buffer);
      }
      if (!arrived) return SILC_FAILED;
      if (!IsSigned(buffer)) return SILC_OK;  // else it is the card's record, no answer
    }
    return SILC_FAILED;
  });
}
