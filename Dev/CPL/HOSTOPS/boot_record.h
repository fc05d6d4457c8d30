// The first sector of an MBR disk: what the registry doesn't tell of its partitions.

#pragma once

#include <array>
#include <cstdint>

struct MBRData {
  struct Partition {
    unsigned char type;
    uint64_t offset, size;  // bytes
  };
  std::array<Partition, 4> Partitions() const;

  std::array<unsigned char, 512> sector;
};

// False when the sector could not be read. Asks for administrator rights when the user may not open
// the disk; his permissions stay as they are, so the next call asks again.
bool _CheckAuthorization(int diskNumber, MBRData& record);

// Whether a partition of this type holds logical ones.
bool _CheckIfExtendedPartition(unsigned char type);
