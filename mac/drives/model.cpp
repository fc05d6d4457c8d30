/*
 * Loads a drive's options and state, answers questions about them, and writes changes back to the
 * table `model`. A Drive holds a shared, constant Row: Change fetches the current one, lets its
 * effect replace it through Set, SetOption and ForgetOption, and stores the result if it differs.
 * Complete works out the defaults anew for each such row, asking the drive's kind, which KindEntry
 * has put into the table of kinds. Transfer guards the caller's buffer by direction and length,
 * and the fault lookups narrow the machine's faults to one drive.
 */
#include "mac/drives/model.h"

#include <openssl/sha.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>
#include <mutex>
#include <stdexcept>

#include "mac/drives/options.h"
#include "mac/machine/copy.h"

namespace mac::drives {
namespace {

// Made on first use, because KindEntry objects in different source files are constructed in no
// fixed order among the files.
std::map<std::string, std::unique_ptr<Kind>>& Kinds() {
  static std::map<std::string, std::unique_ptr<Kind>> kinds;
  return kinds;
}

const Kind* KindOf(const Value& state) {
  const auto kind = Kinds().find(state["kind"].asString());
  return kind == Kinds().end() ? nullptr : kind->second.get();
}

// The first digits of a SHA-256 of drive and purpose.
std::array<std::uint8_t, SHA256_DIGEST_LENGTH> Digest(const std::string& drive,
                                                      const std::string& purpose) {
  const std::string text = purpose + ' ' + drive;
  std::array<std::uint8_t, SHA256_DIGEST_LENGTH> digest;
  SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest.data());
  return digest;
}

// Capital letters and digits, always the same for one drive and purpose.
std::string MadeText(const std::string& drive, const std::string& purpose, std::size_t length) {
  static constexpr char kLetters[] = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";  // 32, none mistaken
  const auto digest = Digest(drive, purpose);
  std::string text;
  // 32 letters divide the 256 values of a byte evenly; a byte of 65 gives 65 % 32 = 1, so B.
  // Beyond 32 letters the digest repeats.
  for (std::size_t i = 0; i < length; ++i) text += kLetters[digest[i % digest.size()] % 32];
  return text;
}

// `match` of a fault: the beginning of a command in hexadecimal digits.
bool Begins(const Options& fault, const Bytes& command) {
  // A fault without `match` fits every command; a `match` longer than the command does not fit. It
  // may be written in small letters, since that side is raised to capitals.
  const auto match = fault.find("match");
  if (match == fault.end()) return true;
  const std::string digits = Hex(command.data(), command.size());
  return match->second.size() <= digits.size() &&
         std::equal(match->second.begin(), match->second.end(), digits.begin(),
                    [](unsigned char a, unsigned char b) { return std::toupper(a) == b; });
}

}  // namespace

// A short answer leaves the rest of the caller's buffer as it was, and a wrong direction is passed
// over in silence, where Take would throw.
void Transfer::Give(const Bytes& bytes) const {
  if (direction_ == 2)
    std::copy_n(bytes.begin(), std::min<std::size_t>(length_, bytes.size()), data_);
}

const std::uint8_t* Transfer::Take(std::uint64_t length) const {
  if (direction_ != 1 || length_ < length) throw Refused();
  return data_;
}

std::uint8_t* Transfer::Room(std::uint64_t length) const {
  return direction_ == 2 && length_ >= length ? data_ : nullptr;
}

KindEntry::KindEntry(const std::string& name, std::unique_ptr<Kind> kind) {
  Kinds()[name] = std::move(kind);
}

Drive::Row Drive::Complete(Options options, Value state) {
  const Kind* kind = KindOf(state);
  // Must come before `options` is moved away below.
  Options defaults = kind ? kind->Defaults(options) : Options();
  return {std::move(options), std::move(state), std::move(defaults)};
}

Drive::RowPtr Drive::Find(const std::string& name) {
  using Copy = machine::Copy<Row>;
  static std::mutex& mutex = *new std::mutex;
  static auto& copies = *new std::map<std::string, Copy>;
  const auto read = [name](machine::Database& database) {
    const auto rows = database.Run("SELECT options, state FROM model WHERE drive = ?", {name});
    if (rows.empty()) return Complete({}, Value::dictionary());
    return Complete(machine::ToOptions(machine::FromJson(rows[0][0].asString())),
                    machine::FromJson(rows[0][1].asString()));
  };
  std::unique_lock<std::mutex> lock(mutex);
  Copy& copy = copies.try_emplace(name, read).first->second;
  // The lock guards the map alone; Get runs outside it, so reading one drive's row does not hold
  // up the lookup of another.
  lock.unlock();
  return copy.Get();
}

Drive::Drive(const std::string& name) : name_(name), row_(Find(name)) {}

bool Drive::Here() const { return State()["link.area"].exists(); }

const Kind& Drive::Kin() const {
  const Kind* kind = KindOf(State());
  if (!kind) throw std::runtime_error("no such kind of drive: " + name_);
  return *kind;
}

std::string Drive::Option(const std::string& key) const {
  for (const Options* options : {&row_->options, &row_->defaults}) {
    const auto found = options->find(key);
    // An option set to an empty text counts as found and hides the defaults.
    if (found != options->end()) return found->second;
  }
  if (key == "serial") return MadeText(name_, key, 20);
  if (key == "msid" || key == "psid") return MadeText(name_, key, 32);
  const std::string* common = CommonDefault(key);
  return common ? *common : "";
}

std::int64_t Drive::Number(const std::string& key) const { return machine::Number(Option(key)); }

std::uint64_t Drive::Digits(const std::string& key) const {
  return std::strtoull(Option(key).c_str(), nullptr, 16);
}

void Drive::Change(const std::function<void()>& effect) {
  // An inner change joins the outer one, which alone stores the row and restores it on an
  // exception.
  if (changing_) return effect();
  const RowPtr before = row_;
  changing_ = true;
  try {
    machine::Change([&](machine::Database& database) {
      // The row is fetched anew, since it may have changed after this drive was loaded. `found`
      // keeps it for the comparison, while the effect puts new rows into `row_`.
      const RowPtr found = row_ = Find(name_);
      effect();
      if (Given() == found->options && State() == found->state) return;
      database.Run("INSERT OR REPLACE INTO model (drive, options, state) VALUES (?, ?, ?)",
                   {name_, machine::Json(machine::ToValue(Given())), machine::Json(State())});
    });
  } catch (...) {
    row_ = before;
    changing_ = false;
    throw;
  }
  changing_ = false;
}

void Drive::Set(const std::string& key, Value value) {
  // Works on a copy, as other Drive objects may share the row.
  Value state = State();
  if (value.exists()) {
    state.set(key, std::move(value));
  } else {
    auto members = std::move(state).members();
    members.erase(key);
    state = Value::dictionary(std::move(members));
  }
  row_ = std::make_shared<const Row>(Complete(Given(), std::move(state)));
}

void Drive::SetOption(const std::string& key, const std::string& text) {
  Options options = Given();
  options[key] = text;
  row_ = std::make_shared<const Row>(Complete(std::move(options), State()));
}

void Drive::ForgetOption(const std::string& key) {
  Options options = Given();
  options.erase(key);
  row_ = std::make_shared<const Row>(Complete(std::move(options), State()));
}

std::uint64_t Drive::SectorSize() const { return Number("sectorSize") == 4096 ? 4096 : 512; }

// The option counts units of 512 bytes: 8000 of them are 1000 sectors of 4096. A remainder is
// dropped, so 8001 gives 1000 too.
std::uint64_t Drive::Sectors() const { return Number("sectors") * 512 / SectorSize(); }

std::optional<Options> Fault(const Drive& drive, const std::string& point, const Bytes& command,
                             const std::function<bool(const Options&)>& fits) {
  return machine::Fault(point, {drive.Name()}, [&](const Options& fault) {
    return Begins(fault, command) && (!fits || fits(fault));
  });
}

std::optional<Options> FaultOf(const Drive& drive, const std::string& point, const std::string& key,
                               const std::string& value) {
  return machine::Fault(point, {drive.Name()}, [&](const Options& fault) {
    const auto found = fault.find(key);
    return found != fault.end() && (value.empty() || found->second == value);
  });
}

std::uint64_t WorldWideName(const std::string& drive) {
  // The top four bits are fixed at 3 and the rest comes from the digest: a first byte of 0xAB
  // becomes 0x3B.
  return (Big(Digest(drive, "name").data(), 8) & 0x0FFFFFFFFFFFFFFF) | 0x3000000000000000;
}

}  // namespace mac::drives
