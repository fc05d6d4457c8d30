// Words of the control command for drives, disks and the registry.
#include "mac/control/words.h"

#include <stdexcept>

#include "mac/disks.h"
#include "mac/disks/arrivals.h"
#include "mac/disks/mounting.h"
#include "mac/disks/picture.h"
#include "mac/registry/classes.h"
#include "mac/registry/lookup.h"

namespace mac::disks {
namespace {

using control::Arguments;
using machine::Options;

// ---- Coming and going ----

Value Attach(const Arguments& arguments) {
  Arrive(arguments.Expect("attach DRIVE... [KEY=VALUE...]", 1, Arguments::kAnyNumber),
         arguments.options);
  return {};
}

Value Detach(const Arguments& arguments) {
  const auto& drives = arguments.Expect("detach DRIVE...", 1, Arguments::kAnyNumber);
  machine::Change([&](machine::Database&) {
    for (const std::string& drive : drives) Leave(drive, true);
  });
  return {};
}

Value ComeBack(const Arguments& arguments, bool powerLost) {
  const auto& words = arguments.Expect("cycle | relink DRIVE [SECONDS]", 1, 2);
  GoAndReturn(words[0], powerLost, machine::Seconds(words.size() > 1 ? words[1] : "1"));
  return {};
}

Value Cycle(const Arguments& arguments) { return ComeBack(arguments, true); }
Value RelinkWord(const Arguments& arguments) { return ComeBack(arguments, false); }

Value Eject(const Arguments& arguments) {
  EjectCard(arguments.Expect("eject DRIVE", 1)[0]);
  return {};
}

Value Insert(const Arguments& arguments) {
  InsertCard(arguments.Expect("insert DRIVE", 1)[0]);
  return {};
}

// ---- By hand ----

// An entry's id, a BSD name, or DRIVE/CLASS.
const Entry& EntryOf(const Picture& now, const std::string& text) {
  if (const Entry* disk = now.ByName(text)) return *disk;
  if (text.find_first_not_of("0123456789") == std::string::npos) {
    if (const Entry* entry = now.ById(std::stoull(text))) return *entry;
  }
  const std::size_t slash = text.find('/');
  for (const Entry& entry : now.entries) {
    if (slash != std::string::npos && entry.drive == text.substr(0, slash) &&
        registry::Conforms(entry.className, text.substr(slash + 1))) {
      return entry;
    }
  }
  throw std::runtime_error("no such entry: " + text);
}

Value FromText(const std::string& json) {
  return json == "none" ? Value() : machine::FromJson(json);
}

Value Property(const Arguments& arguments) {
  const auto& words = arguments.Expect("property ENTRY KEY JSON", 3);
  ChangeProperty(EntryOf(*Now(), words[0]).id, words[1], FromText(words[2]));
  return {};
}

// The word is one of disk arbitration's, with or without its "DA".
Value DescribeWord(const Arguments& arguments) {
  const auto& words = arguments.Expect("describe DISK WORD JSON", 3);
  const std::string& key = words[1];
  ChangeDescription(EntryOf(*Now(), words[0]).id, key.rfind("DA", 0) == 0 ? key : "DA" + key,
                    FromText(words[2]));
  return {};
}

// Of a container's volume, its stores have equal parts of it.
void SetTotal(State& state, const VolumeRow& volume, std::uint64_t total) {
  std::vector<PartitionRow*> stores = state.StoresOf(volume.partition);
  if (stores.empty()) stores = {state.Partition(volume.partition)};
  for (PartitionRow* store : stores) store->total = total / stores.size();
  stores[0]->total += total % stores.size();
}

// What the other volumes of a container use is taken as it is.
void SetFree(State& state, VolumeRow& volume, std::uint64_t free) {
  const std::uint64_t total = state.Total(volume);
  const std::uint64_t others = state.Used(volume.partition) - volume.used;
  volume.used = total - std::min(total, free + others);
}

Value ChangeVolume(const Arguments& arguments) {
  PicturePtr now = Now();
  const Entry& disk = EntryOf(*now, arguments.Expect("volume DISK KEY=VALUE...", 1)[0]);
  if (!disk.medium || !disk.medium->volume) throw std::runtime_error("no volume");
  Edit([&](State& state) {
    VolumeRow& volume = *state.Volume(disk.medium->volume->uuid);
    const Options& options = arguments.options;
    if (options.count("total")) SetTotal(state, volume, machine::Number(options, "total"));
    for (const auto& [key, value] : options) {
      if (key == "total") continue;
      if (key == "name") {
        volume.name = value;
      } else if (key == "kind") {
        volume.kind = value;
      } else if (key == "mount") {
        volume.mount = value;
      } else if (key == "free") {
        SetFree(state, volume, machine::Number(options, key));
      } else if (key == "encrypted" || key == "locked" || key == "readonly" || key == "hidden" ||
                 key == "inaccessible" || key == "busy" || key == "noowners") {
        volume.flags.erase(key);
        if (machine::Number(options, key)) volume.flags.insert(key);
      } else {
        throw std::runtime_error("a volume has no " + key);
      }
    }
  });
  return {};
}

Value Hide(const Arguments& arguments) {
  SetHidden(arguments.Expect("hide PATH", 1)[0], true);
  return {};
}

Value Unhide(const Arguments& arguments) {
  SetHidden(arguments.Expect("unhide PATH", 1)[0], false);
  return {};
}

// ---- What there is to see ----

Value ShowRegistry(const Arguments&) {
  Value rows = Value::array();
  PicturePtr now = Now();
  for (const Entry& entry : now->entries) {
    rows.add(Value::dictionary({{"id", entry.id},
                                {"parent", now->entries[entry.parentPlace].id},
                                {"class", entry.className},
                                {"drive", entry.drive},
                                {"properties", registry::Found(now, entry).Properties()}}));
  }
  return rows;
}

Value ShowDrives(const Arguments&) {
  Value rows = Value::array();
  PicturePtr now = Now();
  for (const DriveRow& drive : now->state.drives) {
    Value row = Value::dictionary({{"name", drive.name},
                                   {"kind", drive.kind},
                                   {"attached", drive.attached},
                                   {"area", drive.area},
                                   {"size", drive.size}});
    const auto unit = drive.units.find(kUserArea);
    if (drive.shown && unit != drive.units.end())
      row.set("disk", "disk" + std::to_string(unit->second));
    rows.add(row);
  }
  return rows;
}

Value ShowDisks(const Arguments&) {
  Value rows = Value::array();
  PicturePtr now = Now();
  for (const Entry* disk : now->Media()) {
    Value row = Value::dictionary({{"name", disk->medium->name},
                                   {"drive", disk->drive},
                                   {"size", disk->medium->size},
                                   {"mount", disk->medium->MountPoint()}});
    if (disk->medium->volume) row.set("volume", disk->medium->volume->name);
    rows.add(row);
  }
  return rows;
}

Value ShowMounts(const Arguments&) {
  Value rows = Value::array();
  for (const StatFs& volume : getmntinfo()) {
    rows.add(Value::dictionary({{"from", volume.f_mntfromname},
                                {"on", volume.f_mntonname},
                                {"kind", volume.f_fstypename},
                                {"size", volume.size},
                                {"free", volume.free},
                                {"readonly", volume.readOnly},
                                {"hidden", volume.hidden},
                                {"noowners", volume.ignoresOwnership}}));
  }
  return rows;
}

const control::Words kWords = {
    {"attach", Attach},
    {"detach", Detach},
    {"cycle", Cycle},
    {"relink", RelinkWord},
    {"eject", Eject},
    {"insert", Insert},
    {"property", Property},
    {"describe", DescribeWord},
    {"volume", ChangeVolume},
    {"hide", Hide},
    {"unhide", Unhide},
    {"show registry", ShowRegistry},
    {"show drives", ShowDrives},
    {"show disks", ShowDisks},
    {"show mounts", ShowMounts},
};

}  // namespace
}  // namespace mac::disks
