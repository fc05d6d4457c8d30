// What the core's own files know of the transaction that runs on this thread.
#pragma once

#include "mac/machine/machine.h"

namespace mac::machine {

bool InTransaction();
void WakeOthersAfterwards();  // inside a change: who waits for news looks anew after the commit
void DoDueWorkAfterwards();   // inside a change: some of what it noted for later is due at once

}  // namespace mac::machine
