// What a backup asks of volumes and paths: names that last, paths below a volume, why a copy
// failed.

#include <cerrno>
#include <string_view>

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "mac/disks.h"

using ghc::filesystem::path;

namespace {

std::optional<std::string> VolumeInfo(const std::string& volume) {
  if (!IsDiskIdentifier(volume)) return {};
  return runDiskUtil({"info", volume});
}

// The value of a line such as "   Mount Point:   /Volumes/Data", up to a further ": ". The label is
// compared whole: the name of a volume, which stands among the lines, may be anything.
std::optional<std::string> ValueOf(const std::string& label, const std::string& info) {
  for (std::string& line : tp_strutils::Split(info, '\n')) {
    tp_strutils::TrimStr(line);
    if (line.compare(0, label.size() + 2, label + ": ") != 0) continue;
    const size_t start = label.size() + 2;
    std::string value = line.substr(start, line.find(": ", start) - start);
    return tp_strutils::TrimStr(value);
  }
  return {};
}

// Writes the value to `out`; false, and `out` as it was, when there is none.
bool Take(const std::optional<std::string>& value, std::string& out) {
  if (value) out = *value;
  return value.has_value();
}

}  // namespace

bool CPLDiskImplMac::GetVolumeGUIDFromDriveLetter(std::string volume, std::string& uuid) {
  const std::optional<std::string> info = VolumeInfo(volume);
  if (!info) TP_LOG(kDiskModule, Failure, L"Failed to get Volume GUID");
  return info && Take(ValueOf("Volume UUID", *info), uuid);
}

bool CPLDiskImplMac::GetDriveLetterFromVolumeGUID(std::string& mountPoint, std::string uuid) {
  const std::optional<std::string> info = VolumeInfo(uuid);
  if (!info) TP_LOG(kDiskModule, Failure, L"Failed to get Mount Point");
  return info && Take(ValueOf("Mount Point", *info), mountPoint);
}

void CPLDiskImplMac::GetBSDName(const std::string& volume, std::string& bsdName) {
  const std::optional<std::string> info = VolumeInfo(volume);
  if (!info) TP_LOG(kDiskModule, Failure, L"GetBSDName failed");
  if (info) Take(ValueOf("Device Identifier", *info), bsdName);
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
