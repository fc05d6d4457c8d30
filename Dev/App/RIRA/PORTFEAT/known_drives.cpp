#include "Dev/App/RIRA/PORTFEAT/known_drives.h"

#include <functional>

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

// Calls `look` with each drive that matches and whether it is still there, until it answers true.
// That is then the answer.
bool FindMatch(IFeatCommonObjs& host, const std::string& path,
               const std::function<bool(unsigned drive, Match match, bool isThere)>& look) {
  const IDIM& drives = *host.GetDIM();
  for (unsigned i = 0; i < drives.GetDiskCount(); ++i) {
    const Match match = Compare(drives.GetDevPath(i), path);
    if (match != Match::kNone && look(i, match, host.GetDevIndexList()->IsThere(i))) return true;
  }
  return false;
}

}  // namespace

bool KnownDrives::Know(IFeatCommonObjs& host, const std::string& path) {
  return FindMatch(host, path, [&](unsigned drive, Match match, bool isThere) {
    const Owned<IDIComm> record(host.GetDIM()->GetNewDiskInfo_Common(drive));
    return record && isThere && (match == Match::kIdentifier || !record->isOrvendaSDC());
  });
}

Owned<IDIComm> KnownDrives::Left(IFeatCommonObjs& host, const std::string& path) {
  Owned<IDIComm> left;
  FindMatch(host, path, [&](unsigned drive, Match, bool isThere) {
    const std::lock_guard lock(mutex_);
    if (isThere || replaced_.count(host.GetDIM()->GetDevPath(drive)) != 0) return false;
    left.reset(host.GetDIM()->GetNewDiskInfo_Common(drive));
    return left != nullptr;
  });
  return left;
}

void KnownDrives::Arrived(IFeatCommonObjs& host, const std::string& path) {
  FindMatch(host, path, [&](unsigned drive, Match, bool isThere) {
    const std::lock_guard lock(mutex_);
    if (!isThere) replaced_.insert(host.GetDIM()->GetDevPath(drive));
    return false;
  });
}
