// Disk numbers. They are reused: a new disk takes the lowest free one, a returning disk its former
// one while that is free. So "disk4" may be another drive after a relink.
#pragma once

#include "mac/disks/state.h"

namespace mac::disks {

// Gives every disk that `next` shows its number. Disks that `before` showed keep theirs.
void NumberDisks(const State& before, State& next);

}  // namespace mac::disks
