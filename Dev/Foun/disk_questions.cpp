#include "Dev/Foun/disk_questions.h"

#include <algorithm>

#include "Dev/Foun/program_output.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"
#include "mac/questions.h"
#include "mac/registry.h"

namespace {

// The registry's id of the drive's disk, which no later drive gets; for "disk5s1", "/dev/disk5s1"
// or "/dev/rdisk5s1", also in a container on that drive. 0: there is no such disk.
uint64_t DriveOfDisk(const std::string& name) {
  const std::string node = BsdName(name);
  const auto disk = DiskNamed(node.empty() ? name : node);
  return mac::IORegistryEntryGetRegistryEntryID(WholeDriveOf(disk));
}

std::string UuidOf(const mac::StatFs& volume) {
  const auto disk = mac::DADiskCreateFromBSDName(mac::DASessionCreate(), volume.f_mntfromname);
  return mac::DADiskCopyDescription(disk)[mac::kDADiskDescriptionVolumeUUIDKey].asString();
}

// Of the drive that the utility is asked about. 0: of none, or of a volume that isn't mounted, by
// its UUID.
uint64_t DriveIn(const std::vector<std::string>& arguments) {
  for (const std::string& argument : arguments) {
    if (const uint64_t drive = DriveOfDisk(argument)) return drive;
  }
  const auto isAskedFor = [&](const std::string& name) {
    return std::find(arguments.begin(), arguments.end(), name) != arguments.end();
  };
  for (const mac::StatFs& volume : mac::getmntinfo()) {
    if (isAskedFor(volume.f_mntonname) || isAskedFor(UuidOf(volume)))
      return DriveOfDisk(volume.f_mntfromname);
  }
  return 0;
}

// All questions about one drive are one.
std::string QuestionAbout(uint64_t drive) { return "diskutil " + std::to_string(drive); }

std::string QuestionIn(const std::vector<std::string>& arguments) {
  if (const uint64_t drive = DriveIn(arguments)) return QuestionAbout(drive);
  std::string question = "diskutil";
  for (const std::string& argument : arguments) question += ' ' + argument;
  return question;
}

}  // namespace

std::optional<std::string> runDiskUtil(const std::vector<std::string>& arguments) {
  const std::string question = QuestionIn(arguments);
  const auto ask = [&] { return ProgramOutput("/usr/sbin/diskutil", arguments, question); };
  auto output = ask();
  if (!output) output = ask();  // now and then it fails for no reason of the disk's
  const bool readable = output && (output->empty() || !tp_strutils::UTF8ToWide(*output).empty());
  if (!readable) return {};
  return tp_strutils::TrimStr(*output);
}

void AskAgainAbout(const std::string& disk) {
  mac::forgetThatItHung(QuestionAbout(DriveOfDisk(disk)));
}

mac::Value DiskInfo(const std::string& disk) {
  return mac::CFPropertyListCreateWithData(runDiskUtil({"info", "-plist", disk}).value_or(""));
}
