// What happens later: a drive that returns, a disk that comes late. There is no server process:
// whoever next reads or changes the state carries out what is due, in order of time, each piece in
// one change.
#pragma once

#include "mac/machine/machine.h"

namespace mac::machine {

// Inside a change: `work` becomes due after this time of the machine's clock; a reboot makes all
// due. Noted by a piece of work, it counts from when that was due. After 0 ms means: as soon as
// this change stands, before the outermost Change returns, and even if this process dies in
// between. So what must follow a commit (a folder renamed) is such work, written so that it may run
// twice.
void Later(Milliseconds after, const std::string& work, const Value& data);

// Names a kind of work, once, in a source file of the part that it belongs to: any process of the
// machine may have to carry it out. Runs inside a change.
struct Work {
  Work(const std::string& name, std::function<void(const Value& data)> carryOut);
};

}  // namespace mac::machine
