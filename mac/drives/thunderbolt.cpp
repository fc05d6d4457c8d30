// The Thunderbolt portable drive. Its driver sees a hot-plug port and, below it, a controller with
// one device memory; security commands pass through a register window in the controller's
// configuration space.

#include <map>
#include <mutex>

#include "Dev/Foun/ProductData/maker.h"
#include "mac/clock.h"
#include "mac/drives/nvme.h"
#include "mac/drives/proof.h"
#include "mac/drives/secure_area.h"
#include "mac/drives/security.h"
#include "mac/drives/thunderbolt_protocol.h"
#include "mac/drives/trace.h"
#include "mac/kernel/bus.h"

namespace mac::drives {

namespace {

constexpr std::uint32_t kAllOnes = 0xFFFFFFFF;

// The port's configuration space, in aligned dwords. Link and slot are up while the drive is there.
namespace port {
enum Register : std::uint32_t { kLinkControl = 0x50, kSlotControl = 0x58 };
constexpr std::uint32_t kLinkOff = 1 << 4, kLinkActive = 0x2000 << 16, kDrivePresent = 0x0040 << 16;
constexpr std::map<std::uint32_t, std::uint32_t>::value_type kFixed[] = {
    {0x04, 0x00100000},  // there are capabilities
    {0x0C, 0x00010000},  // a bridge
    {0x34, 0x00000040},  // where they begin
    {0x40, 0x00620010},  // PCI Express, a port with a slot
    {0x4C, 0x00100000},  // reports when the link is up
    {0x54, 0x00000060},  // hot-plug
};
}  // namespace port

// The controller's device memory.
namespace memory {
enum Register : std::uint32_t { kVersion = 0x08, kConfiguration = 0x14, kStatus = 0x1C };
constexpr std::uint32_t kRevision = 0x00010300, kAtFirst = 1;
}  // namespace memory

// The window through which commands pass.
namespace window {
enum Register : std::uint32_t {
  kCommand = 0xC20,
  kProtocol = 0xC24,
  kLength = 0xC28,
  kAddressLow = 0xC2C,
  kAddressHigh = 0xC30,
  kStatus = 0xC34,
  kEnd = 0xC38,
};
}  // namespace window

// The window of one drive, as this process has written it.
struct Window {
  std::map<std::uint32_t, std::uint32_t> registers;
  int busyReads = 0;                       // how often the command still reads back
  std::chrono::microseconds busyUntil{0};  // max(): for ever
};

class Windows {
 public:
  template <class Use>
  auto With(const std::string& drive, const Use& use) {
    std::lock_guard<std::mutex> lock(mutex_);
    return use(windows_[drive]);
  }

 private:
  std::mutex mutex_;
  std::map<std::string, Window> windows_;
};

Windows& AllWindows() {
  static Windows windows;
  return windows;
}

// The registers make a submission entry: protocol and length stand there as in any other.
NvmeCommand ToCommand(Window& window) {
  NvmeCommand command;
  PutLittle(&command.submission[kOpcodeAt], 4, window.registers[window::kCommand]);
  PutLittle(&command.submission[kDword10At], 4, window.registers[window::kProtocol]);
  PutLittle(&command.submission[kDword11At], 4, window.registers[window::kLength]);
  return command;
}

void RunSecurityCommand(Drive& drive, const NvmeCommand& command, std::uint64_t address) {
  enum Opcode { kToDrive = 0x81, kFromDrive = 0x82 };
  constexpr std::uint8_t kGenuineProtocol = 0xFE;
  constexpr std::uint16_t kGenuine = 0x0003;
  const std::uint8_t* entry = command.submission.data();
  const std::uint8_t opcode = entry[kOpcodeAt], protocol = entry[kDword10At + 3];
  const auto specific = static_cast<std::uint16_t>(Little(entry + kDword10At + 1, 2));
  const bool genuine = protocol == kGenuineProtocol && specific == kGenuine;
  if ((opcode != kToDrive && opcode != kFromDrive) ||
      (!genuine && protocol != kThunderboltProtocol))
    throw kInvalidOpcode;

  const std::uint64_t length = Little(entry + kDword11At, 4);
  void* const data = kernel::BusMemory(address, length);
  if (!data) throw kDataUnreachable;
  const bool toDrive = opcode == kToDrive;
  const Transfer transfer(toDrive ? 1 : 2, data, length);
  if (!genuine) return RunThunderboltProtocol(drive, specific, transfer, toDrive);
  if (toDrive) return TakeChallenge(drive, transfer.Take(512));
  transfer.Give(TakeAnswer(drive));
}

// The command has run when its register is written; until when it reads as busy is another matter.
void Start(Drive& drive) {
  Windows& windows = AllWindows();
  NvmeCommand command;
  std::uint64_t address = 0;
  windows.With(drive.Name(), [&](Window& window) {
    command = ToCommand(window);
    address = window.registers[window::kAddressLow] |
              static_cast<std::uint64_t>(window.registers[window::kAddressHigh]) << 32;
  });
  const Bytes entry(command.submission.begin(), command.submission.end());
  const auto gone = Fault(drive, "drive.gone", entry), slow = Fault(drive, "drive.slow", entry);
  if (!gone || !gone->count("before"))
    CompleteNvme(drive, command, [&] { RunSecurityCommand(drive, command, address); });
  if (gone) disks::Leave(drive.Name(), true);

  constexpr auto kForEver = std::chrono::microseconds::max();
  const bool stuck = FaultOf(drive, "drive.thunderbolt", "stuck").has_value();
  const machine::Milliseconds time = slow ? machine::Seconds(*slow) : machine::Milliseconds(0);
  const bool never = stuck || time == machine::Milliseconds::max();
  const std::uint32_t status = Little(&command.completion[12], 4) & 0xFFFF0000;
  windows.With(drive.Name(), [&](Window& window) {
    window.registers[window::kStatus] = status;
    window.busyReads = 2;
    window.busyUntil = never ? kForEver : Uptime() + time;
  });
  Note(drive.Name(), "pci", entry, Little(&entry[kDword11At], 4),
       gone ? "gone" : Hex(&command.completion[12], 4));
}

std::uint32_t ReadWindow(const std::string& drive, std::uint32_t place) {
  return AllWindows().With(drive, [&](Window& window) -> std::uint32_t {
    std::uint32_t& value = window.registers[place];
    if (place != window::kCommand || value == 0) return value;
    if (window.busyReads > 0)
      --window.busyReads;
    else if (Uptime() >= window.busyUntil)
      value = 0;
    return value;
  });
}

std::uint32_t ReadPort(const Drive& drive, std::uint32_t place) {
  const bool here = drive.Here();
  if (place == port::kLinkControl)
    return (!here || drive["link.off"].asBool() ? port::kLinkOff : 0) |
           (here ? port::kLinkActive : 0);
  if (place == port::kSlotControl) return 0x0020 | (here ? port::kDrivePresent : 0);
  for (const auto& [at, value] : port::kFixed)
    if (at == place) return value;
  return 0;
}

// Switching the link off makes the drive come back by itself.
void WritePort(Drive& drive, std::uint32_t place, std::uint32_t value) {
  if (place != port::kLinkControl || !(value & port::kLinkOff)) return;
  drive.Change([&] {
    if (!drive.Here() || drive["link.off"].asBool()) return;
    drive.Set("link.off", true);
    disks::Relink(drive.Name());
  });
}

std::uint32_t ReadMemory(const Drive& drive, std::uint32_t place) {
  const Value& set = drive["link.configuration"];
  const std::uint32_t configuration = set.exists() ? set.asUInt() : memory::kAtFirst;
  const bool enabled = configuration & 1, shutDown = (configuration >> 14 & 3) == 1;
  switch (place) {
    case memory::kVersion:
      return memory::kRevision;
    case memory::kConfiguration:
      return configuration;
    case memory::kStatus:
      return (enabled ? 1 : 0) | (shutDown ? 2 << 2 : 0);
  }
  return 0;
}

class Thunderbolt : public Kind {
 public:
  Options Defaults(const Options&) const override { return IdentityOf("thunderbolt"); }
  void Configure(Drive& drive, const Options& given, bool fresh) const override {
    Security(drive).Configure(given, fresh);
    SecureArea(drive).Configure(given, fresh);
  }
  void Describe(const Drive& drive, Value& report) const override {
    report.set("mode", static_cast<int>(Security::ModeOf(drive)));
  }
  bool Locked(const Drive& drive) const override {
    return Security::ModeOf(drive) == Security::Locked;
  }
  void Left(Drive& drive, bool powerLost) const override {
    if (powerLost) Security(drive).PowerLost();
  }

  void Nvme(Drive& drive, NvmeCommand& command, const Transfer& data) const override {
    RunNvme(drive, command, data);
  }

  std::uint32_t PciRead(Drive& drive, Pci space, std::uint32_t place) const override {
    if (space == Pci::Port) return ReadPort(drive, place);
    if (!drive.Here()) return kAllOnes;
    if (space == Pci::Memory) return ReadMemory(drive, place);
    if (place >= window::kCommand && place < window::kEnd) return ReadWindow(drive.Name(), place);
    return place ? 0 : product::kThunderboltControllerDevice << 16 | product::kPciVendor;
  }

  void PciWrite(Drive& drive, Pci space, std::uint32_t place, std::uint32_t value) const override {
    if (space == Pci::Port) return WritePort(drive, place, value);
    if (!drive.Here()) return;
    if (space == Pci::Memory) {
      if (place != memory::kConfiguration) return;
      return drive.Change([&] { drive.Set("link.configuration", value); });
    }
    if (place < window::kCommand || place >= window::kEnd) return;
    AllWindows().With(drive.Name(), [&](Window& window) { window.registers[place] = value; });
    if (place == window::kCommand) Start(drive);
  }
};

const KindEntry kEntry("thunderbolt", std::make_unique<Thunderbolt>());

}  // namespace

}  // namespace mac::drives
