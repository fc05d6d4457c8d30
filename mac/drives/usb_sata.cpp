// The portable SATA drive behind a USB bridge. Two protocols: `legacy` drives take passwords as
// they are, `log` drives digests of them; Morvel drives take their secure area by a command of
// their own.

#include "mac/drives/ata_pass_through.h"
#include "mac/drives/bridge.h"
#include "mac/drives/proof.h"
#include "mac/drives/secure_area.h"
#include "mac/drives/security.h"
#include "mac/drives/self_test.h"

namespace mac::drives {
namespace {

constexpr std::size_t kPage = 512;
constexpr std::size_t kLegacyChunk = 65536, kChunk = 32768;

bool IsLegacy(const Drive& drive) { return drive.Option("protocol") == "legacy"; }
bool IsMorvel(const Drive& drive) { return drive.Is("morvel"); }
bool HasPassword(const Drive& drive) { return Security::ModeOf(drive) >= Security::Unlocked; }

void DrawSalts(Drive& drive) {
  drive.Set("salt.1", ToValue(Random(16)));
  drive.Set("salt.2", ToValue(Random(32)));
}

// What the 32 bytes of a request must be, given the drive's password.
Security::Proof ProofIn(const Drive& drive, const std::uint8_t* at) {
  const Bytes sent(at, at + 32);
  if (IsLegacy(drive)) return [sent](const Bytes& password) { return sent == password; };
  return [sent, &drive](const Bytes& password) {
    return sent == Sha256(Sha256(password + ToBytes(drive["salt.1"])) + ToBytes(drive["salt.2"]));
  };
}

Bytes StateLog(const Drive& drive) {
  Bytes page(kPage);
  page[0] = Security::ModeOf(drive);
  page[4] = SecureArea::Valid(drive);
  const Bytes record = SecureArea::VersionRecord(drive);
  std::copy(record.begin(), record.end(), &page[16]);
  PutLittle(&page[36], 4, IsLegacy(drive) ? 0x00010100 : 0x00010101);
  return page;
}

Bytes Page(std::size_t offset, const Bytes& content) {
  Bytes page(kPage);
  std::copy(content.begin(), content.end(), page.begin() + offset);
  return page;
}

Bytes SaltLog(const Drive& drive) {
  Bytes page = Page(0, ToBytes(drive["salt.2"]));
  const Bytes salt = ToBytes(drive["salt.1"]);
  std::copy(salt.begin(), salt.end(), &page[48]);
  return page;
}

bool ReadOwnLog(Drive& drive, std::uint8_t log, const Transfer& transfer) {
  switch (log) {
    case 0xC8:
      return transfer.Give(StateLog(drive)), true;
    case 0xC0:
      return transfer.Give(Page(16, Security::NameOf(drive))), true;
  }
  if (IsLegacy(drive)) return false;
  switch (log) {
    case 0xD7:
      return transfer.Give(SaltLog(drive)), true;
    case 0xD4:
      return transfer.Give(Page(0, Security(drive).RandomNumber())), true;
    case 0xDA:
      return transfer.Give(Page(0, SecureArea(drive).Challenge())), true;
    case 0xCB:
      if (!transfer.Room(SecureArea::kReadBack)) throw Refused();
      return transfer.Give(SecureArea(drive).Read()), true;
  }
  return false;
}

void SetUp(Drive& drive, const std::uint8_t* page) {
  switch (page[0]) {
    case 0x01:
      if (IsLegacy(drive) && !IsSerial(drive, page + 464)) throw Refused();
      return Security(drive).SetUpName(page + 16);
    case 0x02:
      return Security(drive).SetPassword(page + 272);
  }
  throw Refused();
}

void ChangeSettings(Drive& drive, const std::uint8_t* page) {
  enum Request : std::uint8_t { Password = 5, Remove = 6, Name = 9 };
  const std::uint8_t legacy[] = {0, Password, Remove, 0, Name};
  const std::uint8_t request = !IsLegacy(drive)          ? page[0]
                               : page[0] < sizeof legacy ? legacy[page[0]]
                                                         : 0;
  switch (request) {
    case Password:
      return Security(drive).ChangePassword(ProofIn(drive, page + 16), page + 48);
    case Remove:
      return Security(drive).RemovePassword(ProofIn(drive, page + 16));
    case Name:
      return Security(drive).SetName(page + 16, ProofIn(drive, page + 336));
  }
  throw Refused();
}

void FactoryReset(Drive& drive, const std::uint8_t* page) {
  if (page[0] != 0x01 && page[0] != 0x02) throw Refused();
  drive.Change([&] {
    if (page[0] == 0x01) {
      Security(drive).FactoryReset();
    } else {
      Security(drive).FactoryReset(page + 16, page + 64);
    }
    DrawSalts(drive);
  });
}

bool WriteOwnLog(Drive& drive, std::uint8_t log, const Transfer& transfer) {
  const bool legacy = IsLegacy(drive);
  const std::size_t proof = legacy ? 0 : 32;
  switch (log) {
    case 0xC0:
      return SetUp(drive, transfer.Take(kPage)), true;
    case 0xC1:
      return ChangeSettings(drive, transfer.Take(kPage)), true;
    case 0xD6:
      return Security(drive).Validate(ProofIn(drive, transfer.Take(kPage) + proof)), true;
    case 0xC6:
      return Security(drive).Unlock(ProofIn(drive, transfer.Take(kPage) + proof)), true;
  }
  if (legacy) return false;
  if (log == 0xC7) return FactoryReset(drive, transfer.Take(kPage)), true;
  if (IsMorvel(drive)) return false;
  switch (log) {
    case 0xC2:
      return SecureArea(drive).Control(transfer.Take(kPage), HasPassword(drive)), true;
    case 0xCB: {
      const std::uint8_t* data = transfer.Take(kChunk + kPage);
      return SecureArea(drive).Write(data, kChunk, data + kChunk), true;
    }
  }
  return false;
}

// `legacy`: one page begins (a size) or finishes (none). An all-zero one begins an empty image when
// no write is complete.
void LegacyControl(Drive& drive, const std::uint8_t* page) {
  drive.Change([&] {
    SecureArea area(drive);
    const std::uint64_t units = Little(page + 4, 4);
    const bool complete = area.WriteOpen() && area.Missing() == 0;
    if (units || (!complete && Bytes(page, page + kPage) == Bytes(kPage))) {
      return area.Begin(true, units * 512, HasPassword(drive));
    }
    area.End();
    Bytes record = {'V', 0, 0, 0, 0, 0, 0, 'V'};
    std::copy(page + 12, page + 16, &record[1]);
    area.Finish(record);
  });
}

// Chunks have one length; an image that ends inside one takes what it still lacks.
void LegacyChunk(Drive& drive, const std::uint8_t* chunk) {
  drive.Change([&] {
    SecureArea area(drive);
    if (area.Missing() == 0) throw Refused();
    area.Write(chunk, std::min<std::uint64_t>(kLegacyChunk, area.Missing()));
  });
}

bool LegacyArea(Drive& drive, std::uint8_t features, const Transfer& transfer) {
  switch (features) {
    case 0xC2:
      return LegacyControl(drive, transfer.Take(kPage)), true;
    case 0xCB:
      return LegacyChunk(drive, transfer.Take(kLegacyChunk)), true;
  }
  return false;
}

bool MorvelArea(Drive& drive, std::uint8_t features, const Transfer& transfer) {
  const std::size_t chunk = IsLegacy(drive) ? kLegacyChunk : kChunk;
  switch (features) {
    case 0x03:
      return SecureArea(drive).Control(transfer.Take(kPage), HasPassword(drive)), true;
    case 0x04:
      return SecureArea(drive).Write(transfer.Take(chunk), chunk), true;
  }
  return false;
}

bool Own(Drive& drive, const AtaCommand& command, const Transfer& transfer) {
  const std::uint8_t features = static_cast<std::uint8_t>(command.features);
  if (command.command == 0xB0 && features == kReadLog)
    return ReadOwnLog(drive, LowLba(command), transfer);
  if (command.command == 0xB0 && features == kWriteLog)
    return WriteOwnLog(drive, LowLba(command), transfer);
  if (command.command == 0xF7 && IsMorvel(drive)) return MorvelArea(drive, features, transfer);
  if (command.command == 0x8E && IsLegacy(drive) && !IsMorvel(drive))
    return LegacyArea(drive, features, transfer);
  return false;
}

class UsbSata : public Kind {
 public:
  Options Defaults(const Options& given) const override {
    const auto is = [&](const char* key, const char* value) {
      const auto found = given.find(key);
      return found != given.end() && found->second == value;
    };
    return IdentityOf(is("morvel", "1")          ? "morvel"
                      : is("protocol", "legacy") ? "usb-sata-legacy"
                                                 : "usb-sata");
  }

  void Configure(Drive& drive, const Options& given, bool fresh) const override {
    Security(drive).Configure(given, fresh);
    SecureArea(drive).Configure(given, fresh);
    if (fresh) DrawSalts(drive);
  }

  void Describe(const Drive& drive, Value& report) const override {
    report.set("mode", static_cast<int>(Security::ModeOf(drive)));
    report.set("area", SecureArea::Valid(drive));
  }

  bool Locked(const Drive& drive) const override {
    return Security::ModeOf(drive) == Security::Locked;
  }

  void Left(Drive& drive, bool powerLost) const override {
    if (!powerLost) return;
    Security(drive).PowerLost();
    InterruptSelfTest(drive);
  }

  void Scsi(Drive& drive, ScsiTask& task) const override {
    if (task.cdb[0] == 0x85) return PassThrough(drive, task, Own);
    if (!BridgeBlock(drive, task, IsLegacy(drive) ? 0x3C : 0x1E)) throw Sense{5, 0x20};
  }
};

const KindEntry kEntry("usb-sata", std::make_unique<UsbSata>());

}  // namespace
}  // namespace mac::drives
