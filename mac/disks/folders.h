// Volumes are real folders below /Volumes, since callers copy, list and stat them with ordinary
// file calls. A volume that is not mounted rests in /Volumes/.resting/TAG/UUID, where TAG stands
// for the machine; beside it the file `machine` names the machine's folder, and `mounted` its
// mount points.
#pragma once

#include <string>

#include "mac/disks/state.h"

namespace mac::disks {

// Where a volume of this name can be mounted now; "": nowhere, since there is no /Volumes.
std::string FreeMountPoint(const State&, const std::string& volumeName);

// Inside a change: once it is committed, folders and boot sectors follow what it has changed. If
// this process dies before that, whoever next reads the state makes up for it.
void FollowWithFiles(const State& before, const State& after);

}  // namespace mac::disks
