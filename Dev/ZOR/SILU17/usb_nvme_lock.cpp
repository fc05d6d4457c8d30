// Locking and unlocking a USB-NVMe drive, and returning it to the factory state with its PSID.

#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

// Locks, unlocks and reverts the drive by writing to it inside an authenticated session. Lock and
// Unlock hand ChangeLock the same three cells with opposite values; it checks the drive's present
// state, then writes the cells and the mode byte. Revert and CheckPSID present the PSID to the
// Admin SP instead, so neither needs the password. A failed step is remembered by the session and
// comes back from Finish.
int ZOR_UsbNVMeWithTCG::Lock(const std::string& password) {
  constexpr char kOperation[] = "Lock";
  const auto lock = [&] {
    return ChangeLock(
        kOperation, password, eMode_Locked,
        {{eUID::MBRControl, eColumn::Done, eToken::False, L"Failed to set MBR done."},
         {eUID::Locking_GlobalRange, eColumn::ReadLocked, eToken::True, L"Failed to lock for read"},
         {eUID::Locking_GlobalRange, eColumn::WriteLocked, eToken::True,
          L"Failed to lock for write"}});
  };
  return Guarded(kOperation, lock, L"std::exception [", L"]");
}

int ZOR_UsbNVMeWithTCG::Unlock(const std::string& password) {
  constexpr char kOperation[] = "Unlock";
  return Guarded(kOperation, [&] {
    return ChangeLock(
        kOperation, password, eMode_Unlocked,
        {{eUID::MBRControl, eColumn::Done, eToken::True, L"Failed to set MBR status as done."},
         {eUID::Locking_GlobalRange, eColumn::ReadLocked, eToken::False,
          L"Failed to unlock for read"},
         {eUID::Locking_GlobalRange, eColumn::WriteLocked, eToken::False,
          L"Failed to unlock for write"}});
  });
}

int ZOR_UsbNVMeWithTCG::ChangeLock(const char* operation, const std::string& password, eMode mode,
                                   std::initializer_list<Flag> flags) {
  if (CheckStatus() != eResult_Done) {
    TP_LOG_AS(operation, kModule, Failure, L"Failed to check the status");
    return eResult_Failed;
  }
  const bool isUnlocked = m_level0.mbrDone;
  // Lock needs mbrDone to be true and Unlock needs it false, so asking for the state the drive is
  // already in fails. For Lock on a locked drive, isUnlocked is false while mode == eMode_Locked
  // is true; they differ, and the method returns before the password is sent.
  if (!m_level0.mbrEnabled || isUnlocked != (mode == eMode_Locked)) {
    TP_LOG_AS(operation, kModule, Failure,
              L"Unexpected status, MBR " << (m_level0.mbrEnabled ? L"Enabled" : L"Disabled")
                                         << (isUnlocked ? L", Unlocked" : L", Locked"));
    return eResult_Failed;
  }

  ScopedSession session(this, operation);
  // The && chain stops at the first failed step, so the mode byte is written only after the flags
  // have been accepted.
  session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, AsBytes(password), true),
               L"Failed to begin the session, ret: ") &&
      SetFlags(session, flags) && SetMode(session, mode, L"Failed to set the mode");
  return session.Finish();
}

int ZOR_UsbNVMeWithTCG::Revert(std::string psid) {
  constexpr char kOperation[] = "Revert";
  WipeAtEnd wipe(psid);
  return Guarded(kOperation, [&] {
    ScopedSession session(this, kOperation);
    session.Step(session.Begin(eUID::AdminSP, eUID::PSID, AsBytes(psid), false),
                 L"Failed to begin session") &&
        session.Step(RevertTPer(), L"Failed to revert");
    // A drive that has reverted has forgotten the session, too: that its end fails is no matter.
    return session.Finish();
  });
}

int ZOR_UsbNVMeWithTCG::RevertTPer() {
  // m_timeout is a member and outlives this call, so it is put back before Revert goes on to end
  // the session.
  m_timeout = kSlowTimeout;
  const int result = Call(__func__, eUID::AdminSP, eUID::Revert, [](PayloadMaker&) {});
  m_timeout = kTimeout;
  return result;
}

int ZOR_UsbNVMeWithTCG::CheckPSID(const std::string& psid) {
  return Prove(__func__, eUID::AdminSP, eUID::PSID, psid, L"Failed to begin session");
}

// This family has neither.
int ZOR_UsbNVMeWithTCG::GetRandomKey(unsigned long long&) { return eResult_Failed; }
int ZOR_UsbNVMeWithTCG::FactoryReset(unsigned long long) { return eResult_Failed; }
