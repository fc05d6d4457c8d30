// The maker's SD cards and flash drives: they watch raw reads, and certain series of them are
// commands.
//
// State: "power.mode" (the health mode), "power.series" (reads that fit each series),
// "link.challenge" (its bytes so far), "power.exit" (reads that fit the run that ends the mode).

#include <algorithm>
#include <array>
#include <cstring>

#include "Dev/Foun/ProductData/cards.h"
#include "mac/drives/medium.h"
#include "mac/drives/proof.h"

namespace mac::drives {
namespace {

constexpr std::uint64_t kSector = 512;
constexpr char kEntered[] = "ENTERED ORVENDA CARD HEALTH REPORT MODE";
constexpr std::uint64_t kControllerQuestion = 0x544EE0;
constexpr std::uint64_t kChallengeFirst = 0x800020, kChallengeLast = 0x9FFFBF;
constexpr std::int64_t kExitRun = 20;

// Sector numbers that lead into the health mode when they are read in a row.
struct Series {
  char name;
  std::array<std::uint64_t, 4> sectors;
};
constexpr Series kSeries[] = {{'A', {0x123456, 0x654321, 0x321564, 0x123456}},
                              {'B', {0x123420, 0x654340, 0x321560, 0x523480}}};

Bytes Text(const std::string& text) { return Bytes(text.begin(), text.end()); }

// Whether this read is the last of a series that the card knows.
bool EndsSeries(Drive& drive, std::uint64_t sector) {
  const std::string known = drive.Option("series");
  Value fitting = Value::array();
  bool ended = false;
  for (const Series& series : kSeries) {
    std::size_t place = drive["power.series"][fitting.size()].asUInt();
    if (known.find(series.name) == known.npos) {
      place = 0;
    } else if (sector == series.sectors[place]) {
      ++place;
    } else {
      place = sector == series.sectors[0];
    }
    if (place == series.sectors.size()) {
      ended = true;
      place = 0;
    }
    fitting.add(place);
  }
  drive.Set("power.series", fitting == Value::array({0, 0}) ? Value() : fitting);
  return ended;
}

// Two bytes of a challenge travel in each sector number; the read of the last two returns the
// answer.
std::optional<Bytes> ChallengeAnswer(Drive& drive, std::uint64_t sector) {
  Bytes challenge = ToBytes(drive["link.challenge"]);
  if (sector >= kChallengeFirst && sector <= kChallengeLast) {
    drive.Set("link.challenge", Value::data(""));
    return {};
  }
  if (!drive["link.challenge"].exists()) return {};
  const std::uint64_t next = 6 + challenge.size() / 2;
  if (sector >> 21 != next || sector & 0x1F) {
    drive.Set("link.challenge", Value());
    return {};
  }
  challenge.push_back(static_cast<std::uint8_t>(sector >> 5));
  challenge.push_back(static_cast<std::uint8_t>(sector >> 13));
  const bool whole = challenge.size() == 32;
  drive.Set("link.challenge", whole ? Value() : ToValue(challenge));
  if (!whole) return {};
  return GenuineAnswer(drive, challenge);
}

// Whether this read is the last of the run that ends the health mode: byte offsets whose two top
// bits go round from 2.
bool EndsMode(Drive& drive, std::uint64_t offset) {
  const std::int64_t run = drive["power.exit"].asInt();
  const bool counts = offset >> 32 == 0 && (offset & 0x3FFF) == 0;
  const std::int64_t top = offset >> 30;
  const std::int64_t now = !counts ? 0 : top == (run + 2) % 4 ? run + 1 : top == 2;
  drive.Set("power.exit", now ? Value(now) : Value());
  return now == kExitRun;
}

Bytes HealthRecord(const Drive& drive) {
  Bytes record(kSector);
  const std::uint32_t signature = FaultOf(drive, "drive.card", "signature")
                                      ? ~product::kCardSignature
                                      : product::kCardSignature;
  PutLittle(&record[0], 4, signature);
  PutLittle(&record[128], 4, signature);
  PutLittle(&record[12], 4, drive.Digits("date"));
  PutLittle(&record[20], 4, 100);
  PutText(&record[64], 16, drive.Option("serial"));
  PutText(&record[71], 1, drive.Option("patch"));
  PutText(&record[76], 1, drive.Option("code"));
  return record;
}

// What a command among the reads returns; none: the read is one of user data.
std::optional<Bytes> Answer(Drive& drive, std::uint64_t offset) {
  const std::uint64_t sector = offset / kSector;
  if (EndsSeries(drive, sector) && !FaultOf(drive, "drive.card", "deaf")) {
    drive.Set("power.mode", true);
    drive.Set("power.exit", Value());
    drive.Set("link.challenge", Value());
    Bytes text = Text(kEntered);
    text.push_back(0);
    return text;
  }
  if (!drive["power.mode"].asBool()) return {};
  if (EndsMode(drive, offset)) {
    for (const char* key : {"power.mode", "power.exit", "link.challenge"}) drive.Set(key, Value());
  }
  if (const auto answer = ChallengeAnswer(drive, sector)) return answer;
  if (sector == kControllerQuestion)
    return Bytes{static_cast<std::uint8_t>(drive.Number("controller"))};
  return HealthRecord(drive);
}

class Card : public Kind {
 public:
  explicit Card(Options defaults) : defaults_(std::move(defaults)) {}

  Options Defaults(const Options&) const override { return defaults_; }

  void Describe(const Drive& drive, Value& report) const override {
    report.set("health", drive["power.mode"].asBool());
  }

  std::int64_t Read(Drive& drive, std::uint64_t offset, void* data,
                    std::uint64_t length) const override {
    if (length == kSector && offset % kSector == 0 && IsCommand(drive, offset / kSector)) {
      std::optional<Bytes> answer;
      try {
        drive.Change([&] { answer = Answer(drive, offset); });
      } catch (const Refused&) {
        answer = Bytes();
      }
      if (answer) return Give(*answer, data, length);
    } else if (drive["power.mode"].asBool()) {
      return Give(HealthRecord(drive), data, length);
    }
    const std::int64_t read = Kind::Read(drive, offset, data, length);
    const std::uint64_t end = drive.Number("sectors") * kSector;
    if (read < 0 || offset + read < end) return read;
    std::memset(static_cast<std::uint8_t*>(data) + read, 0, length - read);  // behind the end
    return length;
  }

 private:
  // Outside the mode and all series nothing moves, and nothing is written.
  static bool IsCommand(const Drive& drive, std::uint64_t sector) {
    if (drive["power.mode"].asBool() || drive["power.series"].exists()) return true;
    return std::any_of(std::begin(kSeries), std::end(kSeries),
                       [&](const Series& series) { return series.sectors[0] == sector; });
  }

  // The whole length, with zeros behind.
  static std::int64_t Give(const Bytes& bytes, void* data, std::uint64_t length) {
    const std::size_t used = std::min<std::uint64_t>(bytes.size(), length);
    auto* end = std::copy_n(bytes.begin(), used, static_cast<std::uint8_t*>(data));
    std::fill_n(end, length - used, 0);
    return length;
  }

  const Options defaults_;
};

Options With(Options options, const std::string& key, const std::string& text) {
  options[key] = text;
  return options;
}

const KindEntry kCard("card", std::make_unique<Card>(IdentityOf("sd-card")));
const KindEntry kFlash("flash",
                       std::make_unique<Card>(With(IdentityOf("flash"), "controller", "0xB3")));

}  // namespace
}  // namespace mac::drives
