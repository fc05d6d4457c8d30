/*
 * Builds, finds, restarts and removes the folder that holds a machine. Create() fills a folder
 * beside the final one and renames it as its last step, so a machine.db in place means a complete
 * machine. UsedMachine() goes through Create() and then makes the agenda due if the host has
 * restarted. The first drives are only noted as an agenda row at creation; kFirstDrives attaches
 * them when that row's turn comes. End() and Reboot() first end the machine's other programs, then
 * touch its state.
 */
#include "mac/machine/create.h"

#include <sys/file.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <random>
#include <set>
#include <stdexcept>

#include "mac/machine/agenda.h"
#include "mac/machine/data.h"
#include "mac/machine/database.h"
#include "mac/machine/files.h"
#include "mac/machine/pulse.h"
#include "mac/machine/transaction.h"
#include "mac/process/table.h"

namespace mac::machine {
namespace fs = std::filesystem;
namespace {

// The start-up disk's own folders, below root/.
constexpr const char* kRoot[] = {
    "Applications",
    "Library/Application Support",
    "System/Volumes/Data",
    "Users/first/Library/Application Support",
    "Users/second/Library/Application Support",
};

// Others wait for as long as the descriptor lives.
Descriptor Locked(const std::string& path) {
  Descriptor file(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666));
  if (flock(file.Number(), LOCK_EX) != 0) throw std::runtime_error("cannot lock " + path);
  return file;
}

std::string DefaultFolder() {
  const char* home = std::getenv("HOME");
  return std::string(home && *home ? home : "/tmp") + "/.mac-machine";
}

// Paths below the folder are pasted into shell texts, and callers cut paths at such names.
void CheckPath(const std::string& folder) {
  static const std::set<std::string> kCut = {"Library", "Volumes", "System", "Applications"};
  bool sound = folder[0] == '/' && std::all_of(folder.begin(), folder.end(), [](unsigned char c) {
                 return std::isalnum(c) || std::strchr("/-_.", c);
               });
  // Whole parts are compared: /tmp/Library/m is refused, /tmp/MyLibrary/m is not.
  for (const fs::path& part : fs::path(folder)) sound = sound && !kCut.count(part);
  if (!sound) throw std::runtime_error("a machine cannot lie in " + folder);
}

// A shell that completes a folder's name ends it with "/".
std::string WithoutSlash(std::string folder) {
  while (folder.size() > 1 && folder.back() == '/') folder.pop_back();
  return folder;
}

std::string NewTag() {
  constexpr char kSigns[] = "abcdefghijklmnopqrstuvwxyz0123456789";
  std::random_device random;
  std::string tag;
  // sizeof counts the closing zero of the text, too; without the - 1 it could end up in a tag.
  for (int i = 0; i < 4; ++i) tag += kSigns[random() % (sizeof kSigns - 1)];
  return tag;
}

// `path` still lies in the ".new" folder, while `folder` is the final name. The rows need the
// latter, as they are read after the rename.
void FillDatabase(const std::string& path, const std::string& folder,
                  const std::vector<std::string>& drives) {
  std::string tag = NewTag();
  Connection database(path);
  database.Script("BEGIN");
  database.Script(machineSchemaText);
  auto set = [&](const char* key, const Value& value) {
    database.Run("INSERT INTO setting VALUES (?, ?)", {key, Json(value)});
  };
  set("tag", tag);
  set("mount.suffix", folder == DefaultFolder() ? "" : "." + tag);
  for (const char* user : {"first", "second"}) {
    database.Run("INSERT INTO hidden VALUES (?)", {folder + "/root/Users/" + user + "/Library"});
  }
  database.Run("INSERT INTO agenda (due, work, data) VALUES (?, 'first drives', ?)",
               {kFirstUptime, ToValue(drives)});
  database.Script("COMMIT");
}

// The host has restarted, and the machine with it: all that was to happen later is due.
void RestartWithHost(const std::string& folder) {
  const Descriptor lock = Locked(folder + ".lock");
  // Asked again under the lock, since another process may have done the work while this one
  // waited.
  if (!HostHasRestarted(folder + "/clock")) return;
  // The clock file is replaced last. A process that dies before that leaves the old one, so the
  // next repeats the update, which changes nothing the second time.
  Connection(folder + "/machine.db").Run("UPDATE agenda SET due = 0", {});
  WritePulse(folder + "/clock.new");
  fs::rename(folder + "/clock.new", folder + "/clock");
}

// Made at the first call, so AtReboot objects in other source files can add to it whatever the
// order in which statics are set up.
std::vector<std::function<void()>>& RebootWork() {
  static auto& work = *new std::vector<std::function<void()>>;
  return work;
}

// The name must be the one that FillDatabase() writes into the agenda.
const Work kFirstDrives("first drives", [](const Value& drives) { MakeDrives(ToTexts(drives)); });

}  // namespace

std::string UsedMachine() {
  const char* named = std::getenv("MAC_MACHINE");
  std::string folder = WithoutSlash(named && *named ? named : DefaultFolder());
  Create(folder);
  if (HostHasRestarted(folder + "/clock")) RestartWithHost(folder);
  return folder;
}

void Create(const std::string& given, const std::vector<std::string>& drives) {
  const std::string folder = WithoutSlash(given);
  // A quick look without the lock, for the usual case that the machine exists. The one below,
  // under the lock, decides between processes that start together.
  if (fs::exists(folder + "/machine.db")) return;
  CheckPath(folder);
  fs::create_directories(fs::path(folder).parent_path());
  // The lock file lies beside the folder, not in it, because the folder itself does not exist
  // until the rename.
  const Descriptor lock = Locked(folder + ".lock");
  if (fs::exists(folder + "/machine.db")) return;
  std::string beside = folder + ".new";
  // A process that died halfway may have left its unfinished folder here.
  fs::remove_all(beside);
  for (const char* part : {"disks", "log"}) fs::create_directories(beside + "/" + part);
  for (const char* part : kRoot) fs::create_directories(beside + "/root/" + part);
  WritePulse(beside + "/clock");
  FillDatabase(beside + "/machine.db", folder, drives);
  fs::rename(beside, folder);
}

void End() {
  // Folder and tag are asked for while the machine still exists; the tag is a setting in its
  // database, so the folder goes only after RemoveVolumes().
  std::string folder = Folder();
  process::EndOthers();
  RemoveVolumes(Tag());
  fs::remove_all(folder);
  fs::remove(folder + ".lock");
}

void Reboot() {
  process::EndOthers();
  Change([](Database& database) {
    for (const auto& work : RebootWork()) work();  // it still knows the last boot
    Rate rate = CurrentRate();
    // Uptime() is Ticks() less `boot`, so it starts again at 0.
    rate.boot = Ticks();
    SetRate(rate);
    database.Run("UPDATE agenda SET due = 0");
    DoDueWorkAfterwards();
  });
}

AtReboot::AtReboot(std::function<void()> work) { RebootWork().push_back(std::move(work)); }

std::string Tag() { return Setting("tag").asString(); }
std::string MountSuffix() { return Setting("mount.suffix").asString(); }

}  // namespace mac::machine
