// The modelled drives, as the layer reaches them.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "mac/disks/arrivals.h"
#include "mac/internal_drive.h"

namespace mac::drives {

struct ScsiTask {
  std::vector<std::uint8_t> cdb;  // decoded by its first byte, whatever its length
  int direction = 0;              // 0 none, 1 to the drive, 2 from the drive
  std::uint8_t* data = nullptr;
  std::uint64_t length = 0;
  std::uint32_t milliseconds = 0;
  std::uint8_t status = 0;
  std::vector<std::uint8_t> sense;  // answer; empty sense: none
};

bool Scsi(const std::string& drive, ScsiTask&);  // false: not finished (gone, no power, time-out)
IOReturn Ata(const std::string& drive, AtaCommand&, void* data, std::uint64_t length, int direction,
             std::uint32_t seconds);
IOReturn Nvme(const std::string& drive, NvmeCommand&, void* data, std::uint64_t length,
              int direction, std::uint32_t seconds);
std::int64_t Read(const std::string& drive, std::uint64_t offset, void* data,
                  std::uint64_t length);  // bytes, or -errno

enum class Pci { Port, Controller, Memory };  // two configuration spaces, device memory
std::uint32_t PciRead(const std::string& drive, Pci, std::uint32_t offset);
void PciWrite(const std::string& drive, Pci, std::uint32_t offset, std::uint32_t value);

// Called by disks::Arrive and disks::Leave, inside their change. `options`: those given with
// this arrival; at a relink none, or a password that was set with `attach` would come back.
disks::DriveFace Arrived(const std::string& drive, const std::string& kind,
                         const machine::Options&);
void Left(const std::string& drive, bool powerLost);

// Power state that the word `power` has set since the arrival; none: the highest one of the driver.
std::optional<int> PowerState(const std::string& drive);

}  // namespace mac::drives
