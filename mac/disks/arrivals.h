// Drives that come and go: the tree, the disks and the mounts that follow them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mac/machine/machine.h"

namespace mac::disks {

struct DriveFace {        // what a drive model tells at each arrival
  std::uint64_t sectors;  // of 512 bytes, whatever the drive's own sectors have
  std::string area;       // kUserArea or kSecureArea; "": a whole disk that has nothing on it
  std::string vendor, product, serial;  // for the registry
};

// Several drives in one change. Options: `unit` asks for a disk number, `like` names the drive of
// which a new one is made, `sectors` brings it without a table; the others are the model's.
void Arrive(const std::vector<std::string>& drives, const machine::Options& = {});
void Leave(const std::string& drive, bool powerLost);
void GoAndReturn(const std::string& drive, bool powerLost, machine::Milliseconds away);
void Relink(const std::string& drive);  // leaves in 50 ms and is back a second later

// A card leaves its reader, which stays, and comes back into it.
void EjectCard(const std::string& drive);
void InsertCard(const std::string& drive);

void Blank(const std::string& drive);  // all user data erased: no table, no volumes, no folders

std::string DriveOf(std::uint64_t entry);  // "": no drive's entry, or the drive has left

}  // namespace mac::disks
