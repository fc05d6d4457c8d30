#include "mac/drives/security.h"

#include <algorithm>

#include "mac/drives/medium.h"
#include "mac/drives/proof.h"

namespace mac::drives {
namespace {

constexpr std::size_t kName = 128, kPassword = 32;

Bytes Padded(const std::string& text, std::size_t length) {
  Bytes bytes(text.begin(), text.end());
  bytes.resize(length);
  return bytes;
}

}  // namespace

bool IsSerial(const Drive& drive, const std::uint8_t* serial) {
  std::string own = drive.Option("serial");
  own.resize(20, ' ');
  return std::equal(own.begin(), own.end(), serial);
}

Security::Mode Security::ModeOf(const Drive& drive) {
  return static_cast<Mode>(drive["security.mode"].asInt());
}

Bytes Security::NameOf(const Drive& drive) {
  Bytes name = ToBytes(drive["security.name"]);
  name.resize(kName);
  return name;
}

void Security::Configure(const Options& given, bool fresh) {
  if (fresh || given.count("mode")) drive_.Set("security.mode", drive_.Number("mode"));
  if (fresh || given.count("password")) {
    drive_.Set("security.password", ToValue(Padded(drive_.Option("password"), kPassword)));
  }
  if (fresh || given.count("name")) {
    drive_.Set("security.name", ToValue(Padded(drive_.Option("name"), kName)));
  }
}

void Security::PowerLost() {
  if (ModeOf(drive_) == Unlocked) SetMode(Locked);
}

void Security::Prove(const Proof& proof) const {
  Need(ModeOf(drive_) >= Unlocked && proof(ToBytes(drive_["security.password"])));
}

void Security::SetMode(Mode mode) { drive_.Set("security.mode", static_cast<int>(mode)); }

void Security::Keep(Mode mode, const std::uint8_t* password) {
  const Bytes bytes(password, password + kPassword);
  Need(bytes != Bytes(kPassword));  // nobody could present it again
  drive_.Set("security.password", ToValue(bytes));
  SetMode(mode);
}

void Security::SetUpName(const std::uint8_t* name) {
  drive_.Change([&] {
    Need(ModeOf(drive_) == NotSetUp);
    drive_.Set("security.name", ToValue(Bytes(name, name + kName)));
    SetMode(NoPassword);
  });
}

void Security::SetName(const std::uint8_t* name, const Proof& proof) {
  drive_.Change([&] {
    Need(ModeOf(drive_) == NoPassword || ModeOf(drive_) == Unlocked);
    if (ModeOf(drive_) == Unlocked) Prove(proof);
    drive_.Set("security.name", ToValue(Bytes(name, name + kName)));
  });
}

void Security::SetPassword(const std::uint8_t* password) {
  drive_.Change([&] {
    Need(ModeOf(drive_) <= NoPassword);
    Keep(Unlocked, password);
  });
}

void Security::ChangePassword(const Proof& proof, const std::uint8_t* password) {
  drive_.Change([&] {
    Need(ModeOf(drive_) == Unlocked);
    Prove(proof);
    Keep(Unlocked, password);
  });
}

void Security::RemovePassword(const Proof& proof) {
  drive_.Change([&] {
    Need(ModeOf(drive_) == Unlocked);
    Prove(proof);
    drive_.Set("security.password", Value());
    SetMode(NoPassword);
  });
}

void Security::Validate(const Proof& proof) {
  drive_.Change([&] { Prove(proof); });
}

void Security::Unlock(const Proof& proof) {
  drive_.Change([&] {
    Prove(proof);
    SetMode(Unlocked);
  });
}

void Security::FactoryReset() {
  drive_.Change([&] {
    drive_.Set("security.password", Value());
    drive_.Set("security.name", Value());
    SetMode(NotSetUp);
    EraseUserData(drive_);
  });
}

void Security::FactoryReset(const std::uint8_t* serial, const std::uint8_t* number) {
  drive_.Change([&] {
    const Bytes drawn = ToBytes(drive_["link.number"]);
    Need(!drawn.empty() && std::equal(drawn.begin(), drawn.end(), number) &&
         IsSerial(drive_, serial));
    drive_.Set("link.number", Value());
    FactoryReset();
  });
}

Bytes Security::RandomNumber() {
  const Bytes number = Random(8);
  drive_.Change([&] { drive_.Set("link.number", ToValue(number)); });
  return number;
}

}  // namespace mac::drives
