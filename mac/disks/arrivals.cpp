// The road of an arrival: the drive's model says what it shows (drives::Arrived), its rows are
// edited (picture.h: entries, disks, events and folders follow by themselves), its volumes are
// mounted (mounting.h).
#include "mac/disks/arrivals.h"

#include <regex>
#include <stdexcept>

#include "mac/disks/contents.h"
#include "mac/disks/mounting.h"
#include "mac/disks/picture.h"
#include "mac/disks/stay.h"
#include "mac/drives/drive.h"
#include "mac/machine/create.h"

namespace mac::disks {
namespace {

using machine::Change;
using machine::Database;
using machine::Fault;
using machine::Milliseconds;
using machine::Options;

// Returns a copy, so that callers can go on using the row as it was after they edit the state.
DriveRow Attached(const std::string& drive) {
  const PicturePtr now = Now();
  const DriveRow* row = now->state.Drive(drive);
  if (!row || !row->attached) throw std::runtime_error("not attached: " + drive);
  return *row;
}

// ---- Coming ----

DriveRow& Known(State& state, const std::string& name, const Options& options) {
  if (DriveRow* drive = state.Drive(name)) return *drive;
  static const std::regex kSound("[A-Za-z0-9_-]+");
  const auto like = options.find("like");
  const DrivePlan* plan = PlanOf(like == options.end() ? name : like->second);
  // Both checks come before the row is added, so a bad name leaves no row behind.
  if (!plan || !std::regex_match(name, kSound)) throw std::runtime_error("no such drive: " + name);
  DriveRow& drive = state.drives.emplace_back();
  drive.name = name;
  drive.kind = plan->kind;
  drive.pattern = plan->name;
  return drive;
}

// The options that concern the model. A drive that is new gets those of its row in the table, too.
Options ModelOptions(const DriveRow& drive, Options given) {
  given.erase("like");
  given.erase("unit");
  if (drive.arrivals > 0) return given;
  const DrivePlan& plan = PlanOf(drive);
  // Neither insert nor emplace replaces a key that is there: what the caller gave wins over the
  // plan's options, and those win over the plan's sector count.
  given.insert(plan.options.begin(), plan.options.end());
  given.emplace("sectors", std::to_string(plan.sectors));
  return given;
}

void ShowFace(DriveRow& drive, const DriveFace& face) {
  drive.area = face.area;
  drive.size = face.sectors * kSector;
  drive.vendor = face.vendor;
  drive.product = face.product;
  drive.serial = face.serial;
}

void PlayFaults(DriveRow& drive) {
  // Faults count for one arrival only, so what an earlier one left is cleared first.
  drive.plain.clear();
  if (Fault("arrival.driver", {drive.name})) {
    drive.plain.insert({"com_orvenda_driver_Talveron", "com_orvenda_driverX_Talveron"});
  }
  if (Fault("arrival.interface", {drive.name})) drive.plain.insert("IOUSBHostInterface");
}

// Its disks come with it, unless `diskLate`.
void Plug(State& state, const std::string& name, const Options& options, bool diskLate) {
  DriveRow& drive = Known(state, name, options);
  if (drive.attached) throw std::runtime_error("already attached: " + name);
  // Must be read before the count goes up below. ModelOptions relies on the old count in the same
  // way.
  const bool fresh = drive.arrivals == 0;
  ShowFace(drive, drives::Arrived(name, drive.kind, ModelOptions(drive, options)));
  PlayFaults(drive);
  if (options.count("unit")) {
    drive.units[kUserArea] = static_cast<unsigned>(machine::Number(options, "unit"));
  }
  drive.attached = true;
  // A drive without sectors, such as a reader with no card, is attached but shows no disk.
  drive.shown = !diskLate && drive.size > 0;
  ++drive.arrivals;
  // This looks at the caller's options, not at those that ModelOptions completes, so a plan's own
  // size does not empty a drive. Without "sectors", only the first arrival fills the drive, and
  // later ones find the contents as they were.
  if (options.count("sectors")) {
    EmptyDrive(state, name);
  } else if (fresh) {
    FillDrive(state, name);
  }
  if (drive.area == kSecureArea) FillSecureArea(state, name);
}

// The drive must have a row. The disk is shown before mounting, which works on what is shown.
void ShowDisk(const std::string& drive) {
  Edit([&](State& state) { state.Drive(drive)->shown = true; });
  MountByItself(drive);
}

// The name must stay the same as the one that Arrive passes to LaterFor.
const WorkFor kDiskArrives("disk arrives",
                           [](const std::string& drive, const Value&) { ShowDisk(drive); });

// ---- Going ----

void TakeDisksAway(State& state, const std::string& name) {
  // Volumes lose their mount points together with the disk, so none stays mounted on a disk that
  // is gone.
  for (const PartitionRow& partition : state.partitions) {
    if (partition.drive != name) continue;
    for (VolumeRow* volume : state.VolumesOn(partition.id)) volume->mount.clear();
  }
  state.Drive(name)->shown = false;
}

// It comes back without options, so its contents and the unit in its row stay.
const WorkFor kDriveReturns("drive returns",
                            [](const std::string& drive, const Value&) { Arrive({drive}); });

const WorkFor kDriveLeaves("drive leaves", [](const std::string& drive, const Value&) {
  GoAndReturn(drive, false, std::chrono::seconds(1));
});

// A restart of the Mac resets its internal drives: firmware that waits for that is taken into use.
const machine::AtReboot kReset([] {
  const PicturePtr now = Now();
  for (const DriveRow& drive : now->state.drives) {
    const Road road = PlanOf(drive).road;
    if (!drive.attached || (road != Road::Sata && road != Road::Nvme)) continue;
    // Only the model goes through this. The rows are not edited, so disks and mounts stay as they
    // are.
    drives::Left(drive.name, false);
    drives::Arrived(drive.name, drive.kind, {});
  }
});

}  // namespace

// All drives are plugged in one edit, and mounting starts only after it. A drive with the fault
// "arrival.disk" is attached at once, but its disk is shown and mounted after the delay that the
// fault gives.
void Arrive(const std::vector<std::string>& drives, const Options& options) {
  Change([&](Database&) {
    std::map<std::string, std::optional<Options>> late;
    Edit([&](State& state) {
      for (const std::string& drive : drives) {
        late[drive] = Fault("arrival.disk", {drive});
        Plug(state, drive, options, late[drive].has_value());
      }
    });
    for (const std::string& drive : drives) {
      if (!late[drive]) {
        MountByItself(drive);
      } else {
        LaterFor(drive, machine::Seconds(*late[drive]), "disk arrives");
      }
    }
  });
}

// A drive that is already detached may leave again: its count still goes up, but the model is told
// only if it was attached.
void Leave(const std::string& drive, bool powerLost) {
  Change([&](Database&) {
    bool attached = false;
    Edit([&](State& state) {
      DriveRow* row = state.Drive(drive);
      if (!row) throw std::runtime_error("no such drive: " + drive);
      attached = row->attached;
      TakeDisksAway(state, drive);
      row->attached = false;
      ++row->arrivals;  // one that is away for a moment does not return, either
    });
    if (attached) drives::Left(drive, powerLost);
  });
}

void GoAndReturn(const std::string& drive, bool powerLost, Milliseconds away) {
  Change([&](Database&) {
    // Taken before Leave, which changes the row.
    const DriveRow row = Attached(drive);
    const unsigned unit = row.units.count(kUserArea) ? row.units.at(kUserArea) : 0;
    Leave(drive, powerLost);
    // The other drive takes the unit while this one is away: if this one had unit 2, the other
    // arrives with unit=2. A drive without a unit of its own counts as 0.
    if (auto number = Fault("relink.number", {drive})) {
      Arrive({(*number)["other"]}, {{"unit", std::to_string(unit)}});
    }
    if (auto longer = Fault("relink.back", {drive})) away = machine::Seconds(*longer);
    LaterFor(drive, away, "drive returns");
  });
}

// Returns while the drive is still there. It leaves after 50 ms and is due back one second later,
// unless "relink.back" sets another time. The call to Attached is there for its exception.
void Relink(const std::string& drive) {
  Change([&](Database&) {
    Attached(drive);
    LaterFor(drive, Milliseconds(50), "drive leaves");
  });
}

// A drive without a row is passed over in silence, whereas Leave throws for one.
void Blank(const std::string& drive) {
  Edit([&](State& state) {
    if (state.Drive(drive)) EmptyDrive(state, drive);
  });
}

// Only the card's disk goes: the reader stays attached and its count of arrivals does not change.
// The model hears of it as a loss of power.
void EjectCard(const std::string& drive) {
  Change([&](Database&) {
    const DriveRow row = Attached(drive);
    const bool reader = row.kind == "card" || row.kind == "nvme-card";
    if (!reader || !row.shown) throw std::runtime_error("no card in " + drive);
    Edit([&](State& state) { TakeDisksAway(state, drive); });
    drives::Left(drive, true);
  });
}

void InsertCard(const std::string& drive) {
  Change([&](Database&) {
    if (Attached(drive).shown) throw std::runtime_error("there is a card in " + drive);
    // The face is read anew, since area, size and names in the row are those from before the card
    // was inserted.
    Edit([&](State& state) {
      DriveRow* row = state.Drive(drive);
      ShowFace(*row, drives::Arrived(drive, row->kind, {}));
    });
    ShowDisk(drive);
  });
}

// Gives empty text for an id that is not in the present picture, such as that of a disk that has
// gone.
std::string DriveOf(std::uint64_t entry) {
  const PicturePtr now = Now();
  const Entry* found = now->ById(entry);
  return found ? found->drive : "";
}

}  // namespace mac::disks

// With names, "system" comes first and once: {"a", "system"} becomes {"system", "a"}. Without
// names, the default list replaces everything, "system" included. Another name given twice makes
// Plug throw, as the drive is attached by then.
void mac::machine::MakeDrives(const std::vector<std::string>& named) {
  std::vector<std::string> drives = {"system"};
  if (named.empty()) {
    drives.assign(std::begin(disks::kDefaultDrives), std::end(disks::kDefaultDrives));
  }
  for (const std::string& drive : named) {
    if (drive != "system") drives.push_back(drive);
  }
  disks::Arrive(drives);
}
