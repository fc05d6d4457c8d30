// The dispatcher: every command to a modelled drive comes through here, whatever its road.

#include "mac/drives/drive.h"

#include <cerrno>
#include <cstring>

#include "mac/clock.h"
#include "mac/drives/configure.h"
#include "mac/drives/medium.h"
#include "mac/drives/trace.h"

namespace mac::drives {
namespace {

enum class Outcome { Answered, Gone, Late };

// Carries a command out, unless the drive is away, leaves, or takes longer than the caller waits.
Outcome Carry(Drive& drive, const Bytes& command, machine::Milliseconds limit,
              const std::function<void()>& run) {
  // Nothing has run yet at this point, so a drive that is away leaves the caller's command
  // untouched.
  if (!drive.Here()) return Outcome::Gone;
  if (const auto slow = Fault(drive, "drive.slow", command)) {
    const machine::Milliseconds time = machine::Seconds(*slow);
    // A limit of 0 means that the caller waits as long as it takes. With a limit of 5000 ms, a
    // delay of 8000 ms ends as Late after 5000 ms, while one of exactly 5000 ms is still answered.
    if (limit.count() && time > limit) {
      Sleep(limit);
      // The caller hears of a time-out either way; "done" decides whether the command took effect
      // all the same.
      if (machine::Number(*slow, "done")) run();
      return Outcome::Late;
    }
    Sleep(time);
    // The drive may have left or changed during the sleep, so its state is read again before the
    // command runs on it.
    drive = Drive(drive.Name());
    if (!drive.Here()) return Outcome::Gone;
  }
  if (const auto gone = Fault(drive, "drive.gone", command)) {
    // Without "before" the command still takes effect and then the drive goes, so the caller
    // cannot tell from the outcome whether it was carried out.
    if (!machine::Number(*gone, "before")) run();
    disks::Leave(drive.Name(), true);
    return Outcome::Gone;
  }
  run();
  return Outcome::Answered;
}

// Unset and 0 differ: without an entry no power state was chosen, and Scsi turns commands away
// only at an explicit 0.
std::optional<int> PowerOf(const Drive& drive) {
  const Value& state = drive["link.power"];
  return state.exists() ? std::optional<int>(state.asInt()) : std::nullopt;
}

std::string Word(Outcome outcome) { return outcome == Outcome::Gone ? "gone" : "late"; }

IOReturn Code(Outcome outcome) {
  return outcome == Outcome::Answered ? kIOReturnSuccess
         : outcome == Outcome::Gone   ? kIOReturnNoDevice
                                      : kIOReturnTimeout;
}

// Builds fixed-format sense data of 18 bytes. Byte 7 counts the bytes that follow it, 18 - 8 = 10.
void Refuse(ScsiTask& task, const Sense& sense) {
  task.status = 2;
  task.sense.assign(18, 0);
  task.sense[0] = 0x70;
  task.sense[2] = sense.key;
  task.sense[7] = 10;
  task.sense[12] = sense.asc;
  task.sense[13] = sense.ascq;
}

void Answer(Drive& drive, ScsiTask& task) {
  try {
    drive.Kin().Scsi(drive, task);
  } catch (const Sense& sense) {
    Refuse(task, sense);
  } catch (const Refused&) {
    // Key 5 with 24h is "illegal request, invalid field in the command block", the general answer
    // to a block that makes no sense.
    Refuse(task, {5, 0x24});
  }
}

void RunScsi(Drive& drive, ScsiTask& task) {
  const auto fault = Fault(drive, "drive.scsi", task.cdb);
  // With "done" the command is really carried out, and the fault then overwrites only its status
  // and sense.
  if (!fault || machine::Number(*fault, "done")) Answer(drive, task);
  if (!fault) return;
  const auto byte = [&](const char* key, std::uint8_t otherwise = 0) {
    return static_cast<std::uint8_t>(machine::Number(*fault, key, otherwise));
  };
  // A fault without further details becomes a hardware error, key 4, with status 2.
  Refuse(task, {byte("key", 4), byte("asc"), byte("ascq")});
  // Follows Refuse, which has just set the status to 2.
  task.status = byte("status", 2);
  // A fault that names its own status or has a "sense" entry ends without sense data: status 8
  // gives only the 8.
  if (fault->count("status") || fault->count("sense")) task.sense.clear();
}

// Hexadecimal status, then the sense if there is any: "00" for a plain success.
std::string Verdict(const ScsiTask& task) {
  return Hex(&task.status, 1) +
         (task.sense.empty() ? "" : " " + Hex(task.sense.data(), task.sense.size()));
}

// Lays a command out as 12 bytes, the form in which faults are matched and the trace is written.
// Fault settings that pick commands by byte depend on these positions.
Bytes Registers(const AtaCommand& command) {
  Bytes bytes(12);
  bytes[0] = command.command;
  bytes[1] = static_cast<std::uint8_t>(command.features);
  PutLittle(&bytes[2], 6, command.lba);
  PutLittle(&bytes[8], 2, command.count);
  bytes[10] = command.device;
  bytes[11] = command.ext;
  return bytes;
}

}  // namespace

bool Scsi(const std::string& name, ScsiTask& task) {
  // Cleared first, so that a task used again shows nothing of its previous run, even when this one
  // never reaches the drive.
  task.status = 0;
  task.sense.clear();
  if (task.cdb.empty()) return false;
  Drive drive(name);
  if (!drive.Here() || PowerOf(drive) == 0) return false;
  const Outcome outcome = Carry(drive, task.cdb, machine::Milliseconds(task.milliseconds),
                                [&] { RunScsi(drive, task); });
  // Commands that were lost or late are noted too, with a word in place of the verdict.
  Note(name, "scsi", task.cdb, task.length,
       outcome == Outcome::Answered ? Verdict(task) : Word(outcome));
  return outcome == Outcome::Answered;
}

IOReturn Ata(const std::string& name, AtaCommand& command, void* data, std::uint64_t length,
             int direction, std::uint32_t seconds) {
  Drive drive(name);
  if (!drive.Here()) return kIOReturnNoDevice;
  // Copied before the run, because the outcome is written into the same registers; the trace shall
  // show the command as it was sent.
  const Bytes registers = Registers(command);
  try {
    const Outcome outcome = Carry(drive, registers, std::chrono::seconds(seconds), [&] {
      drive.Kin().Ata(drive, command, Transfer(direction, data, length));
    });
    const std::uint8_t verdict[] = {command.status, command.error};
    Note(name, "ata", registers, length,
         outcome == Outcome::Answered ? Hex(verdict, 2) : Word(outcome));
    return Code(outcome);
  } catch (const NoSuchRoad&) {
    // The kind has no ATA road. The exception passes over Note, so such a command leaves no trace.
    return kIOReturnUnsupported;
  }
}

IOReturn Nvme(const std::string& name, NvmeCommand& command, void* data, std::uint64_t length,
              int direction, std::uint32_t seconds) {
  Drive drive(name);
  if (!drive.Here()) return kIOReturnNoDevice;
  const Bytes entry(command.submission.begin(), command.submission.end());
  try {
    const Outcome outcome = Carry(drive, entry, std::chrono::seconds(seconds), [&] {
      drive.Kin().Nvme(drive, command, Transfer(direction, data, length));
    });
    // Bytes 12 to 15 of the completion entry hold the command identifier and the status field.
    Note(name, "nvme", entry, length,
         outcome == Outcome::Answered ? Hex(&command.completion[12], 4) : Word(outcome));
    return Code(outcome);
  } catch (const NoSuchRoad&) {
    return kIOReturnUnsupported;
  }
}

std::int64_t Read(const std::string& name, std::uint64_t offset, void* data, std::uint64_t length) {
  Drive drive(name);
  Bytes place(8);
  // Reads have no command block, so the byte offset, most significant byte first, stands in for
  // one when faults are matched: 512 becomes 00 00 00 00 00 00 02 00.
  PutBig(place.data(), 8, offset);
  std::int64_t result = -ENXIO;
  const Outcome outcome = Carry(drive, place, machine::Milliseconds(0),
                                [&] { result = drive.Kin().Read(drive, offset, data, length); });
  // Discards the result even if the read was carried out just before the drive left; data may then
  // already stand in the buffer.
  if (outcome != Outcome::Answered) return -ENXIO;
  Note(name, "read", place, length, std::to_string(result));
  return result;
}

std::uint32_t PciRead(const std::string& name, Pci space, std::uint32_t offset) {
  Drive drive(name);
  // Register access goes straight to the kind: no delays or departures are played and nothing is
  // noted.
  return drive.Kin().PciRead(drive, space, offset);
}

void PciWrite(const std::string& name, Pci space, std::uint32_t offset, std::uint32_t value) {
  Drive drive(name);
  drive.Kin().PciWrite(drive, space, offset, value);
}

std::optional<int> PowerState(const std::string& name) { return PowerOf(Drive(name)); }

}  // namespace mac::drives
