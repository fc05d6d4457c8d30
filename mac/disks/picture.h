// The machine's registry and disks as they are now, in memory, and the one way to change them.
//
// A picture never changes: whoever holds one can look at it as long as it likes. Looking for the
// present one costs next to nothing while nothing has changed.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "mac/disks/tree.h"

namespace mac::disks {

struct Entry : Node {  // a live entry of the registry; properties as changed by hand
  std::uint64_t id = 0;
  std::size_t parentPlace = 0;        // in Picture::entries; the top's own
  std::vector<std::size_t> children;  // as they were created
  std::size_t end = 0;                // behind its last descendant
  Value description;                  // of a medium
  Value changes;                      // made by hand
};

class Picture {
 public:
  std::int64_t version = 0;
  State state;
  std::vector<Entry> entries;    // in tree order
  std::set<std::string> hidden;  // paths that carry the hidden flag
  std::uint64_t lastId = 0;      // the highest that any entry has had

  const Entry* ById(std::uint64_t id) const;  // null: not live
  const Entry* ByName(const std::string& bsdName) const;
  std::vector<const Entry*> Showing(const std::string& bsdName) const;  // as their property
  // By unit and number; without the second entry of a shared container disk.
  std::vector<const Entry*> Media() const;
  // BSD name, "/dev/" or "/dev/r" before it, mount point, or volume UUID; null: no such medium.
  const Entry* Find(const std::string& disk) const;
  // "/dev/disk3" or "/dev/rdisk3", which only a drive's own whole disk has; null: no such node.
  const Entry* DiskOfNode(const std::string& node) const;
  const Entry* MediumOf(const std::string& uuid) const;  // the one that mounts it; null: not shown

  Picture() = default;
  Picture(Picture&&) = default;  // a copy's entries would point into the original

 private:
  friend Picture Assemble(State, std::vector<Node>, const struct Rows&);
  std::unordered_map<std::uint64_t, std::size_t> byId_;
  std::unordered_map<std::string, std::size_t> byName_;
  std::unordered_map<std::string, std::vector<std::size_t>> showing_;
};

using PicturePtr = std::shared_ptr<const Picture>;
PicturePtr Now();

// Edits the state in one change. What follows from the edit follows by itself: entries and media
// that come and go, volume folders, boot sectors, and all events, in their order. An exception
// leaves everything as it was.
void Edit(const std::function<void(State&)>& edit);

// The same for what people change by hand: properties and description keys of live entries. They
// hold until the entry goes. A Missing value removes the key.
void ChangeProperty(std::uint64_t entry, const std::string& key, const Value&);
void ChangeDescription(std::uint64_t entry, const std::string& key, const Value&);
void SetHidden(const std::string& path, bool hidden);

// A terminated entry still answers for good. Missing id: 0.
struct PastEntry {
  std::uint64_t id = 0;
  std::string className, drive;
  Value properties;
};
PastEntry Past(std::uint64_t id);

}  // namespace mac::disks
