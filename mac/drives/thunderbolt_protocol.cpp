#include "mac/drives/thunderbolt_protocol.h"

#include <algorithm>

#include "mac/drives/nvme.h"
#include "mac/drives/nvme_pages.h"
#include "mac/drives/proof.h"
#include "mac/drives/secure_area.h"
#include "mac/drives/security.h"
#include "mac/drives/thunderbolt_key.h"

namespace mac::drives {

namespace {

constexpr std::size_t kPage = 512, kPassword = 32, kChallenge = 32, kAreaChunk = 32768;
constexpr char kChallengeState[] = "link.passwordChallenge";

// The passwords that a cipher holds, `count` of them, one behind the other. The last challenge must
// stand behind them, and is used up.
Bytes Passwords(Drive& drive, const std::uint8_t* cipher, std::size_t count) {
  Bytes challenge;
  drive.Change([&] {
    challenge = ToBytes(drive[kChallengeState]);
    drive.Set(kChallengeState, Value());
  });
  Bytes plain = Decipher(drive, cipher);
  if (challenge.empty() || plain.size() != count * kPassword + kChallenge ||
      !std::equal(challenge.begin(), challenge.end(), plain.begin() + count * kPassword))
    throw Refused();
  plain.resize(count * kPassword);
  return plain;
}

Security::Proof ByPassword(const Bytes& passwords) {
  return [=](const Bytes& own) { return std::equal(own.begin(), own.end(), passwords.begin()); };
}

void SetUp(Drive& drive, std::uint8_t* page) {
  enum { kName = 1, kSetPassword = 2 };
  if (page[0] == kName) return Security(drive).SetUpName(page + 16);
  if (page[0] != kSetPassword) throw Refused();
  Security(drive).SetPassword(Passwords(drive, page + 16, 1).data());
}

void Change(Drive& drive, std::uint8_t* page) {
  enum { kChange = 5, kRemove = 6, kName = 9 };
  Security security(drive);
  if (page[0] == kChange) {
    const Bytes passwords = Passwords(drive, page + 16, 2);
    security.ChangePassword(ByPassword(passwords), &passwords[kPassword]);
  } else if (page[0] == kRemove) {
    security.RemovePassword(ByPassword(Passwords(drive, page + 16, 1)));
  } else if (page[0] == kName) {
    const bool proven = Security::ModeOf(drive) == Security::Unlocked;
    const Bytes password = proven ? Passwords(drive, page + 160, 1) : Bytes();
    security.SetName(page + 16, ByPassword(password));
  } else {
    throw Refused();
  }
}

void Unlock(Drive& drive, std::uint8_t* page) {
  Security(drive).Unlock(ByPassword(Passwords(drive, page + 32, 1)));
}

void Validate(Drive& drive, std::uint8_t* page) {
  Security(drive).Validate(ByPassword(Passwords(drive, page + 32, 1)));
}

void Reset(Drive& drive, std::uint8_t* page) {
  enum { kWithoutKey = 1, kWithKey = 2 };
  if (page[0] == kWithoutKey) return Security(drive).FactoryReset();
  if (page[0] != kWithKey) throw Refused();
  Security(drive).FactoryReset(page + 16, page + 64);
}

void ControlArea(Drive& drive, std::uint8_t* page) {
  SecureArea(drive).Control(page, Security::ModeOf(drive) >= Security::Unlocked);
}

void WriteArea(Drive& drive, std::uint8_t* data) {
  SecureArea(drive).Write(data, kAreaChunk, data + kAreaChunk);
}

void Put(const Bytes& bytes, std::uint8_t* at) { std::copy(bytes.begin(), bytes.end(), at); }

void ReadArea(Drive& drive, std::uint8_t* data) { Put(SecureArea(drive).Read(), data); }
void TellName(Drive& drive, std::uint8_t* page) { Put(Security::NameOf(drive), page + 16); }
void TellNumber(Drive& drive, std::uint8_t* page) { Put(Security(drive).RandomNumber(), page); }
void TellAreaChallenge(Drive& drive, std::uint8_t* page) {
  Put(SecureArea(drive).Challenge(), page);
}

void TellState(Drive& drive, std::uint8_t* page) {
  page[0] = static_cast<std::uint8_t>(Security::ModeOf(drive));
  page[4] = SecureArea::Valid(drive);
  Put(SecureArea::VersionRecord(drive), page + 16);
  PutText(page + 52, 20, drive.Option("serial"));
  PutText(page + 72, 40, drive.Option("model"));
  PutText(page + 112, 8, drive.Option("firmware"));
  const Bytes digits = BufferDigits(drive);
  Put({digits[0], digits[1]}, page + 120);
  Put({digits[2], digits[3]}, page + 124);
}

void TellKey(Drive& drive, std::uint8_t* page) {
  const Bytes challenge = Random(kChallenge);
  Bytes modulus = ModulusOf(drive);
  if (FaultOf(drive, "drive.thunderbolt", "modulus", "zero")) modulus.assign(kModulus, 0);
  if (FaultOf(drive, "drive.thunderbolt", "modulus", "even")) modulus.back() &= 0xFE;
  drive.Change([&] { drive.Set(kChallengeState, ToValue(challenge)); });
  Put(challenge, page);
  Put(modulus, page + 64);
}

constexpr struct {
  std::uint16_t specific;
  bool toDrive;
  std::size_t length;
  void (*run)(Drive&, std::uint8_t* data);
} kRequests[] = {
    {0x0000, true, kPage, SetUp},
    {0x0001, false, kPage, TellName},
    {0x0002, true, kPage, Change},
    {0x0003, true, kPage, ControlArea},
    {0x0004, true, kAreaChunk + kPage, WriteArea},
    {0x0005, false, SecureArea::kReadBack, ReadArea},
    {0x0006, true, kPage, Unlock},
    {0x0007, true, kPage, Validate},
    {0x0008, true, kPage, Reset},
    {0x0009, false, kPage, TellNumber},
    {0x000A, false, kPage, TellState},
    {0x000B, false, kPage, TellAreaChallenge},
    {0x0020, false, kPage, TellKey},
};

}  // namespace

void RunThunderboltProtocol(Drive& drive, std::uint16_t specific, const Transfer& transfer,
                            bool toDrive) {
  for (const auto& request : kRequests) {
    if (request.specific != specific || request.toDrive != toDrive) continue;
    if (request.length != transfer.Length()) throw kInvalidField;
    Bytes data(request.length);
    if (toDrive) std::copy_n(transfer.Take(data.size()), data.size(), data.begin());
    try {
      request.run(drive, data.data());
    } catch (const Refused&) {
      throw kNotAllowed;
    }
    if (!toDrive) transfer.Give(data);
    return;
  }
  throw kInvalidField;
}

}  // namespace mac::drives
