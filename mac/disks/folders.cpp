/*
 * Keeps the real folders of volumes in step with the state, and has the boot sectors rewritten
 * when a partition table changes. FollowWithFiles() compares two states and, if something differs,
 * queues the work that kFollow carries out: MoveFolders() inside a change, then WriteBootSector()
 * for the listed drives. The database table `folder` records where each volume's folder lies now,
 * which may lag behind the mount points in the state. Two plain files in the tag's folder repeat
 * what is needed to clean up when the database can no longer be read.
 */
#include "mac/disks/folders.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "mac/disks/boot_sector.h"
#include "mac/disks/picture.h"
#include "mac/machine/agenda.h"
#include "mac/machine/create.h"
#include "mac/machine/log.h"

namespace mac::disks {
namespace fs = std::filesystem;
namespace {

constexpr char kVolumes[] = "/Volumes", kResting[] = "/Volumes/.resting/";
constexpr char kMountPoints[] = "/mounted";  // in the tag's folder

std::string RestingPlace(const std::string& uuid) { return kResting + machine::Tag() + "/" + uuid; }

// Makes the tag's folder, and /Volumes when it may. False: there is none.
bool MakeRestingPlace() {
  const std::string folder = kResting + machine::Tag();
  std::error_code failed;
  // The file `machine` is written last, so its presence tells that the folder is complete.
  if (fs::exists(folder + "/machine", failed)) return true;
  if (!fs::exists(kVolumes, failed) && fs::create_directory(kVolumes, failed)) {
    // Open to all users with the sticky bit, since machines of several users share these folders;
    // one that existed before keeps its permissions.
    fs::permissions(kVolumes, fs::perms::all | fs::perms::sticky_bit, failed);
  }
  if (fs::create_directory(kResting, failed)) {
    fs::permissions(kResting, fs::perms::all | fs::perms::sticky_bit, failed);
  }
  fs::create_directory(folder, failed);
  std::ofstream(folder + "/machine") << machine::Folder();
  // The one test that counts: errors of the steps above are overwritten, and any of them ends in
  // this file being absent.
  if (fs::exists(folder + "/machine", failed)) return true;
  machine::Log("no volume can be mounted: /Volumes is missing or may not be written");
  return false;
}

// A rename that another process may have begun: it is done when only the new place is there.
void Move(const std::string& from, const std::string& to) {
  std::error_code failed;
  fs::rename(from, to, failed);
  // A volume mounted for the first time has no folder at `from`, so the rename fails and an empty
  // folder is made instead. Its success clears `failed`, and nothing is logged.
  if (failed && !fs::exists(to)) fs::create_directory(to, failed);
  if (failed) machine::Log("cannot move " + from + " to " + to + ": " + failed.message());
}

// Where the volumes' folders lie, by UUID.
std::map<std::string, std::string> Places(machine::Database& database) {
  std::map<std::string, std::string> places;
  for (const machine::Row& row : database.Run("SELECT uuid, place FROM folder")) {
    places[row[0].asString()] = row[1].asString();
  }
  return places;
}

void SetPlace(machine::Database& database, const std::string& uuid, const std::string& place) {
  database.Run("REPLACE INTO folder (uuid, place) VALUES (?, ?)", {uuid, place});
}

// By them the machine's folders are known when the machine itself has gone.
void NoteMountPoints(const std::map<std::string, std::string>& paths) {
  const std::string file = kResting + machine::Tag() + kMountPoints;
  std::error_code failed;
  fs::remove(file, failed);  // one that is overwritten would go to the disk at once
  std::ofstream list(file);
  for (const auto& [uuid, path] : paths) {
    // A zero byte ends each path, as it is the one character that no path can contain;
    // RemoveVolumes() splits at it.
    if (!path.empty()) list << path << '\0';
  }
}

// All that move go to rest first, so that two volumes can change places.
void MoveFolders(machine::Database& database) {
  PicturePtr now = Now();
  std::map<std::string, std::string> places = Places(database), wanted;
  for (const VolumeRow& volume : now->state.volumes) {
    wanted[volume.uuid] = volume.HasFolder() ? volume.mount : "";
  }
  // `place` refers into the map, so the second loop below sees the folders that were put to rest
  // here. If X and Y swap mount points, both rest first, and neither rename meets the other's
  // folder.
  for (auto& [uuid, place] : places) {
    auto volume = wanted.find(uuid);
    if (volume == wanted.end()) {
      std::error_code failed;
      fs::remove_all(place, failed);
      database.Run("DELETE FROM folder WHERE uuid = ?", {uuid});
    } else if (place != volume->second && place != RestingPlace(uuid)) {
      Move(place, RestingPlace(uuid));
      place = RestingPlace(uuid);
      SetPlace(database, uuid, place);
    }
  }
  // Noted before the folders move out, so that a process that dies in between leaves no mounted
  // folder unlisted. A listed path that does not exist does no harm on removal.
  NoteMountPoints(wanted);
  for (const auto& [uuid, path] : wanted) {
    // A volume that was never mounted has no row and gets none here: its folder is made when it
    // first needs one.
    if (path.empty() || places[uuid] == path) continue;
    Move(places[uuid].empty() ? RestingPlace(uuid) : places[uuid], path);
    SetPlace(database, uuid, path);
  }
}

// FollowWithFiles() finds this work by its name, so both strings must be the same. The state is
// read when the work runs, and not when it was queued.
const machine::Work kFollow("volume folders", [](const Value& drives) {
  if (!MakeRestingPlace()) return;
  machine::Change(MoveFolders);
  for (const Value& drive : drives.items()) WriteBootSector(Now()->state, drive.asString());
});

bool SameFolders(const State& before, const State& after) {
  auto same = [](const VolumeRow& a, const VolumeRow& b) {
    return a.uuid == b.uuid && a.mount == b.mount;
  };
  // The order counts too, and volumes added or removed make the lists unequal. A needless
  // difference costs one more run of the work.
  return std::equal(before.volumes.begin(), before.volumes.end(), after.volumes.begin(),
                    after.volumes.end(), same);
}

Value DrivesWithNewTable(const State& before, const State& after) {
  auto table = [](const State& state, const std::string& drive) {
    std::vector<PartitionRow> rows;
    for (const PartitionRow& row : state.partitions) {
      if (row.drive == drive && row.area == kUserArea) rows.push_back(row);
    }
    return rows;
  };
  Value drives = Value::array();
  for (const DriveRow& drive : after.drives) {
    // A new drive is compared with an empty table, so one that arrives blank is not listed. Drives
    // that have left are not looked at.
    const DriveRow* old = before.Drive(drive.name);
    const bool same = (old ? old->scheme : "") == drive.scheme &&
                      table(before, drive.name) == table(after, drive.name);
    if (!same) drives.add(drive.name);
  }
  return drives;
}

}  // namespace

std::string FreeMountPoint(const State& state, const std::string& volumeName) {
  if (!MakeRestingPlace()) return "";
  std::string name = volumeName.empty() ? "Untitled" : volumeName;
  // A slash would split the path, so "A/B" is mounted as "A:B".
  std::replace(name.begin(), name.end(), '/', ':');
  const std::string path = std::string(kVolumes) + "/" + name + machine::MountSuffix();
  // What our own volumes leave will be free by then.
  std::set<std::string> ours;
  machine::Read([&](machine::Database& database) {
    for (const auto& [uuid, place] : Places(database)) ours.insert(place);
  });
  // Taken is what another volume of the state uses, or what exists and is not ours.
  // symlink_status() makes a dangling link count as existing. Numbers begin at 1: if the plain
  // path is taken, the next try ends in " 1", then " 2".
  auto taken = [&](const std::string& candidate) {
    for (const VolumeRow& volume : state.volumes) {
      if (volume.mount == candidate) return true;
    }
    return !ours.count(candidate) && fs::exists(fs::symlink_status(candidate));
  };
  std::string candidate = path;
  for (int number = 1; taken(candidate); ++number) candidate = path + " " + std::to_string(number);
  return candidate;
}

void FollowWithFiles(const State& before, const State& after) {
  Value drives = DrivesWithNewTable(before, after);
  if (drives.size() == 0 && SameFolders(before, after)) return;
  machine::Later(machine::Milliseconds(0), "volume folders", drives);
}

}  // namespace mac::disks

namespace mac::machine {
namespace fs = std::filesystem;

void RemoveVolumes(const std::string& tag) {
  // With an empty tag the path below would be the resting place of all machines, and everything in
  // it would go.
  if (tag.empty()) return;
  const std::string resting = disks::kResting + tag;
  std::error_code failed;
  std::ifstream mounted(resting + disks::kMountPoints);
  // The list lies in the folder that is removed next, so the mounted folders must go first.
  for (std::string path; std::getline(mounted, path, '\0');) fs::remove_all(path, failed);
  fs::remove_all(resting, failed);
}

void RemoveLostVolumes() {
  std::error_code failed;
  const auto isGone = [&](const std::string& machine) {  // and not only another's, out of our sight
    // Only a definite "not found" counts; a folder that may not be looked at gives another type
    // and is kept.
    return fs::status(machine, failed).type() == fs::file_type::not_found;
  };
  // Collected first, because removing entries while the iterator runs leaves open what it will
  // still return. A folder without a readable `machine` file is left alone.
  std::vector<std::string> lost;
  for (const auto& folder : fs::directory_iterator(disks::kResting, failed)) {
    std::string machine;
    std::getline(std::ifstream(folder.path() / "machine"), machine);
    if (!machine.empty() && isGone(machine)) lost.push_back(folder.path().filename());
  }
  for (const std::string& tag : lost) RemoveVolumes(tag);
}

}  // namespace mac::machine
