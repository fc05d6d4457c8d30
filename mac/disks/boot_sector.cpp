/*
 * Builds sector 0 of a drive's image file in memory from the partition rows of the state and
 * writes it in one call. The scheme decides the content: one protective entry for GPT, up to four
 * real entries for a master boot record, zeros otherwise. CodeOf() picks the type byte, while
 * PutEntry() and PutNumber() lay out the 16 bytes of an entry.
 */
#include "mac/disks/boot_sector.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "mac/disks/drive_table.h"
#include "mac/machine/files.h"
#include "mac/machine/log.h"

namespace mac::disks {
namespace {

using Sector = std::array<unsigned char, kSector>;

// What a partition is called in one byte.
struct Code {
  const char *content, *kind;  // kind "": any
  unsigned char code;
};
// Searched from the top, so the msdos row must stand before the row that takes any kind: a data
// partition with msdos gets 0x0C, one with exfat 0x07.
constexpr Code kCodes[] = {
    {content::kData, "msdos", 0x0C},   {content::kData, "", 0x07},
    {content::kHfs, "", 0xAF},         {content::kApfsStore, "", 0xAF},
    {content::kCoreStorage, "", 0xAF}, {content::kExtended, "", 0x0F},
};

unsigned char CodeOf(const State& state, const PartitionRow& partition) {
  auto volumes = state.VolumesOn(partition.id);
  const std::string kind = volumes.empty() ? "" : volumes[0]->kind;
  for (const Code& code : kCodes) {
    if (partition.content == code.content && (!*code.kind || kind == code.kind)) return code.code;
  }
  return 0x07;
}

void PutNumber(unsigned char* bytes, std::uint64_t number) {
  for (int i = 0; i < 4; ++i) bytes[i] = static_cast<unsigned char>(number >> 8 * i);
}

void PutEntry(Sector& sector, int place, unsigned char code, std::uint64_t first,
              std::uint64_t count) {
  // Place 1 begins at 446 + 16 = 462. The memset below also covers byte 4, so the code must be
  // stored after it.
  unsigned char* entry = &sector[446 + 16 * place];
  std::memset(entry + 1, 0xFF, 7);  // beyond what cylinders, heads and sectors can say
  entry[4] = code;
  PutNumber(entry + 8, first);
  PutNumber(entry + 12, std::min<std::uint64_t>(count, 0xFFFFFFFF));
}

}  // namespace

void WriteBootSector(const State& state, const std::string& name) {
  const DriveRow* drive = state.Drive(name);
  if (!drive) return;
  Sector sector{};
  const std::string image = machine::Folder() + "/disks/" + name + ".img";
  if (drive->scheme == content::kGuidScheme) {
    std::uint64_t sectors = drive->area == kUserArea ? drive->size / kSector : 0xFFFFFFFF;
    PutEntry(sector, 0, 0xEE, 1, sectors - 1);
  } else if (drive->scheme == content::kMbrScheme) {
    for (const PartitionRow& row : state.partitions) {
      // Logical partitions have numbers from 5 up and no slot among the four here.
      if (row.drive != name || row.area != kUserArea || row.number > 4) continue;
      PutEntry(sector, row.number - 1, CodeOf(state, row), row.start / kSector, row.size / kSector);
    }
  } else if (access(image.c_str(), F_OK) != 0) {
    return;  // a new medium reads as zeros
  }
  const bool table = drive->scheme == content::kGuidScheme || drive->scheme == content::kMbrScheme;
  if (table) {
    sector[510] = 0x55;
    sector[511] = 0xAA;
  }
  // Without a table the sector is still all zeros, which wipes the table that an existing image
  // had. A failed open shows up as a failed pwrite.
  const machine::Descriptor file(open(image.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666));
  if (pwrite(file.Number(), sector.data(), sector.size(), 0) < 0) {
    machine::Log("cannot write " + image);
  }
}

}  // namespace mac::disks
