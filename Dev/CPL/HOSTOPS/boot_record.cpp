/*
 * Reads a disk's first sector and decodes the four partition entries in it. _CheckAuthorization
 * opens the raw device itself where it may, and otherwise lets the system's tool read it once the
 * user has agreed. Either way the result is true only for a full sector with the closing
 * signature. Partitions checks nothing, so it belongs after such a result.
 */
#include "Dev/CPL/HOSTOPS/boot_record.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <string>

#include "Dev/CPL/HOSTOPS/administrator.h"
#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/logger.h"
#include "mac/disks.h"
#include "mac/questions.h"

namespace {

// The table starts at 446 with entries of 16 bytes, so the fourth covers 494 to 509 and the
// signature follows at 510. The last three are offsets within an entry.
constexpr size_t kTable = 446, kEntry = 16, kType = 4, kFirst = 8, kCount = 12;

// A memory card in health mode answers with something else.
bool IsBootRecord(const MBRData& record) {
  return record.sector[510] == 0x55 && record.sector[511] == 0xAA;
}

bool _ReadMBRData(int descriptor, MBRData& record) {
  const auto length = static_cast<std::int64_t>(record.sector.size());
  // A short read fails as well.
  if (mac::raw::read(descriptor, record.sector.data(), record.sector.size()) == length) return true;
  TP_LOG(kDiskModule, Failure, L"failed to read MBR partition data: " << std::strerror(errno));
  return false;
}

// Reads the sector with administrator rights, through the system's own tool. True when that was
// allowed and begun; `delivered` tells how many bytes came.
bool _GetAuthorization(const std::string& node, MBRData& record, size_t& delivered) {
  delivered = 0;
  mac::AuthorizationRef rights;
  if (AskAdministrator(kReadMBR, rights) != Answer::Granted) return false;
  mac::NSTask read;
  if (!mac::AuthorizationExecuteWithPrivileges(rights, kReadMBR.tool,
                                               {"if=" + node, "bs=512", "count=1"}, &read)) {
    TP_LOG(kDiskModule, Failure, L"AuthorizationExecuteWithPrivileges failed");
    return false;
  }
  read.waitUntilExit(mac::kPatience);  // a dying disk lets it hang, and the sector is missing then
  const std::string sector = read.output();
  // More output than the sector holds would run past its end; less leaves the rest of the sector
  // as it was, which the caller detects by the count.
  delivered = std::min(sector.size(), record.sector.size());
  std::copy_n(sector.begin(), delivered, record.sector.begin());
  return true;
}

}  // namespace

std::array<MBRData::Partition, 4> MBRData::Partitions() const {
  std::array<Partition, 4> partitions;
  for (size_t i = 0; i < partitions.size(); ++i) {
    const unsigned char* entry = &sector[kTable + i * kEntry];
    auto bytes = [&](size_t place) {  // from a count of sectors, the lowest byte first
      uint64_t sectors = 0;
      // Bytes 00 08 00 00 give 0x800, or 2048 sectors, hence 1048576 bytes. Even the largest
      // 32-bit count times 512 fits, as the sum is kept in 64 bits.
      for (int byte = 3; byte >= 0; --byte) sectors = sectors << 8 | entry[place + byte];
      return sectors * 512;
    };
    partitions[i] = {entry[kType], bytes(kFirst), bytes(kCount)};
  }
  return partitions;
}

bool _CheckAuthorization(int diskNumber, MBRData& record) {
  const std::string node = "/dev/rdisk" + std::to_string(diskNumber);
  // The user is asked only when opening fails, not when a later read does.
  if (const int descriptor = mac::raw::open(node); descriptor >= 0) {
    const bool read = _ReadMBRData(descriptor, record);
    mac::raw::close(descriptor);
    return read && IsBootRecord(record);
  }
  size_t delivered = 0;
  if (!_GetAuthorization(node, record, delivered)) {
    TP_LOG(kDiskModule, Failure, L"_GetAuthorization failed");
    return false;
  }
  // True from _GetAuthorization means only that the tool was started, so the count decides.
  if (delivered == record.sector.size()) return IsBootRecord(record);
  TP_LOG(kDiskModule, Failure, L"After _GetAuthorization also open failed");
  return false;
}

bool _CheckIfExtendedPartition(unsigned char type) {
  constexpr unsigned char kExtended[] = {0x05, 0x0F, 0x15, 0x1F, 0x22, 0x3B,
                                         0x91, 0x9B, 0xC5, 0xCF, 0xD5};
  return std::find(std::begin(kExtended), std::end(kExtended), type) != std::end(kExtended);
}
