/*
 * Collects a firmware image chunk by chunk in a drive's file, judges it, and makes its revision
 * the one that shows. ReceiveFirmware keeps the number of bytes received in `link.firmware` and
 * the expected size in `link.firmwareSize`; FirmwareComplete compares the two. ReceivedRevision
 * then reads the file back through CheckFirmware, and its answer is what UseFirmware takes.
 * MakeFirmware builds images that CheckFirmware accepts.
 */
#include "mac/drives/firmware.h"

#include <algorithm>
#include <fstream>

#include "mac/drives/medium.h"
#include "mac/machine/files.h"

namespace mac::drives {
namespace {

constexpr char kMark[] = "MODELFWI";
constexpr std::size_t kHead = 24;

std::uint32_t Sum(const std::uint8_t* image, std::uint64_t length) {
  std::uint32_t sum = 0;
  for (std::uint64_t i = kHead; i < length; ++i) sum += image[i];
  return sum;
}

// The length that a head states.
std::uint64_t StatedLength(const std::uint8_t* image, std::uint64_t length) {
  Need(length >= kHead && std::equal(kMark, kMark + 8, image));
  const std::uint64_t stated = Little(image + 16, 4);
  Need(stated >= kHead);
  return stated;
}

}  // namespace

void ReceiveFirmware(Drive& drive, std::uint64_t offset, const std::uint8_t* data,
                     std::uint64_t length, bool anyHead) {
  drive.Change([&] {
    if (offset == 0) {
      // The head is judged before the file is truncated, so a refused start leaves the chunks
      // received earlier in place. With `anyHead` the size is 0, so a first chunk already counts
      // as complete and the judging falls to CheckFirmware.
      drive.Set("link.firmwareSize", anyHead ? 0 : StatedLength(data, length));
    } else {
      Need(drive["link.firmware"].exists() && drive["link.firmware"].asUInt() == offset);
    }
    std::ofstream file(DriveFile(drive, "firmware"),
                       std::ios::binary | (offset ? std::ios::app : std::ios::trunc));
    file.write(reinterpret_cast<const char*>(data), length);
    drive.Set("link.firmware", offset + length);
  });
}

bool FirmwareComplete(const Drive& drive) {
  return drive["link.firmware"].exists() &&
         drive["link.firmware"].asUInt() >= drive["link.firmwareSize"].asUInt();
}

std::string ReceivedRevision(const Drive& drive) {
  Need(FirmwareComplete(drive));
  const std::string image = machine::ReadFile(DriveFile(drive, "firmware")).value_or("");
  const Bytes revision =
      CheckFirmware(reinterpret_cast<const std::uint8_t*>(image.data()), image.size());
  return std::string(revision.begin(), revision.end());
}

void UseFirmware(Drive& drive, const std::string& revision, bool afterReset) {
  // A revision of spaces alone becomes empty: npos + 1 is 0.
  const std::string shown = revision.substr(0, revision.find_last_not_of(' ') + 1);
  drive.Change([&] {
    if (afterReset) return drive.Set("next.firmware", shown);
    // A revision still waiting for a reset would otherwise replace this one later.
    drive.Set("next.firmware", Value());
    drive.SetOption("firmware", shown);
  });
}

Bytes CheckFirmware(const std::uint8_t* image, std::uint64_t length) {
  const std::uint64_t stated = StatedLength(image, length);
  // The length must be judged first, since Sum reads up to `stated`.
  Need(stated <= length && Little(image + 20, 4) == Sum(image, stated));
  return Bytes(image + 8, image + 16);
}

Bytes MakeFirmware(const Bytes& revision, std::uint64_t length) {
  Bytes image(std::max<std::uint64_t>(length, kHead));
  std::copy_n(kMark, 8, image.begin());
  std::copy_n(revision.begin(), std::min<std::size_t>(8, revision.size()), image.begin() + 8);
  for (std::size_t i = kHead; i < image.size(); ++i) image[i] = static_cast<std::uint8_t>(i * 7);
  PutLittle(&image[16], 4, image.size());
  PutLittle(&image[20], 4, Sum(image.data(), image.size()));
  return image;
}

}  // namespace mac::drives
