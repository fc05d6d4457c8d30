/*
 * Keeps each drive's areas in image files and moves sectors and bytes in and out of them.
 * ReadSectors and WriteSectors cut a transfer at the first damaged sector, move what comes before
 * it through the cached Image, and add to the counters; a write also takes the sectors it reached
 * off the `bad` list. GiveSectors and Kind::Read build on ReadSectors, the latter turning byte
 * offsets into sectors. The secure area has an image of its own, without damage or counters.
 */
#include "mac/drives/medium.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <map>
#include <mutex>
#include <stdexcept>

#include "mac/disks/state.h"
#include "mac/drives/secure_area.h"
#include "mac/drives/trace.h"
#include "mac/machine/files.h"

namespace mac::drives {
namespace {

// A file of a drive; what lies behind its end reads as zeros.
class Image {
 public:
  explicit Image(const std::string& path)
      : file_(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666)) {
    if (!file_) throw std::runtime_error("cannot open " + path);
  }

  // pread may return less than asked, so the loop goes on until the length is used up or nothing
  // more comes; zeros then fill whatever is left.
  void Read(std::uint64_t offset, std::uint8_t* data, std::uint64_t length) const {
    while (length) {
      const ssize_t got = pread(file_.Number(), data, length, offset);
      if (got < 0 && errno == EINTR) continue;
      if (got <= 0) break;
      data += got, offset += got, length -= got;
    }
    std::memset(data, 0, length);
  }
  void Write(std::uint64_t offset, const std::uint8_t* data, std::uint64_t length) const {
    while (length) {
      const ssize_t put = pwrite(file_.Number(), data, length, offset);
      if (put < 0 && errno == EINTR) continue;
      if (put <= 0) throw std::runtime_error("a drive's image cannot be written");
      data += put, offset += put, length -= put;
    }
  }
  void Empty() const {
    // Truncating keeps the same file, so the descriptor cached by ImageOf stays good.
    if (ftruncate(file_.Number(), 0) != 0) throw std::runtime_error("an image cannot be emptied");
  }

 private:
  const machine::Descriptor file_;
};

// Open as long as this process runs: a drive is read too often to open it each time.
const Image& ImageOf(const std::string& path) {
  // Neither object is ever destroyed, so both still work while the process exits. Elements of a
  // map do not move, so the reference outlasts the lock.
  static std::mutex& mutex = *new std::mutex;
  static auto& images = *new std::map<std::string, Image>;
  std::lock_guard lock(mutex);
  return images.try_emplace(path, path).first->second;
}
const Image& UserImage(const Drive& drive) { return ImageOf(DriveFile(drive, "img")); }
const Image& SecureImage(const Drive& drive) { return ImageOf(DriveFile(drive, "secure.img")); }

// Sectors such as "1000,2000-2010".
struct Range {
  std::uint64_t first, last;
};
std::vector<Range> Ranges(const std::string& text) {
  const auto sector = [](const std::string& digits) -> std::uint64_t {
    return machine::Number(digits);
  };
  std::vector<Range> ranges;
  for (std::size_t at = 0, end; at < text.size(); at = end + 1) {
    end = std::min(text.find(',', at), text.size());
    const std::string item = text.substr(at, end - at);
    const std::size_t dash = item.find('-');  // without one the last sector is the first
    // Without a dash, npos + 1 is 0 and the whole item is parsed again: "1000" gives 1000 to 1000.
    // For "2000-2010" the first number relies on parsing that stops at the dash.
    ranges.push_back({sector(item), sector(item.substr(dash + 1))});
  }
  return ranges;
}

// How many of the sectors come before the first damaged one.
std::uint64_t Sound(const Drive& drive, const std::string& option, std::uint64_t first,
                    std::uint64_t count) {
  // Each hit shrinks the window that later ranges are compared with, so the list needs no order.
  // With first 1995, count 10 and damage at 2000-2010, 5 sectors remain; damage at the first
  // sector gives 0.
  for (const Range& bad : Ranges(drive.Option(option))) {
    if (bad.last >= first && bad.first < first + count) {
      count = std::max(bad.first, first) - first;
    }
  }
  return count;
}

// Written sectors are sound again.
void Cure(Drive& drive, std::uint64_t first, std::uint64_t count) {
  if (Sound(drive, "bad", first, count) == count) return;
  drive.Change([&] {
    std::string rest;
    const auto keep = [&](std::uint64_t from, std::uint64_t end) {
      if (from >= end) return;
      rest += (rest.empty() ? "" : ",") + std::to_string(from) + "-" + std::to_string(end - 1);
    };
    for (const Range& bad : Ranges(drive.Option("bad"))) {
      // What lies before and after the written sectors stays damaged: writing 2003 and 2004 into
      // "2000-2010" leaves "2000-2002,2005-2010". A range that the write misses passes whole
      // through one of the two calls.
      keep(bad.first, std::min(bad.last + 1, first));
      keep(std::max(bad.first, first + count), bad.last + 1);
    }
    drive.SetOption("bad", rest);
  });
}

bool TooLong(const Drive& drive, std::uint64_t sectors) {
  return machine::Fault("drive.limit", {drive.Name()},
                        [&](const Options& fault) {
                          return sectors >
                                 static_cast<std::uint64_t>(machine::Number(fault, "sectors"));
                        })
      .has_value();
}

}  // namespace

std::string DriveFile(const Drive& drive, const std::string& suffix) {
  return machine::Folder() + "/disks/" + drive.Name() + "." + suffix;
}

std::uint64_t ReadSectors(Drive& drive, std::uint64_t first, std::uint64_t count,
                          std::uint8_t* data) {
  if (TooLong(drive, count)) return 0;
  // `badKept` stops reads just as `bad` does, but Cure never shortens it.
  count = std::min(Sound(drive, "bad", first, count), Sound(drive, "badKept", first, count));
  const std::uint64_t size = drive.SectorSize();
  UserImage(drive).Read(first * size, data, count * size);
  // The amount is in units of 512 bytes, so one sector of 4096 adds 8.
  Count(drive.Name(), {count * size / 512, 0, 1, 0});
  return count;
}

std::uint64_t WriteSectors(Drive& drive, std::uint64_t first, std::uint64_t count,
                           const std::uint8_t* data) {
  if (TooLong(drive, count)) return 0;
  count = Sound(drive, "badWrite", first, count);
  const std::uint64_t size = drive.SectorSize();
  UserImage(drive).Write(first * size, data, count * size);
  // Comes after the write, so that a write that throws leaves the damage listed.
  Cure(drive, first, count);
  Count(drive.Name(), {0, count * size / 512, 0, 1});
  return count;
}

std::uint64_t GiveSectors(Drive& drive, std::uint64_t first, std::uint64_t count,
                          const Transfer& transfer) {
  const std::uint64_t size = drive.SectorSize();
  if (std::uint8_t* room = transfer.Room(count * size)) {
    return ReadSectors(drive, first, count, room);
  }
  // With too little room all sectors are read even so, and damage and counters act as for the full
  // command; Give then cuts the data.
  Bytes data(count * size);
  const std::uint64_t moved = ReadSectors(drive, first, count, data.data());
  data.resize(moved * size);
  transfer.Give(data);
  return moved;
}

void EraseUserData(Drive& drive) {
  UserImage(drive).Empty();
  disks::Blank(drive.Name());
}

void ReadSecureImage(const Drive& drive, std::uint64_t offset, void* data, std::uint64_t length) {
  SecureImage(drive).Read(offset, static_cast<std::uint8_t*>(data), length);
}

void WriteSecureImage(const Drive& drive, std::uint64_t offset, const void* data,
                      std::uint64_t length) {
  SecureImage(drive).Write(offset, static_cast<const std::uint8_t*>(data), length);
}

void EmptySecureImage(const Drive& drive) { SecureImage(drive).Empty(); }

// A raw read may begin and end anywhere; damage counts by whole sectors.
std::int64_t Kind::Read(Drive& drive, std::uint64_t offset, void* data,
                        std::uint64_t length) const {
  const std::string area = drive["link.area"].asString();
  const bool user = area == disks::kUserArea;
  const std::uint64_t end =
      512 * (user ? drive.Number("sectors") : SecureArea::ShownSectors(drive));
  if (offset >= end) return 0;
  length = std::min(length, end - offset);
  if (area == disks::kSecureArea) {
    ReadSecureImage(drive, offset, data, length);
    return length;
  }
  if (!user) {
    std::memset(data, 0, length);
    return length;
  }
  if (Locked(drive)) return -EACCES;
  auto* bytes = static_cast<std::uint8_t*>(data);
  const std::uint64_t size = drive.SectorSize(), first = offset / size, before = offset % size;
  // Rounds up to whole sectors. With sectors of 512, offset 700 and length 1000, `before` is 188
  // and `count` is 3. `whole` cannot be true unless `before` is 0, so a direct read into the
  // caller's memory starts at a sector.
  const std::uint64_t count = (before + length + size - 1) / size;
  const bool whole = length == count * size;
  Bytes sectors(whole ? 0 : count * size);
  const std::uint64_t sound =
      ReadSectors(drive, first, count, whole ? bytes : sectors.data()) * size;
  // Damage before the first wanted byte is an error; later damage shortens the read. In the
  // example, with sector 3 damaged, 1024 sound bytes less 188 leave 836. An empty read must not
  // fail, hence the test of `length`.
  if (length && sound <= before) return -EIO;
  length = std::min(length, sound - before);
  if (!whole) std::copy_n(&sectors[before], length, bytes);
  return length;
}

}  // namespace mac::drives
