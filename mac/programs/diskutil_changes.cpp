/*
 * Carries out the diskutil verbs that change disks. Each function checks its words, turns them
 * into the types of the disks namespace and leaves the change to a single call there. Sizes and
 * file systems are parsed before that call, so a word that cannot be read throws while the disk is
 * still untouched.
 */
#include <charconv>

#include "mac/machine/files.h"
#include "mac/process.h"
#include "mac/programs/diskutil.h"

namespace mac::programs::diskutil {
namespace {

using disks::FileSystem;

FileSystem FileSystemCalled(const std::string& word) {
  const std::string name = LowerCase(word);
  if (name == "exfat") return FileSystem::ExFat;
  if (name == "jhfs+") return FileSystem::Hfs;
  if (name == "apfs") return FileSystem::Apfs;
  throw disks::Refused("\"" + word + "\" is no file system that can be made");
}

// "1000000b"; 0, with the letter or without, is all that is left.
std::uint64_t Size(const std::string& text) {
  std::uint64_t bytes = 0;
  const char* end = text.data() + text.size();
  // Parsing stops at the first character that is no digit, and the rest is the unit. "1000000b"
  // gives 1000000, while "5", "1kb", "-1b" and a number beyond 64 bits are refused.
  auto [rest, error] = std::from_chars(text.data(), end, bytes);
  const std::string unit(rest, end);
  if (error != std::errc() || !(unit == "b" || (unit.empty() && bytes == 0))) {
    throw disks::Refused("\"" + text + "\" is no size");
  }
  return bytes;
}

// File system, name and size of each, from `first` on.
std::vector<disks::NewVolume> NewVolumes(const Arguments& arguments, std::size_t first) {
  // The first test guards the subtraction, which is unsigned and would wrap. Eight arguments with
  // `first` 2 make two volumes; none behind `first` make an empty list.
  Expect(arguments.size() >= first && (arguments.size() - first) % 3 == 0);
  std::vector<disks::NewVolume> volumes;
  for (std::size_t i = first; i < arguments.size(); i += 3) {
    volumes.push_back({FileSystemCalled(arguments[i]), arguments[i + 1], Size(arguments[i + 2])});
  }
  return volumes;
}

// newfs_exfat stands in the process table from its start, and its last argument is the node.
bool IsBeingFormatted(const std::string& disk) {
  // In cmdline a zero byte ends each word. With one on both sides only the whole word matches, so
  // "disk2s1" is not found in "/dev/rdisk2s10".
  const std::string node = std::string(1, '\0') + "/dev/r" + disk + '\0';
  for (pid_t pid : proc_listpids()) {
    if (proc_name(pid) != "newfs_exfat") continue;
    const auto words = machine::ReadFile("/proc/" + std::to_string(pid) + "/cmdline");
    // The process may have ended since it was listed; then there is nothing to read and the search
    // goes on.
    if (words && words->find(node) != std::string::npos) return true;
  }
  return false;
}

}  // namespace

void PartitionDisk(const Arguments& arguments) {
  Expect(arguments.size() >= 2);
  const std::string& scheme = arguments[1];
  // Unlike file systems, schemes are compared as written: "gpt" is refused.
  if (scheme != "MBR" && scheme != "GPT") {
    throw disks::Refused("\"" + scheme + "\" is no partition scheme");
  }
  disks::Divide(arguments[0], scheme == "GPT" ? disks::Scheme::Gpt : disks::Scheme::Mbr,
                NewVolumes(arguments, 2));
}

void EraseVolume(const Arguments& arguments) {
  Expect(arguments.size() == 3);
  const std::string &system = arguments[0], &name = arguments[1], &disk = arguments[2];
  // The name must be given here too, but is not used.
  if (LowerCase(system) == "free") return disks::Remove(disk);
  disks::Erase(disk, FileSystemCalled(system), name);
}

void Rename(const Arguments& arguments) {
  Expect(arguments.size() == 2);
  disks::Rename(arguments[0], arguments[1]);
}

void Mount(const Arguments& arguments) {
  // The count is tested first, so a lone volume called "readonly" is taken as a volume.
  const bool readOnly = arguments.size() == 2 && LowerCase(arguments[0]) == "readonly";
  Expect(arguments.size() == 1 || readOnly);
  const std::string& volume = arguments.back();
  auto disk = disks::Find(volume);
  // A volume that Find does not know is not refused here but passed on to disks::Mount.
  if (disk && IsBeingFormatted(disk->name))
    throw disks::Refused(disk->name + " is being formatted");
  disks::Mount(volume, readOnly ? disks::Access::ReadOnly : disks::Access::Full);
}

void Unmount(const Arguments& arguments) {
  Expect(arguments.size() == 1);
  disks::Unmount(arguments[0]);
}

void DeleteContainer(const Arguments& arguments) {
  switch (arguments.size()) {
    case 1:
      return disks::DeleteContainer(arguments[0]);
    case 2:
      // A container and a name: what replaces the container is HFS.
      return disks::ReplaceContainer(arguments[0], FileSystem::Hfs, arguments[1]);
    default:
      // Container, file system, name and size, where the size must be exactly "0"; "0b" does not
      // pass. Other counts, none and three among them, end here as well.
      Expect(arguments.size() == 4 && arguments[3] == "0");
      disks::ReplaceContainer(arguments[0], FileSystemCalled(arguments[1]), arguments[2]);
  }
}

void ConvertToContainer(const Arguments& arguments) {
  Expect(arguments.size() == 1);
  disks::ConvertToContainer(arguments[0]);
}

void ResizeContainer(const Arguments& arguments) {
  Expect(arguments.size() >= 2);
  // "limits" stands where the size would be. ShowLimits checks the words itself, so it gets all of
  // them.
  if (arguments[1] == "limits") return ShowLimits(arguments);
  disks::ResizeContainer(arguments[0], Size(arguments[1]), NewVolumes(arguments, 2));
}

}  // namespace mac::programs::diskutil
