// State, password and owner's name of the Thunderbolt portable drive.
//
// What the drive gets to see of a password is RSAES-OAEP (SHA-256, no label) of 64 or 96 bytes:
// the password, filled with zeros to 32 bytes; for a change the new one, likewise; and the
// challenge that came with the drive's public key. A challenge is good for one request, and only
// the last one counts: one turn at the drive lasts from the challenge to its request.

#include <algorithm>

#include "Dev/Crypto/rsa.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/SILN17/thunderbolt_drive.h"

namespace {

constexpr size_t kCipherLength = 256;
constexpr PageField kName{16, 128};

// What byte 0 of the page asks for.
enum eSetStep : uint8_t { kSetName = 1, kSetPassword = 2 };
enum eUpdateStep : uint8_t { kChangePassword = 5, kRemovePassword = 6, kChangeName = 9 };

}  // namespace

int ZOR_PortableWithTBMac::CheckStatus() {
  constexpr char kOperation[] = "CheckStatus";
  return Guarded(kOperation, [&] {
    Bytes reply(kPage);
    if (Receive(kOperation, eSPSP_GetCurrentRIRAInfo, reply,
                L"Failed to get current information, ret: ") != eResult_Done) {
      return eResult_Failed;
    }
    std::copy(reply.begin(), reply.end(), m_currentInfo.begin());

    // Before the first set-up there is no owner to ask for.
    if (GetMode() >= eMode_SecurityOff &&
        Receive(kOperation, eSPSP_GetMasterUser, reply,
                L"Failed to get master information, ret: ") != eResult_Done) {
      return eResult_Failed;
    }
    std::copy(reply.begin(), reply.end(), m_masterInfo.begin());
    return eResult_Done;
  });
}

int ZOR_PortableWithTBMac::ValidatePassword(const std::string& password) {
  return SendPassword(__func__, {eSPSP_ValidatePassword, 0, 32}, password);
}

int ZOR_PortableWithTBMac::Unlock(const std::string& password) {
  return SendPassword(__func__, {eSPSP_Unlock, 0, 32}, password);
}

int ZOR_PortableWithTBMac::SetPassword(const std::string& password) {
  return SendPassword(__func__, {eSPSP_SetMasterUser, kSetPassword, 16}, password);
}

int ZOR_PortableWithTBMac::DeletePassword(const std::string& password) {
  return SendPassword(__func__, {eSPSP_UpdateMasterUser, kRemovePassword, 16}, password);
}

int ZOR_PortableWithTBMac::ChangePassword(const std::string& password,
                                          const std::string& newPassword) {
  return SendPassword(__func__, {eSPSP_UpdateMasterUser, kChangePassword, 16}, password,
                      newPassword);
}

int ZOR_PortableWithTBMac::SendPassword(const char* operation, const PasswordRequest& request,
                                        const std::string& password,
                                        const std::string& newPassword) {
  return Guarded(operation, [&]() -> int {
    const Owned<IDriveTurn> turn(m_pSntXfer->TakeTurn());
    if (!turn) return eResult_NotAsked;
    Bytes cipher(kCipherLength);
    if (!EncryptPassword(cipher, password, newPassword))
      throw Refusal{L"Internal error", eResult_NotAsked};
    PortablePage page(request.step);
    page.Put({request.cipherAt, kCipherLength}, cipher);
    return Send(operation, request.function, std::move(page));
  });
}

bool ZOR_PortableWithTBMac::EncryptPassword(Bytes& cipher, const std::string& password,
                                            const std::string& newPassword) {
  constexpr size_t kSlot = 32, kModulusAt = 64, kModulusLength = 256;
  constexpr uint32_t kScheme = CC_HASH_SHA256 << 16 | CC_RSAES_OAEP;
  constexpr unsigned char kExponent[] = {0, 1, 0, 1};

  Bytes challenge(kPage);
  if (Receive(__func__, eSPSP_AuthChallenge, challenge, L"Failed AuthChallenge, ret: ") !=
      eResult_Done) {
    return false;
  }

  std::array<unsigned char, 3 * kSlot> message{};
  const WipeAtEnd wipe(message);
  uint32_t length = 0;
  const auto append = [&](const auto& text, size_t size) {
    if (size > kSlot) return false;
    std::copy_n(text.begin(), size, &message[length]);
    length += kSlot;
    return true;
  };
  if (!append(password, password.size()) ||
      (!newPassword.empty() && !append(newPassword, newPassword.size()))) {
    TP_LOG(kModule, Failure, L"Buffer Overflow while copying");
    throw Refusal{L"Internal error"};  // no drive has such a password
  }
  append(challenge, kSlot);

  auto cipherLength = static_cast<uint32_t>(cipher.size());
  return cc_RSA_encrypt(kScheme, &challenge[kModulusAt], kModulusLength, kExponent,
                        sizeof kExponent, message.data(), length, cipher.data(),
                        &cipherLength) >= 0;
}

int ZOR_PortableWithTBMac::SetMasterUserName(const std::string& name, const std::string& password) {
  if (GetMode() != eMode_NotSetUp) return UpdateName(name, password);
  return Guarded(__func__, [&] { SetNameAndPassword(name, password); });
}

int ZOR_PortableWithTBMac::UpdateName(const std::string& name, const std::string& password) {
  constexpr char kOperation[] = "SetMasterUserName";
  return Guarded(kOperation, [&]() -> int {
    const Owned<IDriveTurn> turn(m_pSntXfer->TakeTurn());
    if (!turn) return eResult_NotAsked;
    Bytes cipher(kCipherLength);
    if (!EncryptPassword(cipher, password, "")) throw Refusal{L"Internal error", eResult_NotAsked};
    PortablePage page(kChangeName);
    page.Put(kName, name);
    page.Put({160, kCipherLength}, cipher);
    return Send(kOperation, eSPSP_UpdateMasterUser, std::move(page));
  });
}

int ZOR_PortableWithTBMac::SetMasterUserNameWithoutPassword(const std::string& name) {
  constexpr char kOperation[] = "SetMasterUserNameWithoutPassword";
  return Guarded(kOperation, [&] {
    const bool first = GetMode() == eMode_NotSetUp;
    PortablePage page(first ? uint8_t{kSetName} : uint8_t{kChangeName});
    page.Put(kName, name);
    return Send(kOperation, first ? eSPSP_SetMasterUser : eSPSP_UpdateMasterUser, std::move(page));
  });
}
