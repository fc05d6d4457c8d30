// What a backup asks of volumes and paths: names that last, paths below a volume, why a copy
// failed.

#include <cerrno>
#include <string_view>

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/disk_questions.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"

using ghc::filesystem::path;

namespace {

// What the disk utility tells of a volume under this key. False, and `out` as it was, when that is
// nothing. `failure` is logged when there is no answer at all.
bool Tell(const std::string& volume, const char* key, std::string& out, const char* function,
          const wchar_t* failure) {
  const mac::Value info = IsDiskIdentifier(volume) ? DiskInfo(volume) : mac::Value();
  if (!info.exists()) TP_LOG_AS(function, kDiskModule, Failure, failure);
  const std::string value = info[key].asString();
  if (!value.empty()) out = value;
  return !value.empty();
}

}  // namespace

bool CPLDiskImplMac::GetVolumeGUIDFromDriveLetter(std::string volume, std::string& uuid) {
  return Tell(volume, "VolumeUUID", uuid, __func__, L"Failed to get Volume GUID");
}

bool CPLDiskImplMac::GetDriveLetterFromVolumeGUID(std::string& mountPoint, std::string uuid) {
  return Tell(uuid, "MountPoint", mountPoint, __func__, L"Failed to get Mount Point");
}

void CPLDiskImplMac::GetBSDName(const std::string& volume, std::string& bsdName) {
  Tell(volume, "DeviceIdentifier", bsdName, __func__, L"GetBSDName failed");
}

bool CPLDiskImplMac::IsVolumeLocked(const std::wstring& volume) {
  const std::string name = tp_strutils::WideToMB(volume);
  const std::optional<std::string> output =
      IsDiskIdentifier(name) ? runDiskUtil({"info", "-plist", name}) : std::nullopt;
  if (!output) {
    TP_LOG(kDiskModule, Failure, L"Failed to check whether volume is locked");
    return false;
  }
  int error = 0;
  const mac::Value info = mac::CFPropertyListCreateWithData(*output, &error);
  if (!info.exists()) {
    TP_LOG(kDiskModule, Failure, L"Failed to parse property list of disk volumes, err: " << error);
  }
  return info["Encryption"].asBool() && info["Locked"].asBool();
}

path CPLDiskImplMac::GetRelativePathFromMountPoint(const path& whole, std::optional<bool>) {
  constexpr std::string_view kVolumes = "/Volumes/";
  const std::string& text = whole.native();
  if (text.compare(0, kVolumes.size(), kVolumes) != 0) return whole;
  const size_t end = text.find('/', kVolumes.size());  // of the volume's name
  // A second slash there would make the rest an absolute path.
  const size_t below = text.find_first_not_of('/', end);
  return end > kVolumes.size() && below != std::string::npos ? path(text.substr(below)) : whole;
}

// By the text alone: a link on the old volume says nothing about the new one, and neither it nor
// ".." may lead a restored file out of there.
path CPLDiskImplMac::ReplaceMountPoint(const path& whole, const path& mountPoint) {
  constexpr int kOfMountPoint = 3;  // "/", "Volumes", "Data"
  if (std::distance(whole.begin(), whole.end()) < kOfMountPoint) return whole;
  path moved = mountPoint;
  int place = 0;
  for (const path& element : whole.lexically_normal()) {
    const bool below = ++place > kOfMountPoint && !element.empty();  // empty: behind the last slash
    if (below) moved /= element;
  }
  return moved;
}

bool CPLDiskImplMac::IsPathEligible(const std::wstring& whole) {
  const path native = OSAL::SystemUtilsImplMac::MakeNativePath(whole);
  return native.filename().native().rfind('.', 0) != 0 && !mac::IsHidden(native);
}

void CPLDiskImplMac::HandleCopyErrors(bool& driveInaccessible, bool& noSpaceLeft,
                                      bool& volumeLocked) {
  const int error = errno;
  TP_LOG(kDiskModule, Info, L"HandleCopyErrors with errCode as :" << error);
  switch (error) {
    case ENOENT:
    case EIO:
    case ENXIO:
    case EACCES:
    case ENODEV:
      driveInaccessible = true;
      break;
    case ENOSPC:
      noSpaceLeft = true;
      break;
    case EBUSY:
    case EROFS:
      volumeLocked = true;
      break;
  }
}
