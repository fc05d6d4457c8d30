// Machines come and go: one folder each, and what it has below /Volumes.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace mac::machine {

// The folder of this process's machine: that of MAC_MACHINE, else the default one, which is made on
// first use.
std::string UsedMachine();

// Makes a machine in `folder` if there is none. `drives` arrive beside `system`; none: all eight.
// The folder appears whole: what it shall hold besides is its first due work.
void Create(const std::string& folder, const std::vector<std::string>& drives = {});

// Ends this process's machine: its programs but this one and its callers, its folders below
// /Volumes, then its own.
void End();

// Ends all its programs but this one and its callers, restarts Uptime() and makes all rows of the
// agenda due. Parts add what else a restart does, once, in a source file of theirs; it runs inside
// the reboot's change: `static const AtReboot kReset([] { ... });`
void Reboot();
struct AtReboot {
  explicit AtReboot(std::function<void()> work);
};

// Four letters and digits that are this machine's, in the names of its places outside its folder.
std::string Tag();
// What follows a volume's name in its mount point: nothing on the default machine, else "." +
// Tag().
std::string MountSuffix();

// --- What the disks supply (mac/disks/arrivals.cpp, folders.cpp) ------------------------------

// Makes the drives of a new machine known and attaches `system` and `drives` (none: the eight).
// Runs inside the machine's first change, before anyone else sees it.
void MakeDrives(const std::vector<std::string>& drives);

// Removes all folders below /Volumes that belong to the machine with this tag, mounted or resting.
// Runs outside a change. The machine may have lost its folder, so only /Volumes itself can tell.
void RemoveVolumes(const std::string& tag);

// Removes what machines whose folder is gone have left below /Volumes.
void RemoveLostVolumes();

}  // namespace mac::machine
