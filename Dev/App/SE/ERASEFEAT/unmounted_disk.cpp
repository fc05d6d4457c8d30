#include "Dev/App/SE/ERASEFEAT/unmounted_disk.h"

#include "Dev/CPL/disk.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/mounted_volumes.h"
#include "Dev/Foun/program_output.h"

UnmountedDisk::UnmountedDisk(const WholeDrive& drive, const ICPLManager& platform)
    : drive_(drive), number_(drive.DiskNumber()) {
  if (!number_) return;
  for (const mac::StatFs& volume : MountedVolumesOf(*number_))
    volumes_.push_back(volume.f_mntfromname);
  const auto disk = Make<ICPLDisk>(platform);
  // Of a disk that has left, nothing is mounted either.
  unmounted_ = disk && disk->SetDiskOffline(*number_) && drive.DiskNumber() == number_;
}

UnmountedDisk::~UnmountedDisk() {
  AtBoundary(L"ERASEFEAT", __func__, [this] {
    for (const std::string& volume : volumes_) {
      if (drive_.DiskNumber() != number_) return;  // the names are another drive's by now
      ProgramOutput("/usr/sbin/diskutil", {"mount", volume});
    }
  });
}
