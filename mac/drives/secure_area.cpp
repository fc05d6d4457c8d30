#include "mac/drives/secure_area.h"

#include <algorithm>

#include "mac/drives/medium.h"
#include "mac/drives/proof.h"

// State: "area.version" (there is a valid image), "area.size" in bytes, of the last complete write;
// of the open transfer "link.transfer" ("write" or "read"), "link.size", "link.done"; "link.ended"
// once a write has ended.

namespace mac::drives {
namespace {

constexpr std::uint64_t kMiB = 1 << 20, kShownWithoutImage = 3 * kMiB;

}  // namespace

bool SecureArea::Valid(const Drive& drive) { return drive["area.version"].exists(); }

Bytes SecureArea::VersionRecord(const Drive& drive) {
  Bytes record = ToBytes(drive["area.version"]);
  record.resize(8);
  return record;
}

bool SecureArea::Shown(const Drive& drive) { return Valid(drive) && drive["area.size"].asUInt(); }

std::uint64_t SecureArea::ShownSectors(const Drive& drive) {
  return (Shown(drive) ? drive["area.size"].asUInt() : kShownWithoutImage) / 512;
}

void SecureArea::Configure(const Options& given, bool fresh) {
  if (!fresh && !given.count("area")) return;
  const std::uint64_t version = drive_.Number("area");
  if (!version) return drive_.Set("area.version", Value());
  Bytes record = {'V', 0, 0, 0, 0, 0, 0, 'V'};
  PutBig(&record[1], 4, version);
  drive_.Set("area.version", ToValue(record));
  if (!drive_["area.size"].asUInt()) drive_.Set("area.size", kShownWithoutImage);
}

void SecureArea::Control(const std::uint8_t* page, bool passwordSet) {
  switch (page[0]) {
    case 1: {
      const std::uint64_t flag = Little(page + 32, 4);
      Need(flag <= 1);
      return Begin(flag, Little(page + 16, 4) * kMiB, passwordSet);
    }
    case 2:
      return End();
    case 3:
      return Finish(Bytes(page + 48, page + 56));
  }
  throw Refused();
}

void SecureArea::Begin(bool write, std::uint64_t bytes, bool passwordSet) {
  drive_.Change([&] {
    if (write) {
      Need(!passwordSet);
      EmptySecureImage(drive_);
      drive_.Set("area.version", Value());
      drive_.Set("area.size", bytes ? Value() : Value(0));
      drive_.Set("link.ended", Value());
    } else {
      Need(drive_["area.size"].exists() && drive_["area.size"].asUInt() == bytes);
      if (WriteOpen()) drive_.Set("link.ended", true);  // it was complete
    }
    drive_.Set("link.transfer", write ? "write" : "read");
    drive_.Set("link.size", bytes);
    drive_.Set("link.done", 0);
  });
}

void SecureArea::End() {
  drive_.Change([&] {
    Need(drive_["link.transfer"].exists());
    if (WriteOpen()) {
      Need(Missing() == 0);
      drive_.Set("link.ended", true);
    }
    drive_.Set("link.transfer", Value());
  });
}

void SecureArea::Finish(const Bytes& versionRecord) {
  drive_.Change([&] {
    Need(drive_["link.ended"].asBool());
    drive_.Set("area.version", ToValue(versionRecord));
  });
}

bool SecureArea::WriteOpen() const { return drive_["link.transfer"].asString() == "write"; }

std::uint64_t SecureArea::Missing() const {
  return WriteOpen() ? drive_["link.size"].asUInt() - drive_["link.done"].asUInt() : 0;
}

void SecureArea::Write(const std::uint8_t* chunk, std::uint64_t length) {
  drive_.Change([&] {
    Need(WriteOpen() && length <= Missing());
    const std::uint64_t done = drive_["link.done"].asUInt();
    WriteSecureImage(drive_, done, chunk, length);
    drive_.Set("link.done", done + length);
    if (Missing() == 0) drive_.Set("area.size", done + length);
  });
}

void SecureArea::Write(const std::uint8_t* chunk, std::uint64_t length,
                       const std::uint8_t* digest) {
  drive_.Change([&] {
    const Bytes challenge = ToBytes(drive_["link.challenge"]);
    Need(!challenge.empty());
    const Bytes right = AreaDigest(challenge);
    Need(std::equal(right.begin(), right.end(), digest));
    Write(chunk, length);
    drive_.Set("link.challenge", Value());
  });
}

Bytes SecureArea::Challenge() {
  const Bytes challenge = Random(32);
  drive_.Change([&] { drive_.Set("link.challenge", ToValue(challenge)); });
  return challenge;
}

Bytes SecureArea::Read() {
  Bytes data;
  drive_.Change([&] {
    const std::uint64_t done = drive_["link.done"].asUInt(), size = drive_["link.size"].asUInt();
    Need(drive_["link.transfer"].asString() == "read" && done < size);
    data.resize(std::min<std::uint64_t>(kReadBack, size - done));
    ReadSecureImage(drive_, done, data.data(), data.size());
    drive_.Set("link.done", done + data.size());
  });
  return data;
}

}  // namespace mac::drives
