/*
 * Keeps the registry of disks as immutable pictures, drawn from the state in the database and
 * shared by pointer. Now returns the picture for the current layout version, drawing it only if
 * the last one kept has another version. Edit changes a copy of the state, saves it, builds the
 * next picture, announces the differences and lets the files follow, inside one machine::Change.
 * Changes made by hand to properties and descriptions are stored beside the entries and laid over
 * the generated values at each assembly. Pointers to entries point into their picture, so its
 * PicturePtr must be held as long as they are used.
 */
#include "mac/disks/picture.h"

#include <algorithm>
#include <mutex>
#include <stdexcept>
#include <unordered_set>

#include "mac/disks/folders.h"
#include "mac/disks/units.h"
#include "mac/machine/copy.h"

namespace mac::disks {

// What the registry's table says of the live entries, by key.
struct Rows {
  struct Entry {
    std::uint64_t id;
    Value changes;
  };
  std::unordered_map<std::string, Entry> entries;
};

// `nodes` point into `state`, whose rows stay where they are when it is moved.
Picture Assemble(State state, std::vector<Node> nodes, const Rows&);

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
    // The key goes first, so a change whose value does not exist removes the member instead of
    // replacing it.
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
  // The root is laid with itself as parent and must not become its own child.
  if (parent != here) entries[parent].children.push_back(here);
  auto& children = below[place];
  std::sort(children.begin(), children.end(),
            [&](std::size_t a, std::size_t b) { return from[a].id < from[b].id; });
  for (std::size_t child : children) Lay(from, below, child, here, entries);
  // One past the last descendant, so a subtree is the range from `here` to `end`. With a root, its
  // children A and B, and A1 below A, the order is root, A, A1, B: A is at 1 and ends at 3, the
  // root ends at 4.
  entries[here].end = entries.size();
}

std::vector<Entry> InTreeOrder(std::vector<Entry> from) {
  std::unordered_map<std::string, std::size_t> places;
  std::vector<std::vector<std::size_t>> below(from.size());
  for (std::size_t i = 0; i < from.size(); ++i) {
    places[from[i].key] = i;
    // The first entry is the root, whose parent is not looked up. Any other must come after its
    // parent in the list, or `at` throws.
    if (i > 0) below[places.at(from[i].parent)].push_back(i);
  }
  std::vector<Entry> entries;
  entries.reserve(from.size());
  if (!from.empty()) Lay(from, below, 0, 0, entries);
  return entries;
}

Picture Draw(Database& database) {
  Rows rows;
  for (const Row& row : database.Run("SELECT key, id, changes FROM object WHERE live = 1")) {
    rows.entries[row[0].asString()] = {row[1].asUInt(), FromJson(row[2].asString())};
  }
  State state = Load(database);
  std::vector<Node> nodes;
  // Without live entries the tree stays empty: Assemble needs a row for each node and would throw
  // on the first one.
  if (!rows.entries.empty()) nodes = TreeOf(state);
  Picture picture = Assemble(std::move(state), std::move(nodes), rows);
  // Dead entries count as well, so an id is not given out again after its entry has gone.
  picture.lastId = database.Run("SELECT max(id) FROM object")[0][0].asUInt();
  for (const Row& row : database.Run("SELECT path FROM hidden")) {
    picture.hidden.insert(row[0].asString());
  }
  return picture;
}

// The last picture that this process has drawn. Only what has moved is drawn anew: most commits are
// not about disks.
class Last {
 public:
  PicturePtr Of(std::int64_t version) {
    std::lock_guard lock(mutex_);
    return picture_ && picture_->version == version ? picture_ : nullptr;
  }
  PicturePtr Keep(Picture picture, std::int64_t version) {
    picture.version = version;
    // Pictures are const once kept. A reader holding an older one is undisturbed when it is
    // replaced here.
    auto kept = std::make_shared<const Picture>(std::move(picture));
    std::lock_guard lock(mutex_);
    return picture_ = kept;
  }

 private:
  std::mutex mutex_;
  PicturePtr picture_;
};
Last& last = *new Last;

PicturePtr DrawIfMoved(Database& database) {
  std::int64_t version = database.Run("SELECT version FROM layout")[0][0].asInt();
  PicturePtr picture = last.Of(version);
  return picture ? picture : last.Keep(Draw(database), version);
}

// ---- Changing ----

// Random, so that no two states share one, whatever was undone in between.
std::int64_t NextVersion(Database& database) {
  return database.Run("UPDATE layout SET version = random() RETURNING version")[0][0].asInt();
}

// Ids of the registry's entries grow by one from here on. Their low halves are never 0, since some
// callers keep only those.
constexpr std::uint64_t kFirstEntryId = (1ull << 32) + 256;

// The rows of `nodes`, with ids for those that are new.
Rows SaveEntries(Database& database, const Picture& before, const std::vector<Node>& nodes,
                 std::uint64_t& lastId) {
  Rows rows;
  std::unordered_set<std::string> stay;
  // Entries are matched by key. One whose key remains keeps its id and the changes made by hand;
  // one whose key is new gets a new id and no changes.
  for (const Node& node : nodes) stay.insert(node.key);
  for (const Entry& entry : before.entries) {
    if (stay.count(entry.key)) {
      rows.entries[entry.key] = {entry.id, entry.changes};
    } else {
      // The row stays for Past, and only now gets its properties: while an entry lives the column
      // is empty, as they can be drawn from the state.
      database.Run("UPDATE object SET live = 0, properties = ? WHERE id = ?",
                   {Json(entry.properties), entry.id});
    }
  }
  // The first entry of an empty registry thus gets kFirstEntryId itself, 4294967552, because the
  // number is raised before use.
  lastId = std::max(before.lastId, kFirstEntryId - 1);
  for (const Node& node : nodes) {
    if (rows.entries.count(node.key)) continue;
    rows.entries[node.key] = {++lastId, Value::dictionary()};
    database.Run(
        "INSERT INTO object (id, key, parent, class, drive, live, changes, properties) "
        "VALUES (?, ?, ?, ?, ?, 1, '{}', '')",
        {lastId, node.key, node.parent.empty() ? 0 : rows.entries.at(node.parent).id,
         node.className, node.drive});
  }
  return rows;
}

// Builds the new picture from the state in memory instead of reading it back, and keeps it under
// the new version, so that the next DrawIfMoved finds it ready. If the change is undone, the
// version in the database no longer matches and the picture is drawn again.
PicturePtr SaveAndDraw(Database& database, const Picture& before, State next) {
  Save(database, before.state, next);
  std::vector<Node> nodes = TreeOf(next);
  std::uint64_t lastId = 0;
  Rows rows = SaveEntries(database, before, nodes, lastId);
  Picture after = Assemble(std::move(next), std::move(nodes), rows);
  after.lastId = lastId;
  // Hidden paths are no part of State, so an edit carries them over unchanged.
  after.hidden = before.hidden;
  return last.Keep(std::move(after), NextVersion(database));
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
    // Compared by entry id and path. A volume that moves from /Volumes/A to /Volumes/B is
    // therefore found in both directions, and is told as an unmount of A and a mount of B.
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

// Orders disks by level, and within a level as they stand in the tree. Entries without a medium,
// and media that are there `again`, are left out.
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
  // Taken before `gone` is reversed, so that reversing it as well gives the exact mirror of the
  // order of appearance: disks X, Y, Z with levels 0, 1, 1 appear in that order and vanish as Z,
  // Y, X.
  auto vanishing = Appearing(gone);
  auto unmounted = MountsOnlyIn(before, after);
  std::reverse(gone.begin(), gone.end());
  std::reverse(vanishing.begin(), vanishing.end());
  std::reverse(unmounted.begin(), unmounted.end());

  // What goes is told from the outside in: mounts, then disks, then registry entries. What comes
  // is told the other way round, so a disk's entry is published before the disk appears, and the
  // disk appears before its volume mounts.
  for (const MountSeen& mount : unmounted) Announce("unmount", mount.name, mount.path);
  for (const Entry* disk : vanishing) AnnounceDisk("disappear", *disk);
  for (const Entry* entry : gone) Announce("terminate", std::to_string(entry->id));
  for (const Entry* entry : come) Announce("publish", std::to_string(entry->id));
  for (const Entry* disk : Appearing(come)) AnnounceDisk("appear", *disk);
  for (const MountSeen& mount : MountsOnlyIn(after, before)) {
    Announce("mount", mount.name, mount.path);
  }
}

// Reads, amends and writes back the stored changes within one change of the machine. Only live
// entries can be changed; for others it throws. The entry keeps its id, and nothing is announced.
void ChangeByHand(std::uint64_t entry, const char* what, const std::string& key,
                  const Value& value) {
  machine::Change([&](Database& database) {
    auto rows = database.Run("SELECT changes FROM object WHERE id = ? AND live = 1", {entry});
    if (rows.empty()) throw std::runtime_error("no such entry");
    Value changes = FromJson(rows[0][0].asString());
    Value part = changes[what];
    part.set(key, value);
    changes.set(what, part);
    database.Run("UPDATE object SET changes = ? WHERE id = ?", {Json(changes), entry});
    // Without a new version, DrawIfMoved would go on returning the picture without this change.
    NextVersion(database);
  });
}

}  // namespace

Picture Assemble(State state, std::vector<Node> nodes, const Rows& rows) {
  Picture picture;
  picture.state = std::move(state);
  std::vector<Entry> entries(nodes.size());
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    Entry& entry = entries[i];
    static_cast<Node&>(entry) = std::move(nodes[i]);
    // Each node must have its row, found by key; `at` throws if one is missing.
    const Rows::Entry& row = rows.entries.at(entry.key);
    entry.id = row.id;
    entry.changes = row.changes;
    Override(entry.properties, entry.changes["property"]);
    if (!entry.medium) continue;
    entry.description = Describe(*entry.medium);
    // The description is made from the medium, not from the properties, so a changed property does
    // not show in it. Its own changes come last and win.
    Override(entry.description, entry.changes["description"]);
  }
  picture.entries = InTreeOrder(std::move(entries));
  // Only now are the places final, because InTreeOrder moves the entries.
  for (std::size_t i = 0; i < picture.entries.size(); ++i) {
    const Entry& entry = picture.entries[i];
    picture.byId_[entry.id] = i;
    // emplace keeps the first, so if several media share a name, ByName gives the one that stands
    // earliest in the tree.
    if (entry.medium) picture.byName_.emplace(entry.medium->name, i);
    // Read after the changes by hand: an altered "BSD Name" moves an entry in Showing, but not in
    // ByName.
    const Value& shown = entry.properties["BSD Name"];
    if (shown.exists()) picture.showing_[shown.asString()].push_back(i);
  }
  return picture;
}

PicturePtr Now() {
  static auto& copy = *new machine::Copy<PicturePtr>(DrawIfMoved);
  static const auto& nothing = *new PicturePtr(std::make_shared<const Picture>());
  const PicturePtr now = *copy.Get();
  // Callers never get null, but at the least an empty picture, in which lookups find nothing.
  return now ? now : nothing;
}

const Entry* Picture::ById(std::uint64_t id) const {
  auto found = byId_.find(id);
  return found == byId_.end() ? nullptr : &entries[found->second];
}

const Entry* Picture::ByName(const std::string& bsdName) const {
  auto found = byName_.find(bsdName);
  return found == byName_.end() ? nullptr : &entries[found->second];
}

std::vector<const Entry*> Picture::Showing(const std::string& bsdName) const {
  std::vector<const Entry*> found;
  const auto places = showing_.find(bsdName);
  if (places == showing_.end()) return found;
  for (const std::size_t place : places->second) found.push_back(&entries[place]);
  return found;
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
  // "/dev/rdisk3s1" loses 6 characters and "/dev/disk3s1" loses 5; both leave "disk3s1".
  if (name.rfind("/dev/", 0) == 0) name = name.substr(name.rfind("/dev/rdisk", 0) == 0 ? 6 : 5);
  if (const Entry* entry = ByName(name)) return entry;
  // An unmounted volume has an empty mount point, so an empty name would otherwise match the first
  // of them.
  if (disk.empty()) return nullptr;
  for (const Entry& entry : entries) {
    if (!entry.medium || !entry.medium->volume) continue;
    if (entry.medium->MountPoint() == disk) return &entry;
    // A system volume's id names its snapshot, which is what is mounted.
    const bool mounts = entry.medium->Mounts();
    // An entry that does not mount itself, though its volume's row has a mount point, is passed
    // over, and the search goes on to the one that does.
    if (entry.medium->volume->uuid == disk && (mounts || entry.medium->volume->mount.empty())) {
      return &entry;
    }
  }
  return nullptr;
}

const Entry* Picture::DiskOfNode(const std::string& node) const {
  // Bare names, mount points and UUIDs are refused here, although Find knows them; partitions and
  // volumes fall out by their level.
  const Entry* disk = node.rfind("/dev/", 0) == 0 ? Find(node) : nullptr;
  return disk && disk->medium->level == Medium::Disk ? disk : nullptr;
}

const Entry* Picture::MediumOf(const std::string& uuid) const {
  for (const Entry& entry : entries) {
    if (entry.medium && entry.medium->Mounts() && entry.medium->volume->uuid == uuid) return &entry;
  }
  return nullptr;
}

void Edit(const std::function<void(State&)>& edit) {
  machine::Change([&](Database& database) {
    PicturePtr before = Now();
    State next = before->state;
    edit(next);
    // Runs before the comparison, so a change of numbers alone also counts as a change.
    NumberDisks(before->state, next);
    // An edit that alters nothing writes nothing, announces nothing and keeps the version. If
    // `edit` throws, only the copy is lost.
    if (next == before->state) return;
    PicturePtr after = SaveAndDraw(database, *before, std::move(next));
    Tell(*before, *after);
    FollowWithFiles(before->state, after->state);
  });
}

// Knows only entries that have gone. For a live or unknown id, and when reading fails, the result
// is an empty PastEntry instead of an exception.
PastEntry Past(std::uint64_t id) try {
  PastEntry past;
  machine::ReadAsItStands([&](Database& database) {
    auto rows =
        database.Run("SELECT class, drive, properties FROM object WHERE id = ? AND live = 0", {id});
    if (rows.empty()) return;
    past = {id, rows[0][0].asString(), rows[0][1].asString(), FromJson(rows[0][2].asString())};
  });
  return past;
} catch (const std::exception&) {
  return {};
}

void ChangeProperty(std::uint64_t entry, const std::string& key, const Value& value) {
  ChangeByHand(entry, "property", key, value);
}

void ChangeDescription(std::uint64_t entry, const std::string& key, const Value& value) {
  ChangeByHand(entry, "description", key, value);
}

void SetHidden(const std::string& path, bool hidden) {
  machine::Change([&](Database& database) {
    // Hiding a path twice, or showing one that is not hidden, does no harm. The path is stored as
    // given, while IsHidden looks it up without closing slashes, so it must come without them.
    database.Run(
        hidden ? "INSERT OR IGNORE INTO hidden VALUES (?)" : "DELETE FROM hidden WHERE path = ?",
        {path});
    // Hidden paths are part of the picture, so it has to be drawn anew.
    NextVersion(database);
  });
}

}  // namespace mac::disks
