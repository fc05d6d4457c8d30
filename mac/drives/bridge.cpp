/*
 * Answers the SCSI blocks that a USB bridge handles on its own account: its identity, its stored
 * configuration, its version and its firmware. A block goes by its first byte; whatever is not
 * recognised here returns false, so that the caller can treat it as meant for the drive. Changes
 * to the bridge are kept in the state of the drive behind it.
 */
#include "mac/drives/bridge.h"

#include <algorithm>
#include <numeric>

#include "mac/drives/firmware.h"

namespace mac::drives {
namespace {

constexpr Sense kBadParameter = {5, 0x26};

// Blocks come in different lengths, so a byte behind the end reads as 0.
std::uint8_t Byte(const ScsiTask& task, std::size_t place) {
  return place < task.cdb.size() ? task.cdb[place] : 0;
}

// `bridge`: six hexadecimal digits.
Bytes Version(const Drive& drive) {
  Bytes version(3);
  PutBig(version.data(), 3, drive.Digits("bridge"));
  return version;
}

// Length of the image (2 bytes), the image, the code, the sum of the image's bytes.
void TakeBridgeFirmware(Drive& drive, const Transfer& transfer, std::uint8_t code) {
  const std::uint64_t length = Little(transfer.Take(2), 2);
  // Each Take starts at the beginning of the data, hence the + 2 past the length field. An image
  // of 512 bytes needs 516: the code stands at image[512], the sum, modulo 256, at image[513].
  const std::uint8_t* image = transfer.Take(length + 4) + 2;
  const std::uint8_t sum = std::accumulate(image, image + length, std::uint8_t{0});
  if (image[length] != code || image[length + 1] != sum) throw kBadParameter;
  try {
    const std::string version = Hex(CheckFirmware(image, length).data(), 3);
    drive.Change([&] {
      ReceiveFirmware(drive, 0, image, length);
      drive.Set("link.firmware", Value());  // not for the drive itself
      // Left turns "next." entries into options, so Version reports the new number only after the
      // drive has left once.
      drive.Set("next.bridge", version);
    });
  } catch (const Refused&) {
    // Translated because a Refused that got as far as the dispatcher would be reported as 5/24h
    // instead of 5/26h.
    throw kBadParameter;
  }
}

}  // namespace

bool Inquiry(const Drive& drive, const ScsiTask& task) {
  if (Byte(task, 0) != 0x12) return false;
  Bytes data(96);
  data[2] = 0x06;
  data[3] = 0x02;
  // The additional length, 91: the 96 bytes less the first five. It stays the same when the answer
  // is cut below.
  data[4] = 0x5B;
  PutText(&data[8], 8, drive.Option("vendor"));
  PutText(&data[16], 16, drive.Option("product"));
  PutText(&data[32], 4, drive.Option("firmware"));
  PutLittle(&data[36], 2, drive.Number("bridgeType"));
  // The host's allocation length cuts the answer but never extends it: 36 ends it just before the
  // bridge type, 255 still gives 96 bytes.
  data.resize(std::min<std::size_t>(data.size(), Byte(task, 4)));
  Transfer(task).Give(data);
  return true;
}

bool BridgeBlock(Drive& drive, const ScsiTask& task, std::uint8_t firmwareCode) {
  constexpr std::uint8_t kVersion[] = {0xE4, 0x07, 0x00, 0x07, 0xF0, 0x00};
  constexpr std::size_t kConfiguration = 128;
  const Transfer transfer(task);
  switch (Byte(task, 0)) {
    case 0xE0: {
      Bytes block = ToBytes(drive["bridge.configuration"]);
      // A configuration that was never stored reads as 128 zeros.
      block.resize(kConfiguration);
      transfer.Give(block);
      return true;
    }
    case 0xE1: {
      const std::uint8_t* block = transfer.Take(kConfiguration);
      drive.Change([&] {
        drive.Set("bridge.configuration", ToValue(Bytes(block, block + kConfiguration)));
      });
      return true;
    }
    case 0xE3:
      TakeBridgeFirmware(drive, transfer, firmwareCode);
      return true;
    case 0xE4: {
      // All six bytes must match, not just the first.
      if (task.cdb.size() < 6 || !std::equal(kVersion, kVersion + 6, task.cdb.begin()))
        return false;
      Bytes data(512);
      const Bytes version = Version(drive);
      std::copy(version.begin(), version.end(), &data[3]);
      transfer.Give(data);
      return true;
    }
    case 0xE8:
      disks::Relink(drive.Name());
      return true;
  }
  return Inquiry(drive, task);
}

}  // namespace mac::drives
