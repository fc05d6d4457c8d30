// More ways for drives to come and go than the drive models need (mac/machine/arrivals.h): for the
// control command.
#pragma once

#include <string>
#include <vector>

#include "mac/machine/machine.h"

namespace mac::machine {

// Several drives in one change. Options: `unit` asks for a disk number, `like` names the drive of
// which a new one is made, `sectors` brings it without a table; the others are the model's.
void Arrive(const std::vector<std::string>& drives, const Options&);

void GoAndReturn(const std::string& drive, bool powerLost, Milliseconds away);

// A card leaves its reader, which stays, and comes back into it.
void EjectCard(const std::string& drive);
void InsertCard(const std::string& drive);

}  // namespace mac::machine
