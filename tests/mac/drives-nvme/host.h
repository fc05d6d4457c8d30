// The other end of the cable: blocks, NVMe commands and TCG sessions as a program would send them.

#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <optional>
#include <string>
#include <vector>

#include "mac/control/control.h"
#include "mac/drives/bytes.h"
#include "mac/drives/drive.h"
#include "mac/drives/tcg_tables.h"
#include "mac/drives/tcg_tokens.h"
#include "tests/support/macctl.h"
#include "tests/support/pages.h"

namespace host {

using namespace mac;
using drives::Bytes;
using drives::tcg::Id;
using drives::tcg::Item;

inline Bytes operator""_b(const char* digits, std::size_t length) {
  Bytes bytes;
  for (std::size_t i = 0; i + 1 < length; i += 2)
    bytes.push_back(static_cast<std::uint8_t>(std::stoi(std::string(digits + i, 2), nullptr, 16)));
  return bytes;
}

struct Answer {
  std::string outcome;  // "good", "key/asc/ascq", or "none"
  Bytes data;
};

inline Answer Send(const std::string& drive, Bytes block, Bytes data, int direction) {
  drives::ScsiTask task;
  task.cdb = std::move(block);
  task.direction = direction;
  task.data = data.data();
  task.length = data.size();
  task.milliseconds = 10000;
  if (!drives::Scsi(drive, task)) return {"none", {}};
  if (task.status == 0) return {"good", data};
  char text[32];
  std::snprintf(text, sizeof text, "%X/%02X/%02X", task.sense.at(2), task.sense.at(12),
                task.sense.at(13));
  return {text, data};
}
inline Answer Out(const std::string& drive, Bytes block, const Bytes& data) {
  return Send(drive, std::move(block), data, data.empty() ? 0 : 1);
}
inline Answer In(const std::string& drive, Bytes block, std::size_t length) {
  return Send(drive, std::move(block), Bytes(length), 2);
}

// Security protocols of the USB-NVMe drive.
inline Bytes SecurityBlock(std::uint8_t opcode, std::uint8_t protocol, unsigned specific,
                           std::size_t length) {
  Bytes block(12);
  block[0] = opcode;
  block[1] = protocol;
  drives::PutBig(&block[2], 2, specific);
  drives::PutBig(&block[6], 4, length);
  return block;
}
inline std::string SecurityOut(const std::string& drive, std::uint8_t protocol, unsigned specific,
                               const Bytes& data) {
  return Out(drive, SecurityBlock(0xB5, protocol, specific, data.size()), data).outcome;
}
inline Answer SecurityIn(const std::string& drive, std::uint8_t protocol, unsigned specific,
                         std::size_t length) {
  return In(drive, SecurityBlock(0xA2, protocol, specific, length), length);
}

struct NvmeEntry {
  std::uint8_t opcode;
  std::uint32_t dword10 = 0, dword11 = 0, space = 0;
  operator NvmeCommand() const {
    NvmeCommand command;
    command.submission[0] = opcode;
    drives::PutLittle(&command.submission[4], 4, space);
    drives::PutLittle(&command.submission[40], 4, dword10);
    drives::PutLittle(&command.submission[44], 4, dword11);
    return command;
  }
};
inline std::string StatusOf(const std::uint8_t* lastDword) {
  const std::uint64_t status = drives::Little(lastDword, 4);
  char text[16];
  std::snprintf(text, sizeof text, "%X/%02X", static_cast<unsigned>(status >> 25 & 7),
                static_cast<unsigned>(status >> 17 & 0xFF));
  return text;
}

// A raw NVMe command, as internal drives take it: type and code of its completion.
inline std::string Nvme(const std::string& drive, const NvmeEntry& entry, Bytes& data,
                        int direction) {
  NvmeCommand command = entry;
  const IOReturn code = drives::Nvme(drive, command, data.data(), data.size(), direction, 10);
  return code ? "none" : StatusOf(&command.completion[12]);
}

// A TCG host with one session at a time.
class Tcg {
 public:
  static constexpr unsigned kComId = 0x1001;
  static constexpr int kSilent = -1;  // no answer, or one that makes no sense

  explicit Tcg(std::string drive) : drive_(std::move(drive)) {}

  // Sends a payload in the open session and gives the answer's.
  std::string Exchange(const std::string& payload) {
    const std::size_t padded = (payload.size() + 3) / 4 * 4;
    Bytes packet = Page(2048, {{56, Bytes(payload.begin(), payload.end())}});
    drives::PutBig(&packet[4], 2, kComId);
    drives::PutBig(&packet[16], 4, padded + 36);
    drives::PutBig(&packet[20], 4, tsn);
    drives::PutBig(&packet[24], 4, tsn ? kHost : 0);
    drives::PutBig(&packet[40], 4, padded + 12);
    drives::PutBig(&packet[52], 4, payload.size());
    EXPECT_EQ(SecurityOut(drive_, 1, kComId, packet), "good");
    answer = SecurityIn(drive_, 1, kComId, 8192).data;
    const std::size_t length = drives::Big(&answer[52], 4);
    if (length > answer.size() - 56) return "";
    return std::string(answer.begin() + 56, answer.begin() + 56 + length);
  }

  // The status; 0 is success. `values` are those of the answer.
  int Call(Id object, Id method, const std::string& parameters) {
    using namespace drives::tcg;
    values = Item::List();
    const std::string said = Exchange("\xF8" + Encode(Uid(object)) + Encode(Uid(method)) +
                                      parameters + "\xF9" + std::string("\xF0\x00\x00\x00\xF1", 5));
    try {
      Reader reader(said);
      if (!said.empty() && said[0] == '\xF8') {
        reader.Expect(kCall);
        reader.Next(), reader.Next();
      }
      values = reader.Next();
      reader.Expect(kEndOfData);
      return static_cast<int>(reader.Next().items.at(0).number);
    } catch (const std::exception&) {
      return kSilent;
    }
  }

  int Start(Id sp, Id authority = 0, const std::string& password = "") {
    using namespace drives::tcg;
    std::vector<Item> parameters = {Item::Number(kHost), Uid(sp), Item::Number(1)};
    if (!password.empty()) parameters.push_back(Item::Named(0, Item::Bytes(password)));
    if (authority) parameters.push_back(Item::Named(3, Uid(authority)));
    tsn = 0;
    const int status = Call(0xFF, 0xFF02, Encode(Item::List(parameters)));
    if (status == 0) tsn = values.items.at(1).number;
    return status;
  }
  bool End() { return Exchange("\xFA") == "\xFA" && (tsn = 0, true); }

  // The column's value; nothing when it may not be read.
  std::optional<Item> Get(Id object, std::uint64_t column) {
    const Item block =
        Item::List({Item::Named(3, Item::Number(column)), Item::Named(4, Item::Number(column))});
    EXPECT_EQ(Call(object, 0x0000000600000016, Encode(Item::List({block}))), 0);
    if (values.items.at(0).items.empty()) return std::nullopt;
    return values.items[0].items[0].items.at(1);
  }
  int Set(Id object, std::uint64_t column, Item value) {
    const Item row = Item::List({Item::Named(column, std::move(value))});
    return Call(object, 0x0000000600000017, Encode(Item::List({Item::Named(1, row)})));
  }
  int Set(Id object, std::uint64_t column, std::uint64_t number) {
    return Set(object, column, Item::Number(number));
  }
  int Method(Id object, Id method) { return Call(object, method, "\xF0\xF1"); }

  std::string ReadStore(std::uint64_t first, std::uint64_t last) {
    const Item block =
        Item::List({Item::Named(1, Item::Number(first)), Item::Named(2, Item::Number(last))});
    const int status =
        Call(drives::tcg::kDataStore, 0x0000000600000016, Encode(Item::List({block})));
    return status || values.items.empty() ? "refused" : values.items[0].bytes;
  }

  static constexpr std::uint64_t kHost = 0x69;
  std::uint64_t tsn = 0;
  Item values;
  Bytes answer;  // the whole packet

 private:
  static std::string Encode(const Item& item) { return drives::tcg::Encode(item); }
  std::string drive_;
};

// The state that the control command shows.
inline Value Shown(const std::string& drive) { return Macctl("drive " + drive); }

}  // namespace host
