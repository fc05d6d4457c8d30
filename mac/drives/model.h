// What all modelled drives share, and what each kind of drive brings.
//
// A command enters by drive.h. The dispatcher loads the drive, plays the faults that are on, hands
// the command to the drive's kind, and notes it in the trace. A kind answers from the state it
// finds, or changes it in one `Drive::Change`.

#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "mac/drives/bytes.h"
#include "mac/drives/drive.h"

namespace mac::drives {

using machine::Options;

// The drive will not do it: wrong mode, password, length or order. Nothing has changed. Each road
// says it in its own way: a bridge as 5/24h, an ATA drive as "aborted".
struct Refused {};
inline void Need(bool fits) {
  if (!fits) throw Refused();
}
// A refusal by a bridge: CHECK CONDITION with this sense.
struct Sense {
  std::uint8_t key, asc, ascq = 0;
};
// This road does not lead to this kind of drive.
struct NoSuchRoad {};

// The data of one command.
class Transfer {
 public:
  // `direction` 0 none, 1 to the drive, 2 from the drive.
  Transfer(int direction, void* data, std::uint64_t length)
      : direction_(data ? direction : 0),
        data_(static_cast<std::uint8_t*>(data)),
        length_(length) {}
  explicit Transfer(const ScsiTask& task) : Transfer(task.direction, task.data, task.length) {}

  std::uint64_t Length() const { return direction_ ? length_ : 0; }
  void Give(const Bytes&) const;                         // to the caller, cut to its length
  const std::uint8_t* Take(std::uint64_t length) const;  // from the caller; Refused: it sends less
  std::uint8_t* Room(std::uint64_t length) const;        // to be filled; null: it takes less

 private:
  int direction_;
  std::uint8_t* data_;
  std::uint64_t length_;
};

class Kind;

// One drive as a command finds it: its options and its state. Made anew for each command, which
// costs next to nothing while the machine's state has not moved. References to either hold until
// something is set.
//
// The state is a dictionary, kept over restarts. Some keys say when they end: "link.X" when the
// drive leaves for whatever reason, "power.X" when it loses power. "next.X" becomes the option X
// when the drive leaves. Moments are machine::Ticks(), since a drive outlives the Mac's reboots.
class Drive {
 public:
  explicit Drive(const std::string& name);  // without a row in the machine: not Here()

  const std::string& Name() const { return name_; }
  bool Here() const;  // attached
  const Kind& Kin() const;

  // As given by `attach` and `drive`, else the default of the kind, else that of all drives.
  std::string Option(const std::string& key) const;
  std::int64_t Number(const std::string& key) const;
  std::uint64_t Digits(const std::string& key) const;  // hexadecimal ones, two to a byte
  bool Is(const std::string& key) const { return Number(key) != 0; }
  const Options& Given() const { return row_->options; }
  const Value& State() const { return row_->state; }
  const Value& operator[](const std::string& key) const { return State()[key]; }

  // Runs `effect` in one machine::Change, on the state as it is then, and keeps what it sets.
  // Changes nest. An exception undoes everything and passes through. Nobody waits inside.
  void Change(const std::function<void()>& effect);
  // Inside Change only:
  void Set(const std::string& key, Value);  // Missing: removes the key
  void SetOption(const std::string& key, const std::string& text);
  void ForgetOption(const std::string& key);

  std::uint64_t SectorSize() const;  // the drive's own, 512 or 4096
  std::uint64_t Sectors() const;     // of the user's area, in the drive's own sectors

 private:
  struct Row {
    Options options;
    Value state;
    Options defaults;  // of the kind, with these options
  };
  using RowPtr = std::shared_ptr<const Row>;
  static RowPtr Find(const std::string& name);
  static Row Complete(Options, Value state);

  std::string name_;
  RowPtr row_;
  bool changing_ = false;
};

// What one kind of drive does. Objects have no state of their own: all of it is the Drive's.
class Kind {
 public:
  virtual ~Kind() = default;

  // Identity texts, and options whose default differs from that of all drives. `given` are those
  // that were set, such as `protocol=legacy`.
  virtual Options Defaults(const Options& given) const = 0;
  // Options were set, inside a change, and Option() already answers with them. Those that a drive
  // changes by itself (`mode`, `password`, `name`, `area`) must be turned into state here: they are
  // forgotten afterwards. `fresh`: the drive is being made, and whatever is not `given` has its
  // default.
  virtual void Configure(Drive&, const Options& /*given*/, bool /*fresh*/) const {}
  // What the word `drive` shows beside the options. No password, no key.
  virtual void Describe(const Drive&, Value& /*report*/) const {}

  virtual bool Locked(const Drive&) const { return false; }  // user data is refused
  virtual bool ArrivesSecure(const Drive& drive) const { return Locked(drive); }  // with that area
  virtual void Left(Drive&, bool /*powerLost*/) const {}                          // inside a change

  // Throws Sense, or Refused for 5/24h.
  virtual void Scsi(Drive&, ScsiTask&) const { throw Sense{5, 0x20}; }
  // A refusal is no exception here: it stands in the command.
  virtual void Ata(Drive&, AtaCommand&, const Transfer&) const { throw NoSuchRoad(); }
  virtual void Nvme(Drive&, NvmeCommand&, const Transfer&) const { throw NoSuchRoad(); }
  // A read of the raw node: bytes, or -errno. At first: what the shown area holds there.
  virtual std::int64_t Read(Drive&, std::uint64_t offset, void* data, std::uint64_t length) const;
  // Also called when the drive has left.
  virtual std::uint32_t PciRead(Drive&, Pci, std::uint32_t) const { return 0xFFFFFFFF; }
  virtual void PciWrite(Drive&, Pci, std::uint32_t, std::uint32_t) const {}
};

// Enters a kind into the table of all kinds, once, in its source file:
//   const KindEntry kEntry("sata", std::make_unique<Sata>());
struct KindEntry {
  KindEntry(const std::string& name, std::unique_ptr<Kind> kind);
};

// The fault that is on for this drive at `point`; one with the key `match` only when `command`
// begins with it, and only one that `fits`. Counts a hit. Options `done=1`: the command is to be
// carried out all the same.
std::optional<Options> Fault(const Drive&, const std::string& point, const Bytes& command = {},
                             const std::function<bool(const Options&)>& fits = {});
// The same for a point whose keys are different faults: one that has `key`, with `value` if given.
std::optional<Options> FaultOf(const Drive&, const std::string& point, const std::string& key,
                               const std::string& value = "");

// Identity texts of the product data, as options. `drive` is a name of the default machine.
Options IdentityOf(const std::string& drive);

std::uint64_t WorldWideName(const std::string& drive);  // always the same for one drive

}  // namespace mac::drives
