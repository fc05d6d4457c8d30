// An administrator's consent to read a memory card whose disk node belongs to the system.

#pragma once

#include <cstdint>
#include <functional>

enum class Consent {
  kOpen,     // the dialog is open
  kGranted,  // the node is the user's
  kRefused,
  kFailed,  // nobody could be asked
};

// Asks for the card with this registry entry, in a dialog that may stay open for days: `ask` runs
// on a thread that nobody ends. Whoever caused it waits for the answer for a minute, others don't
// wait. True when it was granted. After a refusal nobody is asked again as long as the card stays.
bool AskAdministratorFor(uint64_t card, std::function<Consent()> ask);
