#include "mac/disks/picture.h"

#include <algorithm>
#include <mutex>
#include <unordered_set>

#include "mac/disks/folders.h"
#include "mac/disks/units.h"
#include "mac/machine/copy.h"

namespace mac::disks {

Picture Draw(machine::Database&, std::int64_t version);

namespace {

using machine::Database;
using machine::FromJson;
using machine::Json;
using machine::Row;

// ---- Reading ----

void Override(Value& dictionary, const Value& changes) {
  if (changes.size() == 0) return;
  auto members = dictionary.members();
  for (const auto& [key, value] : changes.members()) {
    members.erase(key);
    if (value.exists()) members[key] = value;
  }
  dictionary = Value::dictionary(members);
}

// Lays `place` and all below it into `entries`, siblings by id.
void Lay(std::vector<Entry>& from, std::vector<std::vector<std::size_t>>& below, std::size_t place,
         std::size_t parent, std::vector<Entry>& entries) {
  const std::size_t here = entries.size();
  entries.push_back(std::move(from[place]));
  entries[here].parentPlace = parent;
  if (parent != here) entries[parent].children.push_back(here);
  auto& children = below[place];
  std::sort(children.begin(), children.end(),
            [&](std::size_t a, std::size_t b) { return from[a].id < from[b].id; });
  for (std::size_t child : children) Lay(from, below, child, here, entries);
  entries[here].end = entries.size();
}

std::vector<Entry> InTreeOrder(std::vector<Entry> from) {
  std::unordered_map<std::string, std::size_t> places;
  std::vector<std::vector<std::size_t>> below(from.size());
  for (std::size_t i = 0; i < from.size(); ++i) {
    places[from[i].key] = i;
    if (i > 0) below[places.at(from[i].parent)].push_back(i);
  }
  std::vector<Entry> entries;
  entries.reserve(from.size());
  if (!from.empty()) Lay(from, below, 0, 0, entries);
  return entries;
}

// Only what has moved is drawn anew: most commits are not about disks.
PicturePtr DrawIfMoved(Database& database) {
  static std::mutex& mutex = *new std::mutex;
  static PicturePtr& last = *new PicturePtr;
  std::int64_t version = database.Run("SELECT version FROM layout")[0][0].asInt();
  std::lock_guard lock(mutex);
  if (!last || last->version != version) {
    last = std::make_shared<const Picture>(Draw(database, version));
  }
  return last;
}

// ---- Changing ----

void ChangeTables(const std::function<void(Database&)>& change) {
  machine::Change([&](Database& database) {
    change(database);
    // Random, so that no two states share one, whatever was undone in between.
    database.Run("UPDATE layout SET version = random()");
  });
}

void SaveEntries(Database& database, const Picture& before, const std::vector<Node>& nodes) {
  std::unordered_map<std::string, std::uint64_t> ids;
  for (const Entry& entry : before.entries) ids[entry.key] = entry.id;
  std::unordered_set<std::string> stay;
  for (const Node& node : nodes) stay.insert(node.key);
  for (const Entry& entry : before.entries) {
    if (stay.count(entry.key)) continue;
    database.Run("UPDATE object SET live = 0, properties = ? WHERE id = ?",
                 {Json(entry.properties), entry.id});
  }
  std::uint64_t id = std::max(before.lastId, kFirstEntryId - 1);
  for (const Node& node : nodes) {
    if (ids.count(node.key)) continue;
    ids[node.key] = ++id;
    database.Run(
        "INSERT INTO object (id, key, parent, class, drive, live, changes, properties) "
        "VALUES (?, ?, ?, ?, ?, 1, '{}', '')",
        {id, node.key, node.parent.empty() ? 0 : ids.at(node.parent), node.className, node.drive});
  }
}

// ---- Telling what has happened ----

void Announce(const char* kind, const std::string& subject, Value data = Value::dictionary()) {
  machine::Announce({kind, subject, std::move(data)});
}

void AnnounceDisk(const char* kind, const Entry& disk) {
  Announce(kind, disk.medium->name,
           Value::dictionary({{"entry", disk.id}, {"description", disk.description}}));
}

struct MountSeen {
  std::int64_t order;
  std::string name, path;
};

std::vector<MountSeen> MountsOnlyIn(const Picture& here, const Picture& there) {
  std::vector<MountSeen> mounts;
  for (const Entry& entry : here.entries) {
    if (!entry.medium) continue;
    std::string path = entry.medium->MountPoint();
    const Entry* other = there.ById(entry.id);
    if (path.empty() || (other && other->medium->MountPoint() == path)) continue;
    mounts.push_back({entry.medium->volume->mounted, entry.medium->name, path});
  }
  std::sort(mounts.begin(), mounts.end(),
            [](const MountSeen& a, const MountSeen& b) { return a.order < b.order; });
  return mounts;
}

std::vector<const Entry*> EntriesOnlyIn(const Picture& here, const Picture& there) {
  std::vector<const Entry*> entries;
  for (const Entry& entry : here.entries) {
    if (!there.ById(entry.id)) entries.push_back(&entry);
  }
  return entries;
}

std::vector<const Entry*> Appearing(std::vector<const Entry*> entries) {
  entries.erase(std::remove_if(entries.begin(), entries.end(),
                               [](const Entry* e) { return !e->medium || e->medium->again; }),
                entries.end());
  std::stable_sort(entries.begin(), entries.end(), [](const Entry* a, const Entry* b) {
    return a->medium->level < b->medium->level;
  });
  return entries;
}

void Tell(const Picture& before, const Picture& after) {
  auto gone = EntriesOnlyIn(before, after), come = EntriesOnlyIn(after, before);
  auto vanishing = Appearing(gone);
  auto unmounted = MountsOnlyIn(before, after);
  std::reverse(gone.begin(), gone.end());
  std::reverse(vanishing.begin(), vanishing.end());
  std::reverse(unmounted.begin(), unmounted.end());

  for (const MountSeen& mount : unmounted) Announce("unmount", mount.name, mount.path);
  for (const Entry* disk : vanishing) AnnounceDisk("disappear", *disk);
  for (const Entry* entry : gone) Announce("terminate", std::to_string(entry->id));
  for (const Entry* entry : come) Announce("publish", std::to_string(entry->id));
  for (const Entry* disk : Appearing(come)) AnnounceDisk("appear", *disk);
  for (const MountSeen& mount : MountsOnlyIn(after, before)) {
    Announce("mount", mount.name, mount.path);
  }
}

void ChangeByHand(std::uint64_t entry, const char* what, const std::string& key,
                  const Value& value) {
  ChangeTables([&](Database& database) {
    auto rows = database.Run("SELECT changes FROM object WHERE id = ? AND live = 1", {entry});
    if (rows.empty()) throw std::runtime_error("no such entry");
    Value changes = FromJson(rows[0][0].asString());
    Value part = changes[what];
    part.set(key, value);
    changes.set(what, part);
    database.Run("UPDATE object SET changes = ? WHERE id = ?", {Json(changes), entry});
  });
}

}  // namespace

Picture Draw(Database& database, std::int64_t version) {
  Picture picture;
  picture.version = version;
  picture.state = Load(database);
  std::unordered_map<std::string, Row> rows;
  for (Row& row : database.Run("SELECT key, id, changes FROM object WHERE live = 1")) {
    rows[row[0].asString()] = row;
  }
  std::vector<Entry> entries;
  if (!rows.empty()) {
    for (Node& node : TreeOf(picture.state)) {
      const Row& row = rows.at(node.key);
      Entry& entry = entries.emplace_back();
      static_cast<Node&>(entry) = std::move(node);
      entry.id = row[1].asUInt();
      Value changes = FromJson(row[2].asString());
      Override(entry.properties, changes["property"]);
      if (!entry.medium) continue;
      entry.description = Describe(*entry.medium);
      Override(entry.description, changes["description"]);
    }
  }
  picture.entries = InTreeOrder(std::move(entries));
  for (std::size_t i = 0; i < picture.entries.size(); ++i) {
    const Entry& entry = picture.entries[i];
    picture.byId_[entry.id] = i;
    if (entry.medium) picture.byName_.emplace(entry.medium->name, i);
  }
  picture.lastId = database.Run("SELECT max(id) FROM object")[0][0].asUInt();
  for (const Row& row : database.Run("SELECT path FROM hidden")) {
    picture.hidden.insert(row[0].asString());
  }
  for (const Row& row : database.Run("SELECT uuid, place FROM folder")) {
    picture.folders[row[0].asString()] = row[1].asString();
  }
  return picture;
}

PicturePtr Now() {
  static auto& copy = *new machine::Copy<PicturePtr>(DrawIfMoved);
  return *copy.Get();
}

const Entry* Picture::ById(std::uint64_t id) const {
  auto found = byId_.find(id);
  return found == byId_.end() ? nullptr : &entries[found->second];
}

const Entry* Picture::ByName(const std::string& bsdName) const {
  auto found = byName_.find(bsdName);
  return found == byName_.end() ? nullptr : &entries[found->second];
}

std::vector<const Entry*> Picture::Media() const {
  std::vector<const Entry*> media;
  for (const Entry& entry : entries) {
    if (entry.medium && !entry.medium->again) media.push_back(&entry);
  }
  std::stable_sort(media.begin(), media.end(), [](const Entry* a, const Entry* b) {
    return std::pair(a->medium->unit, a->medium->number) <
           std::pair(b->medium->unit, b->medium->number);
  });
  return media;
}

const Entry* Picture::Find(const std::string& disk) const {
  std::string name = disk;
  if (name.rfind("/dev/", 0) == 0) name = name.substr(name.rfind("/dev/rdisk", 0) == 0 ? 6 : 5);
  if (const Entry* entry = ByName(name)) return entry;
  if (disk.empty()) return nullptr;
  for (const Entry& entry : entries) {
    if (!entry.medium || !entry.medium->volume) continue;
    if (entry.medium->MountPoint() == disk) return &entry;
    // A system volume's id names its snapshot, which is what is mounted.
    const bool mounts = entry.medium->Mounts();
    if (entry.medium->volume->uuid == disk && (mounts || entry.medium->volume->mount.empty())) {
      return &entry;
    }
  }
  return nullptr;
}

const Entry* Picture::MediumOf(const std::string& uuid) const {
  for (const Entry& entry : entries) {
    if (entry.medium && entry.medium->Mounts() && entry.medium->volume->uuid == uuid) return &entry;
  }
  return nullptr;
}

void Edit(const std::function<void(State&)>& edit) {
  machine::Change([&](Database&) {
    PicturePtr before = Now();
    State next = before->state;
    edit(next);
    NumberDisks(before->state, next);
    ChangeTables([&](Database& database) {
      Save(database, before->state, next);
      SaveEntries(database, *before, TreeOf(next));
    });
    PicturePtr after = Now();
    Tell(*before, *after);
    FollowWithFiles(before->state, after->state);
  });
}

PastEntry Past(std::uint64_t id) {
  PastEntry past;
  machine::ReadAsItStands([&](Database& database) {
    auto rows =
        database.Run("SELECT class, drive, properties FROM object WHERE id = ? AND live = 0", {id});
    if (rows.empty()) return;
    past = {id, rows[0][0].asString(), rows[0][1].asString(), FromJson(rows[0][2].asString())};
  });
  return past;
}

void ChangeProperty(std::uint64_t entry, const std::string& key, const Value& value) {
  ChangeByHand(entry, "property", key, value);
}

void ChangeDescription(std::uint64_t entry, const std::string& key, const Value& value) {
  ChangeByHand(entry, "description", key, value);
}

void SetHidden(const std::string& path, bool hidden) {
  ChangeTables([&](Database& database) {
    database.Run(
        hidden ? "INSERT OR IGNORE INTO hidden VALUES (?)" : "DELETE FROM hidden WHERE path = ?",
        {path});
  });
}

}  // namespace mac::disks
