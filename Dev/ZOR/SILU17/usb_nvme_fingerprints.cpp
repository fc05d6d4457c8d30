// Fingerprints of a USB-NVMe drive.
//
// The reader keeps the fingers and takes its commands by a protocol of its own. Names, and which
// slots are in use, stand in the Locking SP: slot 0 is User1. Whoever enrols or removes a finger
// keeps the two in step with `SetFingerprintInfo`.

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/host.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

namespace {

// Commands of the reader. Numbers in their data are little-endian.
enum ReaderFunction : uint16_t { ENROLL = 1, REMOVE = 2, STATUS = 3, CANCEL = 5 };

constexpr unsigned kPause = 100;  // milliseconds between two looks at the reader
constexpr int kPauses = 150;

std::vector<unsigned char> SlotNumber(unsigned slot) {
  return {static_cast<unsigned char>(slot), 0, 0, 0};
}

bool IsSlot(const char* operation, unsigned slot) {
  const bool known = slot < ISIL_PortableSSD::kFingerprintSlots;
  if (!known) TP_LOG_AS(operation, kModule, Failure, L"No such fingerprint slot: " << slot);
  return known;
}

}  // namespace

int ZOR_UsbNVMeWithTCG::SendToReader(const char* operation, uint16_t function, const Bytes& data) {
  return Guarded(operation, [&] { return SecurityOut(operation, kReader, function, data); });
}

int ZOR_UsbNVMeWithTCG::BeginToEnrollFingerprint(unsigned int slot) {
  if (!IsSlot(__func__, slot)) return eResult_Failed;
  return SendToReader(__func__, ENROLL, SlotNumber(slot));
}

int ZOR_UsbNVMeWithTCG::CancelToEnrollFingerprint() {
  const int sent = SendToReader(__func__, CANCEL, Bytes(512));
  return sent == eResult_Done ? GetResponseForFP() : sent;
}

int ZOR_UsbNVMeWithTCG::RemoveFingerprint(unsigned int slot) {
  if (!IsSlot(__func__, slot)) return eResult_Failed;
  const int sent = SendToReader(__func__, REMOVE, SlotNumber(slot));
  return sent == eResult_Done ? GetResponseForFP() : sent;
}

int ZOR_UsbNVMeWithTCG::GetFingerprintEnrollStatus(eFP_Status& status) {
  constexpr char kOperation[] = "GetFingerprintEnrollStatus";
  return Guarded(kOperation, [&] {
    Bytes reply(4);
    const int read = SecurityIn(kOperation, kReader, STATUS, reply);
    if (read == eResult_Done) status = static_cast<eFP_Status>(ByteView(reply).Little32(0));
    return read;
  });
}

// Waits until the reader has done its last command.
int ZOR_UsbNVMeWithTCG::GetResponseForFP() {
  for (int pause = 0; pause < kPauses; ++pause) {
    eFP_Status status = eFP_CommandRunning;
    const int read = GetFingerprintEnrollStatus(status);
    if (read != eResult_Done) {
      TP_LOG(kModule, Failure, L"Failed to get FP status, ret: " << read);
      return read;
    }
    if (status == eFP_CommandDone || status == eFP_CommandEnded) return eResult_Done;
    OSAL::SystemUtilsImplMac::Sleep(kPause);
  }
  TP_LOG(kModule, Failure, L"Timeout");
  return eResult_Failed;
}

int ZOR_UsbNVMeWithTCG::GetFingerprintStatus(unsigned int slot, bool& enrolled) {
  if (slot >= m_info.fingerprintEnabled.size()) {
    TP_LOG(kModule, Failure, L"No such fingerprint slot: " << slot);
    return eResult_Failed;
  }
  enrolled = m_info.fingerprintEnabled[slot] == 1;
  return eResult_Done;
}

int ZOR_UsbNVMeWithTCG::SetFingerprintInfo(unsigned int slot, const std::string& name) {
  constexpr char kOperation[] = "SetFingerprintInfo";
  if (!IsSlot(kOperation, slot)) return eResult_Failed;
  return Guarded(kOperation, [&] {
    const eUID user = kFingerprintUsers[slot];
    ScopedSession session(this, kOperation);
    session.Step(session.Begin(eUID::LockingSP, eUID::NoAuthority, {}, false),
                 L"Failed to begin the session, ret: ") &&
        session.Step(SetTable(user, eColumn::CommonName, AsBytes(name)), L"Failed to set table") &&
        session.Step(SetTable(user, eColumn::Enabled, name.empty() ? eToken::False : eToken::True),
                     L"Failed to set table");
    return session.Finish();
  });
}

// All slots, since the record misses fingers whose enrolment nobody followed to its end. Failures
// are logged: the password that guarded the fingers is gone already. No list would show what stays.
void ZOR_UsbNVMeWithTCG::RemoveAllFingerprints(const char* operation) {
  for (unsigned slot = 0; slot < kFingerprintSlots; ++slot) {
    if (RemoveFingerprint(slot) != eResult_Done && RemoveFingerprint(slot) != eResult_Done) {
      TP_LOG_AS(operation, kModule, Failure, L"Failed to remove fingerprint");
    }
    if (SetFingerprintInfo(slot, "") != eResult_Done) {
      TP_LOG_AS(operation, kModule, Failure, L"Failed to init the fingerprint name");
    }
  }
}
