#include "mac/disks/state.h"

#include <algorithm>
#include <iterator>
#include <sstream>
#include <tuple>

namespace mac::disks {
namespace {

using machine::Database;
using machine::FromJson;
using machine::Json;
using machine::Row;

std::string Text(const std::set<std::string>& words) {
  std::string text;
  for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
  return text;
}

// ---- Each kind of row: its table, its key first, and the way there and back ----

Row ToRow(const DriveRow& drive) {
  Value units = Value::dictionary(), face = Value::dictionary();
  for (const auto& [disk, unit] : drive.units) units.set(disk, unit);
  face.set("shown", drive.shown);
  face.set("area", drive.area);
  face.set("size", drive.size);
  face.set("scheme", drive.scheme);
  face.set("vendor", drive.vendor);
  face.set("product", drive.product);
  face.set("serial", drive.serial);
  face.set("plain", Text(drive.plain));
  face.set("owner", drive.owner);
  face.set("arrivals", drive.arrivals);
  return {drive.name, drive.kind, drive.pattern, drive.attached, Json(units), Json(face)};
}

void FromRow(const Row& row, DriveRow& drive) {
  drive.name = row[0].asString();
  drive.kind = row[1].asString();
  drive.pattern = row[2].asString();
  drive.attached = row[3].asBool();
  for (const auto& [disk, unit] : FromJson(row[4].asString()).members()) {
    drive.units[disk] = static_cast<unsigned>(unit.asUInt());
  }
  Value face = FromJson(row[5].asString());
  drive.shown = face["shown"].asBool();
  drive.area = face["area"].asString();
  drive.size = face["size"].asUInt();
  drive.scheme = face["scheme"].asString();
  drive.vendor = face["vendor"].asString();
  drive.product = face["product"].asString();
  drive.serial = face["serial"].asString();
  drive.plain = Words(face["plain"].asString());
  drive.owner = face["owner"].asString();
  drive.arrivals = face["arrivals"].asInt();
}

Row ToRow(const PartitionRow& p) {
  return {p.id, p.drive, p.area, p.number, p.start, p.size, p.content, p.container, p.total};
}

void FromRow(const Row& row, PartitionRow& p) {
  p.id = row[0].asInt();
  p.drive = row[1].asString();
  p.area = row[2].asString();
  p.number = static_cast<int>(row[3].asInt());
  p.start = row[4].asUInt();
  p.size = row[5].asUInt();
  p.content = row[6].asString();
  p.container = row[7].asInt();
  p.total = row[8].asUInt();
}

Row ToRow(const VolumeRow& v) {
  return {v.uuid, v.partition, v.number,      v.name,  v.kind,
          v.role, v.used,      Text(v.flags), v.mount, v.mounted};
}

void FromRow(const Row& row, VolumeRow& v) {
  v.uuid = row[0].asString();
  v.partition = row[1].asInt();
  v.number = static_cast<int>(row[2].asInt());
  v.name = row[3].asString();
  v.kind = row[4].asString();
  v.role = row[5].asString();
  v.used = row[6].asUInt();
  v.flags = Words(row[7].asString());
  v.mount = row[8].asString();
  v.mounted = row[9].asInt();
}

auto Parts(const DriveRow& d) {
  return std::tie(d.name, d.attached, d.units, d.shown, d.area, d.size, d.scheme, d.vendor,
                  d.product, d.serial, d.plain, d.owner, d.arrivals);
}
auto Parts(const PartitionRow& p) {
  return std::tie(p.id, p.number, p.start, p.size, p.content, p.container, p.total);
}
auto Parts(const VolumeRow& v) {
  return std::tie(v.uuid, v.partition, v.number, v.name, v.kind, v.role, v.used, v.flags, v.mount,
                  v.mounted);
}

struct Table {
  const char *select, *put, *remove;
};
constexpr Table kDrives = {
    "SELECT name, kind, pattern, attached, units, face FROM drive ORDER BY rowid",
    "INSERT INTO drive (name, kind, pattern, attached, units, face) VALUES (?, ?, ?, ?, ?, ?) "
    "ON CONFLICT (name) DO UPDATE SET attached = excluded.attached, units = excluded.units, "
    "face = excluded.face",
    "DELETE FROM drive WHERE name = ?"};
constexpr Table kPartitions = {
    "SELECT id, drive, area, number, start, size, content, container, total FROM partition "
    "ORDER BY id",
    "REPLACE INTO partition (id, drive, area, number, start, size, content, container, total) "
    "VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)",
    "DELETE FROM partition WHERE id = ?"};
constexpr Table kVolumes = {
    "SELECT uuid, partition, number, name, kind, role, used, flags, mount, mounted FROM volume "
    "ORDER BY partition, number",
    "REPLACE INTO volume (uuid, partition, number, name, kind, role, used, flags, mount, mounted) "
    "VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
    "DELETE FROM volume WHERE uuid = ?"};

const std::string& Key(const DriveRow& row) { return row.name; }
std::int64_t Key(const PartitionRow& row) { return row.id; }
const std::string& Key(const VolumeRow& row) { return row.uuid; }

template <class Rows, class KeyOf>
auto* Find(Rows& rows, const KeyOf& key) {
  auto found = std::find_if(rows.begin(), rows.end(), [&](auto& row) { return Key(row) == key; });
  return found == rows.end() ? nullptr : &*found;
}

template <class Kind>
void LoadRows(Database& database, const Table& table, std::vector<Kind>& rows) {
  for (const Row& row : database.Run(table.select)) FromRow(row, rows.emplace_back());
}

template <class Kind>
void SaveRows(Database& database, const Table& table, const std::vector<Kind>& before,
              const std::vector<Kind>& after) {
  for (const Kind& row : before) {
    if (!Find(after, Key(row))) database.Run(table.remove, {Key(row)});
  }
  for (const Kind& row : after) {
    const Kind* old = Find(before, Key(row));
    if (!old || !(*old == row)) database.Run(table.put, ToRow(row));
  }
}

template <class Row, class Rows, class Fits>
std::vector<Row*> Select(Rows& rows, Fits fits) {
  std::vector<Row*> selected;
  for (auto& row : rows) {
    if (fits(row)) selected.push_back(&row);
  }
  return selected;
}

template <class Kind>
void Erase(std::vector<Kind>& rows, const std::function<bool(const Kind&)>& fits) {
  rows.erase(std::remove_if(rows.begin(), rows.end(), fits), rows.end());
}

}  // namespace

bool DriveRow::operator==(const DriveRow& other) const { return Parts(*this) == Parts(other); }
bool PartitionRow::operator==(const PartitionRow& other) const {
  return Parts(*this) == Parts(other);
}
bool VolumeRow::operator==(const VolumeRow& other) const { return Parts(*this) == Parts(other); }

std::set<std::string> Words(const std::string& text) {
  std::istringstream words(text);
  return {std::istream_iterator<std::string>(words), {}};
}

bool VolumeRow::IsReadOnly() const {
  return Is("readonly") || (!mount.empty() && Is(kMountedReadOnly));
}

std::string VolumeRow::MountPoint() const {
  return mount.empty() || mount[0] == '/' ? mount : machine::Folder() + "/" + mount;
}

bool VolumeRow::HasFolder() const { return mount.rfind("/Volumes/", 0) == 0; }

bool VolumeRow::Holds(const std::string& path) const {
  const std::string top = MountPoint();
  return path.compare(0, top.size(), top) == 0 &&
         (path.size() == top.size() || path[top.size()] == '/');
}

bool State::operator==(const State& other) const {
  return drives == other.drives && partitions == other.partitions && volumes == other.volumes;
}

DriveRow* State::Drive(const std::string& name) { return Find(drives, name); }
const DriveRow* State::Drive(const std::string& name) const { return Find(drives, name); }
PartitionRow* State::Partition(std::int64_t id) { return Find(partitions, id); }
const PartitionRow* State::Partition(std::int64_t id) const { return Find(partitions, id); }
VolumeRow* State::Volume(const std::string& uuid) { return Find(volumes, uuid); }
const VolumeRow* State::Volume(const std::string& uuid) const { return Find(volumes, uuid); }

std::vector<VolumeRow*> State::VolumesOn(std::int64_t place) {
  return Select<VolumeRow>(volumes, [&](const VolumeRow& v) { return v.partition == place; });
}
std::vector<const VolumeRow*> State::VolumesOn(std::int64_t place) const {
  return Select<const VolumeRow>(volumes, [&](const VolumeRow& v) { return v.partition == place; });
}
std::vector<PartitionRow*> State::StoresOf(std::int64_t container) {
  return Select<PartitionRow>(partitions, [&](const PartitionRow& p) {
    return container != 0 && p.container == container;
  });
}
std::vector<const PartitionRow*> State::StoresOf(std::int64_t container) const {
  return Select<const PartitionRow>(partitions, [&](const PartitionRow& p) {
    return container != 0 && p.container == container;
  });
}
std::vector<PartitionRow*> State::On(const std::string& drive, const std::string& area) {
  auto found = Select<PartitionRow>(
      partitions, [&](const PartitionRow& p) { return p.drive == drive && p.area == area; });
  std::sort(found.begin(), found.end(), [](auto* a, auto* b) { return a->start < b->start; });
  return found;
}

std::uint64_t State::Ceiling(std::int64_t container) const {
  std::uint64_t sum = 0;
  for (const PartitionRow* store : StoresOf(container)) sum += store->Total();
  return sum;
}
std::uint64_t State::Used(std::int64_t place) const {
  std::uint64_t sum = 0;
  for (const VolumeRow* volume : VolumesOn(place)) sum += volume->used;
  return sum;
}

std::uint64_t State::Total(const VolumeRow& volume) const {
  return volume.number ? Ceiling(volume.partition) : Partition(volume.partition)->Total();
}
std::uint64_t State::Free(const VolumeRow& volume) const {
  const std::uint64_t total = Total(volume);
  return total - std::min(total, Used(volume.partition));
}

PartitionRow& State::AddPartition(PartitionRow partition) {
  partition.id = ++lastPartition_;
  partitions.push_back(std::move(partition));
  return partitions.back();
}

void State::RemovePartition(std::int64_t id) {
  const PartitionRow* partition = Partition(id);
  if (!partition) return;
  const std::int64_t place = partition->Place();
  RemoveVolumes(place);
  Erase<PartitionRow>(partitions, [&](const PartitionRow& row) { return row.Place() == place; });
}

void State::RemoveVolumes(std::int64_t place) {
  Erase<VolumeRow>(volumes, [&](const VolumeRow& row) { return row.partition == place; });
}

State Load(Database& database) {
  State state;
  LoadRows(database, kDrives, state.drives);
  LoadRows(database, kPartitions, state.partitions);
  LoadRows(database, kVolumes, state.volumes);
  if (!state.partitions.empty()) state.lastPartition_ = state.partitions.back().id;
  return state;
}

void Save(Database& database, const State& before, const State& after) {
  SaveRows(database, kDrives, before.drives, after.drives);
  SaveRows(database, kPartitions, before.partitions, after.partitions);
  SaveRows(database, kVolumes, before.volumes, after.volumes);
}

}  // namespace mac::disks
