#include "mac/machine/arrivals.h"

#include <regex>
#include <stdexcept>

#include "mac/disks/arriving.h"
#include "mac/disks/contents.h"
#include "mac/disks/mounting.h"
#include "mac/disks/picture.h"
#include "mac/drives/drive.h"
#include "mac/machine/agenda.h"
#include "mac/machine/create.h"

namespace mac::machine {
namespace {

using namespace disks;

DriveRow Attached(const std::string& drive) {
  const PicturePtr now = Now();
  const DriveRow* row = now->state.Drive(drive);
  if (!row || !row->attached) throw std::runtime_error("not attached: " + drive);
  return *row;
}

// ---- What is due later belongs to one stay of a drive ----

void LaterFor(const std::string& drive, Milliseconds after, const char* work, Value due) {
  const PicturePtr now = Now();
  due.set("drive", drive);
  due.set("arrivals", now->state.Drive(drive)->arrivals);
  Later(after, work, due);
}

void IfItStillStays(const Value& due, const std::function<void(const std::string& drive)>& work) {
  const std::string drive = due["drive"].asString();
  const PicturePtr now = Now();
  const DriveRow* row = now->state.Drive(drive);
  if (row && row->arrivals == due["arrivals"].asInt()) work(drive);
}

// ---- Coming ----

DriveRow& Known(State& state, const std::string& name, const Options& options) {
  if (DriveRow* drive = state.Drive(name)) return *drive;
  static const std::regex kSound("[A-Za-z0-9_-]+");
  const auto like = options.find("like");
  const DrivePlan* plan = PlanOf(like == options.end() ? name : like->second);
  if (!plan || !std::regex_match(name, kSound)) throw std::runtime_error("no such drive: " + name);
  DriveRow drive;
  drive.name = name;
  drive.kind = plan->kind;
  drive.pattern = plan->name;
  state.drives.push_back(drive);
  return state.drives.back();
}

// The options that concern the model. A drive that is new gets those of its row in the table, too.
Options ModelOptions(const DriveRow& drive, Options given) {
  given.erase("like");
  given.erase("unit");
  if (drive.arrivals > 0) return given;
  const DrivePlan& plan = PlanOf(drive);
  given.insert(plan.options.begin(), plan.options.end());
  given.emplace("sectors", std::to_string(plan.sectors));
  return given;
}

void ShowFace(DriveRow& drive, const DriveFace& face) {
  drive.area = face.area == Area::User ? kUserArea : face.area == Area::Secure ? kSecureArea : "";
  drive.size = face.sectors * kSector;
  drive.vendor = face.vendor;
  drive.product = face.product;
  drive.serial = face.serial;
}

void PlayFaults(DriveRow& drive) {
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
  const bool fresh = drive.arrivals == 0;
  ShowFace(drive, drives::Arrived(name, drive.kind, ModelOptions(drive, options)));
  PlayFaults(drive);
  if (options.count("unit")) {
    drive.units[kUserArea] = static_cast<unsigned>(Number(options, "unit"));
  }
  drive.attached = true;
  drive.shown = !diskLate && drive.size > 0;
  ++drive.arrivals;
  if (options.count("sectors")) {
    EmptyDrive(state, name);
  } else if (fresh) {
    FillDrive(state, name);
  }
  if (drive.area == kSecureArea) FillSecureArea(state, name);
}

void ShowDisk(const std::string& drive) {
  Edit([&](State& state) { state.Drive(drive)->shown = true; });
  MountByItself(drive);
}

const Work kDiskArrives("disk arrives", [](const Value& due) { IfItStillStays(due, ShowDisk); });

// ---- Going ----

void TakeDisksAway(State& state, const std::string& name) {
  for (const PartitionRow& partition : state.partitions) {
    if (partition.drive != name) continue;
    for (VolumeRow* volume : state.VolumesOn(partition.id)) volume->mount.clear();
  }
  state.Drive(name)->shown = false;
}

const Work kDriveReturns("drive returns", [](const Value& due) {
  IfItStillStays(due, [](const std::string& drive) { Arrive(drive); });
});

const Work kDriveLeaves("drive leaves", [](const Value& due) {
  IfItStillStays(due, [&](const std::string& drive) {
    GoAndReturn(drive, due["powerLost"].asBool(), Milliseconds(due["away"].asInt()));
  });
});

}  // namespace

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
        LaterFor(drive, Seconds(*late[drive]), "disk arrives", Value::dictionary());
      }
    }
  });
}

void Arrive(const std::string& drive, const Options& options) {
  Arrive(std::vector<std::string>{drive}, options);
}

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
    const DriveRow row = Attached(drive);
    const unsigned unit = row.units.count(kUserArea) ? row.units.at(kUserArea) : 0;
    Leave(drive, powerLost);
    if (auto number = Fault("relink.number", {drive})) {
      Arrive((*number)["other"], {{"unit", std::to_string(unit)}});
    }
    if (auto longer = Fault("relink.back", {drive})) away = Seconds(*longer);
    LaterFor(drive, away, "drive returns", Value::dictionary());
  });
}

void Relink(const std::string& drive) {
  Change([&](Database&) {
    Attached(drive);
    LaterFor(drive, Milliseconds(50), "drive leaves",
             Value::dictionary({{"powerLost", false}, {"away", 1000}}));
  });
}

void Blank(const std::string& drive) {
  Edit([&](State& state) {
    if (state.Drive(drive)) EmptyDrive(state, drive);
  });
}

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
    Edit([&](State& state) {
      DriveRow* row = state.Drive(drive);
      ShowFace(*row, drives::Arrived(drive, row->kind, {}));
    });
    ShowDisk(drive);
  });
}

std::string DriveOf(std::uint64_t entry) {
  const PicturePtr now = Now();
  const Entry* found = now->ById(entry);
  return found ? found->drive : "";
}

void MakeDrives(const std::vector<std::string>& named) {
  std::vector<std::string> drives = {"system"};
  if (named.empty()) drives.assign(std::begin(kDefaultDrives), std::end(kDefaultDrives));
  for (const std::string& drive : named) {
    if (drive != "system") drives.push_back(drive);
  }
  Arrive(drives, {});
}

}  // namespace mac::machine
