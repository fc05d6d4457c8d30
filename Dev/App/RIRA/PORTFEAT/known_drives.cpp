#include "Dev/App/RIRA/PORTFEAT/known_drives.h"

#include <functional>

#include "Dev/BL/DRIVEINFO/claims.h"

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

using Record = Owned<IDIComm>;

// Looks at each drive that matches until `look` answers true, which is then the answer. Only those
// are claimed, since it may take long.
bool FindMatch(const IDIM& drives, const std::string& path,
               const std::function<bool(Match, const char* entry, Record)>& look) {
  for (unsigned i = 0; i < drives.GetDiskCount(); ++i) {
    if (Compare(drives.GetDevPath(i), path) == Match::kNone) continue;
    const DriveClaim claim(drives, i);
    if (!claim) continue;
    Record record(drives.GetNewDiskInfo_Common(i));
    if (!record) continue;
    const char* entry = drives.GetDevPath(i);
    const Match match = Compare(entry, path);
    if (match != Match::kNone && look(match, entry, std::move(record))) return true;
  }
  return false;
}

}  // namespace

bool KnownDrives::Know(const IDIM& drives, const std::string& path) {
  return FindMatch(drives, path, [&](Match match, const char* entry, const Record& record) {
    return IsPresent(entry) && (match == Match::kIdentifier || !record->isOrvendaSDC());
  });
}

Owned<IDIComm> KnownDrives::Left(const IDIM& drives, const std::string& path) {
  Record left;
  FindMatch(drives, path, [&](Match, const char* entry, Record record) {
    const std::lock_guard lock(mutex_);
    if (!left_.insert(entry).second) return false;
    left = std::move(record);
    return true;
  });
  return left;
}

bool KnownDrives::IsPresent(const char* entry) {
  const std::lock_guard lock(mutex_);
  return left_.count(entry) == 0;
}
