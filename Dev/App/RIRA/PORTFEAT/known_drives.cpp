#include "Dev/App/RIRA/PORTFEAT/known_drives.h"

#include <functional>

#include "Dev/Foun/registry_walk.h"
#include "Dev/ZOR/ZORCommon/manager.h"

namespace {

// The device that a path names: the value of its "parent_id:", or what follows the first label.
// Empty: none.
std::string IdentifierIn(const std::string& path) {
  constexpr std::string_view kParent = "parent_id:", kDisk = "disk_num:";
  const size_t parent = path.find(kParent);
  const size_t begin = parent == std::string::npos ? kDisk.size() : parent + kParent.size();
  if (begin >= path.size()) return "";
  return path.substr(begin, path.find(',', begin) - begin);
}

enum class Match { kNone, kIdentifier, kDeviceNode };

Match Compare(const std::string& known, const std::string& path) {
  const std::string identifier = IdentifierIn(path);
  if (identifier.empty()) return Match::kNone;
  if (identifier == IdentifierIn(known)) return Match::kIdentifier;
  const bool node = known == "/dev/rdisk" + identifier || known == "/dev/disk" + identifier;
  return node ? Match::kDeviceNode : Match::kNone;
}

struct Known {
  unsigned drive, number;  // its index, and its disk's
  const char* entry;       // its text in the service's list
  Match match;
  bool isThere;  // still
};

// Calls `look` with each drive that matches until it answers true, which is then the answer.
bool FindMatch(IFeatCommonObjs& host, const std::string& path,
               const std::function<bool(const Known&)>& look) {
  const ISILDevIndexList& drives = *host.GetDevIndexList();
  for (unsigned i = 0; i < drives.GetCount(); ++i) {
    const ISILDevIndex* drive = nullptr;
    if (drives.GetDevIndex(&drive, i) != ZOR_OK || drive->DevPath() == nullptr) continue;
    const Match match = Compare(drive->DevPath(), path);
    if (match == Match::kNone) continue;
    if (look({i, drive->PhyDrvNo(), drive->DevPath(), match, drives.IsThere(i)})) return true;
  }
  return false;
}

}  // namespace

bool KnownDrives::Know(IFeatCommonObjs& host, const std::string& path) {
  return FindMatch(host, path, [&](const Known& known) {
    const Owned<IDIComm> record(host.GetDIM()->GetNewDiskInfo_Common(known.drive));
    return record && known.isThere &&
           (known.match == Match::kIdentifier || !record->isOrvendaSDC());
  });
}

Owned<IDIComm> KnownDrives::Left(IFeatCommonObjs& host, const std::string& path) {
  Owned<IDIComm> left;
  FindMatch(host, path, [&](const Known& known) {
    if (known.isThere || IsReplaced(known.entry)) return false;
    left.reset(host.GetDIM()->GetNewDiskInfo_Common(known.drive));
    return left != nullptr;
  });
  return left;
}

// Without a disk of that number the device has left already, and may have been the known one.
void KnownDrives::Arrived(IFeatCommonObjs& host, const std::string& path) {
  FindMatch(host, path, [&](const Known& known) {
    const bool isInUse{DiskNamed(DiskName(known.number))};
    const std::lock_guard lock(mutex_);
    if (isInUse && !known.isThere) replaced_.insert(known.entry);
    return false;
  });
}

bool KnownDrives::IsReplaced(const char* entry) {
  const std::lock_guard lock(mutex_);
  return replaced_.count(entry) != 0;
}
