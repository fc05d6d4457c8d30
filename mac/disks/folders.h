// Volumes are real folders below /Volumes. One that is not mounted rests in
// /Volumes/.resting/TAG/UUID, where TAG stands for the machine; the file `machine` beside it names
// the machine's folder.
#pragma once

#include <string>

namespace mac::disks {

// Deletes what the machine in `machineFolder` has below /Volumes, mounted or resting. Reads no
// state: for a machine that has ended.
void RemoveVolumeFolders(const std::string& machineFolder);

// The same for all machines whose folder is not there any more.
void RemoveStrayVolumeFolders();

}  // namespace mac::disks
