// Drives that come and go: the tree, the disks and the mounts that follow them.

#pragma once

#include <cstdint>
#include <string>

#include "mac/machine/machine.h"

namespace mac::machine {

enum class Area { User, Secure, None };  // None: a whole disk that has nothing on it
struct DriveFace {                       // what a drive model tells at each arrival
  std::uint64_t sectors;                 // of 512 bytes, whatever the drive's own sectors have
  Area area;
  std::string vendor, product, serial;  // for the registry
};
void Arrive(const std::string& drive, const Options& = {});
void Leave(const std::string& drive, bool powerLost);
void Relink(const std::string& drive);     // leaves in 50 ms and is back a second later
void Blank(const std::string& drive);      // all user data erased: no table, no volumes, no folders
std::string DriveOf(std::uint64_t entry);  // "": no drive's entry, or the drive has left

}  // namespace mac::machine
