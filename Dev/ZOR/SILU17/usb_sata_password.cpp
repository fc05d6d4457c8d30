// Password, owner's name and factory reset of a USB-SATA drive.

#include <openssl/sha.h>

#include "Dev/ZOR/SILU17/module.h"
#include "Dev/ZOR/SILU17/usb_sata_drive.h"
#include "Dev/ZOR/ZORCommon/errors.h"

namespace {

enum Log : uint8_t {
  SET_UP = 0xC0,
  SETTINGS = 0xC1,
  UNLOCK = 0xC6,
  FACTORY_RESET = 0xC7,
  RANDOM_KEY = 0xD4,
  VALIDATE = 0xD6,
  SALTS = 0xD7,
};

// Requests of the set-up log.
enum SetUp : uint8_t { SET_NAME = 1, SET_PASSWORD = 2 };

// Requests of the settings log: in the legacy protocol, in the log protocol.
using Request = uint8_t[2];
constexpr Request kChangePassword = {1, 5}, kRemovePassword = {2, 6}, kSetName = {4, 9};

constexpr PageField kName{16, 128};
constexpr PageField kNameProof{336, 32};  // settings log
constexpr PageField kSetUpPassword{272, 32};
constexpr PageField kSetUpSerial{464, 20};
constexpr PageField kSettingsProof{16, 32};
constexpr PageField kChangedPassword{48, 32};

}  // namespace

// SHA-256( SHA-256( password, filled to 32 bytes, salt 1 ), salt 2 )
bool ZOR_UsbAtaWithSAT::GetHashedPassword(const std::string& password, Bytes& digest) try {
  constexpr size_t kLength = 32;  // of password, digest and salt 2
  constexpr size_t kSalt1 = 48, kSalt1Length = 16, kSalt2 = 0;

  const Bytes salts = ReadLog(SALTS);
  digest.assign(kLength, 0);
  if (password.size() > kLength) {
    TP_LOG(kModule, Failure, L"Buffer overflow while copying");
    throw Refusal{L"Failed to get hash"};  // it is wrong
  }
  hasSalts_ = ByteView(salts).HoldsData();
  Bytes block(2 * kLength);
  const WipeAtEnd wipe(block);
  std::copy(password.begin(), password.end(), block.begin());
  std::copy_n(&salts[kSalt1], kSalt1Length, &block[kLength]);
  SHA256(block.data(), kLength + kSalt1Length, digest.data());

  std::copy_n(&digest[0], kLength, &block[0]);
  std::copy_n(&salts[kSalt2], kLength, &block[kLength]);
  SHA256(block.data(), block.size(), digest.data());
  return true;
} catch (const ZORCommandsLExcept& e) {
  TP_LOG(kModule, Failure, L"Command exception, err: " << int{e.kind});
  return false;
}

void ZOR_UsbAtaWithSAT::PutProof(PortablePage& page, PageField field, const std::string& password) {
  if (protocol_ == kLegacy) return page.Put(field, password);
  Bytes digest;
  const WipeAtEnd wipe(digest);
  if (!GetHashedPassword(password, digest)) throw Refusal{L"Failed to get hash", eResult_NotAsked};
  page.Put(field, digest);
}

PortablePage ZOR_UsbAtaWithSAT::ProofPage(const std::string& password) {
  PortablePage page;
  PutProof(page, protocol_ == kLegacy ? PageField{0, 32} : PageField{32, 32}, password);
  return page;
}

// In the legacy protocol an unlocked drive can't be asked, and any password passes. Without salts
// the right one is refused, too.
int ZOR_UsbAtaWithSAT::ValidatePassword(const std::string& password) {
  const int result = Guarded(__func__, [&] {
    if (protocol_ == kLegacy && GetMode() != eMode_Locked) return;
    WriteLog(VALIDATE, ProofPage(password));
  });
  return result == eResult_Failed && !hasSalts_ ? int{eResult_Unclear} : result;
}

int ZOR_UsbAtaWithSAT::Unlock(const std::string& password) {
  return Guarded(__func__, [&] { WriteLog(UNLOCK, ProofPage(password)); });
}

int ZOR_UsbAtaWithSAT::SetPassword(const std::string& password) {
  return Guarded(__func__, [&] {
    PortablePage page(SET_PASSWORD);
    page.Put(kSetUpPassword, password);
    WriteLog(SET_UP, page);
  });
}

int ZOR_UsbAtaWithSAT::DeletePassword(const std::string& password) {
  return Guarded(__func__, [&] {
    PortablePage page(kRemovePassword[protocol_]);
    PutProof(page, kSettingsProof, password);
    WriteLog(SETTINGS, page);
  });
}

// Whether an unlocked drive with the legacy protocol has taken the new password shows only by
// changing it again, into itself.
int ZOR_UsbAtaWithSAT::ChangePassword(const std::string& oldPassword,
                                      const std::string& newPassword) {
  const int result = TryChange(oldPassword, newPassword);
  if (protocol_ != kLegacy || result != eResult_Unclear) return result;
  return TryChange(newPassword, newPassword) == eResult_Done ? eResult_Done : eResult_Failed;
}

int ZOR_UsbAtaWithSAT::TryChange(const std::string& oldPassword, const std::string& newPassword) {
  return Guarded("ChangePassword", [&] {
    PortablePage page(kChangePassword[protocol_]);
    PutProof(page, kSettingsProof, oldPassword);
    page.Put(kChangedPassword, newPassword);
    WriteLog(SETTINGS, page);
  });
}

int ZOR_UsbAtaWithSAT::SetMasterUserName(const std::string& name, const std::string& password) {
  return Guarded(__func__, [&] {
    if (GetMode() == eMode_NotSetUp) return SetNameAndPassword(name, password);
    PortablePage page(kSetName[protocol_]);
    PutProof(page, kNameProof, password);
    page.Put(kName, name);
    WriteLog(SETTINGS, page);
  });
}

int ZOR_UsbAtaWithSAT::SetMasterUserNameWithoutPassword(const std::string& name) {
  return Guarded(__func__, [&] {
    const bool isSetUp = GetMode() != eMode_NotSetUp;
    PortablePage page(isSetUp ? kSetName[protocol_] : uint8_t{SET_NAME});
    page.Put(kName, name);
    if (!isSetUp && protocol_ == kLegacy) page.Put(kSetUpSerial, serialNumber_);
    WriteLog(isSetUp ? SETTINGS : SET_UP, page);
  });
}

int ZOR_UsbAtaWithSAT::GetRandomKey(unsigned long long& key) {
  const auto body = [&] { key = ByteView(ReadLog(RANDOM_KEY)).Little64(0); };
  return Guarded(__func__, body, Abort::kError);
}

int ZOR_UsbAtaWithSAT::FactoryReset(unsigned long long key) {
  const auto body = [&] {
    if (protocol_ == kLegacy) throw Refusal{L"Doesn't support this feature"};
    WriteLog(FACTORY_RESET, FactoryResetPage(key, serialNumber_));
  };
  return Guarded(__func__, body, Abort::kError);
}
