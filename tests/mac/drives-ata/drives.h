// One modelled drive on a Mac of its own, reached as the layer reaches it.

#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "mac/control/control.h"
#include "mac/drives/bytes.h"
#include "mac/drives/drive.h"
#include "tests/support/pages.h"

namespace mac::drives {

// The machine is a member, so each test has its own and the drive's state ends with it. The drive
// is attached in the constructor's body, when the machine already runs.
class TestDrive {
 public:
  // `words` behind the drive's name, as `attach` takes them.
  explicit TestDrive(const std::string& name, std::vector<std::string> words = {})
      : name(name), mac_({"system"}) {
    words.insert(words.begin(), {"attach", name});
    control::Run(words);
  }

  // A word of the control command, for this drive.
  Value Do(const std::string& word, std::vector<std::string> more = {}) const {
    more.insert(more.begin(), {word, name});
    return control::Run(more);
  }
  void Fault(const std::string& point, std::vector<std::string> more) const {
    more.insert(more.begin(), {"fault", point, name});
    control::Run(more);
  }

  void Relink() const { Away(false); }
  void Unplug() const { Away(true); }  // and plug in again

  // The task keeps a bare pointer into `data`, which must stay in place until the call is over. A
  // drive that can't be reached fails the test here, while a refused command is for the caller to
  // judge.
  ScsiTask Scsi(std::vector<std::uint8_t> block, int direction, Bytes& data) const {
    ScsiTask task;
    task.cdb = std::move(block);
    task.direction = direction;
    task.data = data.data();
    task.length = data.size();
    task.milliseconds = 30000;
    EXPECT_TRUE(drives::Scsi(name, task));
    return task;
  }

  // Through the bridge. Answers the error register.
  std::uint8_t Ata(const AtaCommand& command, int direction, Bytes& data) {
    std::vector<std::uint8_t> block(16);
    block[0] = 0x85;
    // The bridge's protocol is 3 without data, 5 for writing and 4 for reading, from bit 1 on. Bit
    // 0 marks a 48-bit command, so a long read gives 4 << 1 | 1 = 9.
    block[1] = (direction == 0 ? 3 : direction == 1 ? 5 : 4) << 1 | command.ext;
    PutBig(&block[3], 2, command.features);
    PutBig(&block[5], 2, command.count);
    // The upper and lower address bytes take turns in bytes 7 to 12. 0xC24F00 puts 0x00 into byte
    // 8, 0x4F into 10 and 0xC2 into 12.
    const int shifts[] = {24, 0, 32, 8, 40, 16};
    for (int i = 0; i < 6; ++i) block[7 + i] = command.lba >> shifts[i];
    block[13] = command.device;
    block[14] = command.command;
    sense = Scsi(block, direction, data).sense;
    // A full answer has 8 bytes of header and 14 of descriptor, with the error register at 8 + 3 =
    // 11. Any other length gives 0xFF, which no test can take for success. The sense is kept for
    // callers that want the address.
    return sense.size() == 22 ? sense[11] : 0xFF;
  }

  // SMART logs of 512 bytes, or as many as are asked for.
  std::uint8_t WriteLog(std::uint8_t log, Bytes data) {
    // Shorter data is filled up with zeros to a whole sector. Longer data is passed on as it is,
    // though the command still counts one sector.
    data.resize(std::max<std::size_t>(512, data.size()));
    return Ata({false, 0xD6, 1, 0xC24F00u | log, 0, 0xB0}, 1, data);
  }
  Bytes ReadLog(std::uint8_t log, std::size_t length = 512) {
    Bytes data(length);
    const std::uint8_t error = Ata({false, 0xD5, 1, 0xC24F00u | log, 0, 0xB0}, 2, data);
    // Empty after an error, so a caller must not index the result before it knows that the read
    // worked.
    return error ? Bytes() : data;
  }

  Bytes Raw(std::uint64_t sector, std::size_t length = 512) const {
    Bytes data(length);
    const std::int64_t read = drives::Read(name, sector * 512, data.data(), length);
    // A short read shortens the result, and a negative answer gives an empty one. Tests can thus
    // tell a failed read from a sector of zeros.
    data.resize(std::max<std::int64_t>(0, read));
    return data;
  }

  const std::string name;
  Bytes sense;

 private:
  void Away(bool powerLost) const {
    // The drive returns under the same name. Whether it forgets what it was doing depends on
    // `powerLost` alone.
    disks::Leave(name, powerLost);
    disks::Arrive({name});
  }
  control::TestMachine mac_;
};

inline Bytes Part(const Bytes& bytes, std::size_t from, std::size_t to) {
  return Bytes(bytes.begin() + from, bytes.begin() + to);
}

// The sum wraps at 256, so a block with a valid checksum byte gives 0.
inline int Sum(const Bytes& bytes) {
  std::uint8_t sum = 0;
  for (std::uint8_t byte : bytes) sum += byte;
  return sum;
}

}  // namespace mac::drives
