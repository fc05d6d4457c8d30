/*
 * Runs one NVMe command on a drive and fills in its completion. RunNvme looks up the handler by
 * opcode inside CompleteNvme, which asks for a fault first and turns a thrown NvmeStatus or
 * Refused into the status. Handlers therefore report a refusal by throwing and success by
 * returning. Firmware arrives through DownloadFirmware, perhaps over several commands, and is
 * judged when CommitFirmware runs.
 */
#include "mac/drives/nvme.h"

#include "mac/drives/firmware.h"
#include "mac/drives/medium.h"
#include "mac/drives/nvme_pages.h"
#include "mac/drives/proof.h"

namespace mac::drives {

namespace {

// One command on its way through the drive.
struct Command {
  Drive& drive;
  const std::uint8_t* entry;
  const Transfer& data;
  std::uint32_t dword10, dword11;
};

void Identify(const Command& command) {
  enum { kNamespace = 0, kController = 1 };
  const std::uint8_t what = command.dword10 & 0xFF;
  if (what == kController) return command.data.Give(IdentifyController(command.drive));
  if (what != kNamespace) throw kInvalidField;
  if (Little(command.entry + kNamespaceAt, 4) > 1) throw kInvalidNamespace;
  command.data.Give(IdentifyNamespace(command.drive));
}

void GetLog(const Command& command) {
  enum { kHealth = 2, kFirmware = 3 };
  const std::uint8_t log = command.dword10 & 0xFF;
  if (log != kHealth && log != kFirmware) throw kInvalidLog;
  Bytes page = log == kHealth ? HealthLog(command.drive) : FirmwareLog(command.drive);
  // Give would leave the rest of a longer buffer untouched; the added bytes are zeros.
  if (command.data.Length() > page.size()) page.resize(command.data.Length());
  command.data.Give(page);
}

void DownloadFirmware(const Command& command) {
  // The field holds one less than the number of 4-byte words: 1023 means 4096 bytes. `1ull` widens
  // the sum, so 0xFFFFFFFF does not wrap to 0.
  const std::uint64_t length = 4ull * (command.dword10 + 1ull);
  if (length != command.data.Length()) throw kInvalidField;
  ReceiveFirmware(command.drive, 4ull * command.dword11, command.data.Take(length), length, true);
}

void CommitFirmware(const Command& command) {
  enum { kStore = 0, kUseAfterReset = 1, kUseAtOnce = 3 };
  const int action = command.dword10 >> 3 & 7;
  if (action != kStore && action != kUseAfterReset && action != kUseAtOnce) throw kInvalidField;
  try {
    // Storing judges the image too, though it changes nothing. Without the catch, CompleteNvme
    // would report a bad image as an invalid field.
    const std::string revision = ReceivedRevision(command.drive);
    if (action != kStore) UseFirmware(command.drive, revision, action == kUseAfterReset);
  } catch (const Refused&) {
    throw kInvalidImage;
  }
}

void Format(const Command& command) {
  // Takes bits 9 to 11: 0x200 gives 1 and 0x400 gives 2. The lock is judged first, so a locked
  // drive denies access whatever the value.
  const int erase = command.dword10 >> 9 & 7;
  if (command.drive.Kin().Locked(command.drive)) throw kAccessDenied;
  if (erase != 1 && erase != 2) throw kInvalidField;
  command.drive.Change([&] { EraseUserData(command.drive); });
}

// Security protocol and its specific word, as one number.
enum SecurityWord { kProveGenuine = 0xFE0003, kTellWear = 0xFE0009 };

void SecuritySend(const Command& command) {
  // The low byte does not count: 0xFE000300 becomes 0xFE0003.
  if (command.dword10 >> 8 != kProveGenuine) throw kInvalidField;
  TakeChallenge(command.drive, command.data.Take(512));
}

void SecurityReceive(const Command& command) {
  const std::uint32_t word = command.dword10 >> 8;
  if (word != kProveGenuine && word != kTellWear) throw kInvalidField;
  command.data.Give(word == kTellWear ? WearPage(command.drive) : TakeAnswer(command.drive));
}

constexpr std::uint8_t kFormat = 0x80;
constexpr struct {
  std::uint8_t opcode;
  void (*run)(const Command&);
} kCommands[] = {
    {0x02, GetLog},    {0x06, Identify},     {0x10, CommitFirmware},  {0x11, DownloadFirmware},
    {kFormat, Format}, {0x81, SecuritySend}, {0x82, SecurityReceive},
};

}  // namespace

// The code starts at bit 17 and the type at bit 25: type 1 with code 2 gives 0x02040000.
std::uint32_t StatusDword(NvmeStatus status) {
  return static_cast<std::uint32_t>(status.type) << 25 | static_cast<std::uint32_t>(status.code)
                                                             << 17;
}

void RunNvme(Drive& drive, NvmeCommand& command, const Transfer& data, bool formats) {
  const std::uint8_t* entry = command.submission.data();
  CompleteNvme(drive, command, [&] {
    for (const auto& known : kCommands) {
      // Without `formats` the search passes over Format and ends as an invalid opcode.
      if (known.opcode != entry[kOpcodeAt] || (known.opcode == kFormat && !formats)) continue;
      return known.run({drive, entry, data,
                        static_cast<std::uint32_t>(Little(entry + kDword10At, 4)),
                        static_cast<std::uint32_t>(Little(entry + kDword11At, 4))});
    }
    throw kInvalidOpcode;
  });
}

void CompleteNvme(Drive& drive, NvmeCommand& command, const std::function<void()>& run) {
  const auto& entry = command.submission;
  const auto fault = Fault(drive, "drive.nvme", Bytes(entry.begin(), entry.end()));
  NvmeStatus status = kNvmeGood;
  // A fault without `done` keeps the command from running; with it the command runs, and the
  // fault's status still replaces the real one.
  if (!fault || fault->count("done")) try {
      run();
    } catch (const NvmeStatus& refusal) {
      status = refusal;
    } catch (const Refused&) {
      status = kInvalidField;
    }
  if (fault)
    status = {static_cast<std::uint8_t>(machine::Number(*fault, "type")),
              static_cast<std::uint8_t>(machine::Number(*fault, "code"))};
  command.completion.fill(0);
  PutLittle(&command.completion[12], 4, Little(&entry[kCommandIdAt], 2) | StatusDword(status));
}

}  // namespace mac::drives
