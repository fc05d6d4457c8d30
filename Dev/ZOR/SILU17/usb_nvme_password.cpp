// Password and owner's name of a USB-NVMe drive.
//
// The password is the PIN of both administrators of the Locking SP. Without one their PIN is the
// MSID, which everybody can read from the drive. Each operation changes the drive in one
// transaction, so it happens as a whole or not at all.

#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

namespace {

// Nobody could present an empty password again: an empty credential is no credential.
bool IsUsable(const char* operation, const std::string& newPassword) {
  if (newPassword.empty()) TP_LOG_AS(operation, kModule, Failure, L"The new password is empty");
  return !newPassword.empty();
}

}  // namespace

// Opens a session of its own on the Admin SP without any authority. It must be finished before the
// caller opens the next one, because the object keeps a single pair of session numbers, m_hsn and
// m_tsn.
int ZOR_UsbNVMeWithTCG::ReadMSID(const char* operation, Bytes& msid) {
  constexpr wchar_t kNoData[] = L"Failed to get data, ret: ";
  ScopedSession session(this, operation);
  if (session.Step(session.Begin(eUID::AdminSP, eUID::NoAuthority, {}, false),
                   L"Failed to begin the session, ret: ") &&
      session.Step(GetTable(eUID::C_PIN_MSID, eColumn::PIN), kNoData)) {
    // The value of a single table cell is the token at index 4 of the reply; byte ranges of the
    // DataStore, as in ReadStatus, are at index 1.
    msid = m_parser.GetBytes(4);
    // An empty MSID has to count as a failure: StartSession leaves out the authority when the
    // credential is empty, so callers would get an anonymous session instead of one as Admin1.
    session.Step(msid.empty() ? eResult_Failed : eResult_Done, kNoData);
  }
  return session.Finish();
}

// Writes the cells in the order of the list and stops at the first failure, so the order the
// caller gives is the order the drive sees.
bool ZOR_UsbNVMeWithTCG::SetFlags(ScopedSession& session, std::initializer_list<Flag> flags) {
  for (const Flag& flag : flags) {
    if (!session.Step(SetTable(flag.row, flag.column, flag.value), flag.failure)) return false;
  }
  return true;
}

// Both administrators get the same PIN. The session was opened as Admin1 and has to stay
// authorised after that PIN has changed: the write to Admin2 and the steps that callers chain
// behind this one depend on it.
bool ZOR_UsbNVMeWithTCG::SetPins(ScopedSession& session, const Bytes& pin) {
  return session.Step(SetTable(eUID::C_PIN_Admin1, eColumn::PIN, pin),
                      L"Failed to set admin1, ret: ") &&
         session.Step(SetTable(eUID::C_PIN_Admin2, eColumn::PIN, pin),
                      L"Failed to set admin2, ret: ");
}

// Writes the one mode byte of the record. KeepStatus goes by this byte only while the MBR is
// disabled; otherwise the drive's flags decide.
bool ZOR_UsbNVMeWithTCG::SetMode(ScopedSession& session, eMode mode, const wchar_t* failure) {
  return session.Step(SetTable(eUID::DataStore, RIRADataStore::kMode, Bytes{mode}), failure);
}

// Opens a session as Admin1 without changing a setting. Prove answers eResult_Failed for an empty
// or refused password, and eResult_Unclear when the session failed for another reason.
int ZOR_UsbNVMeWithTCG::ValidatePassword(const std::string& password) {
  return Prove(__func__, eUID::LockingSP, eUID::Admin1, password,
               L"Failed to begin the session, ret: ");
}

// Works only while Admin1 still has the MSID as its PIN, since that is the credential presented; a
// drive with a password needs ChangePassword. SetMasterUserName calls this inside its own
// InOneTurn, so the two turns nest.
int ZOR_UsbNVMeWithTCG::SetPassword(const std::string& password) {
  constexpr char kOperation[] = "SetPassword";
  if (!IsUsable(kOperation, password)) return eResult_Failed;
  return InOneTurn(kOperation, [&] {
    // Fingers stay when the drive leaves while its last password is removed, and would open it
    // under this one.
    if (m_isFPCapable) RemoveAllFingerprints(kOperation);

    Bytes msid, pin = AsBytes(password);
    WipeAtEnd wipeMsid(msid);
    WipeAtEnd wipePin(pin);
    const int read = ReadMSID(kOperation, msid);
    if (read != eResult_Done) return read;

    ScopedSession session(this, kOperation);
    // Enables locking but leaves the drive open: both Locked flags are cleared and the MBR is
    // enabled with Done set. That is the state ChangeLock demands before a later Lock.
    session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, std::move(msid), true),
                 L"Failed to begin session, ret: ") &&
        SetPins(session, pin) &&
        SetFlags(
            session,
            {{eUID::Locking_GlobalRange, eColumn::ReadLockEnabled, eToken::True,
              L"Failed to enable the read lock"},
             {eUID::Locking_GlobalRange, eColumn::WriteLockEnabled, eToken::True,
              L"Failed to enable the write lock"},
             {eUID::Locking_GlobalRange, eColumn::ReadLocked, eToken::False,
              L"Failed to unlock for read"},
             {eUID::Locking_GlobalRange, eColumn::WriteLocked, eToken::False,
              L"Failed to unlock for write"},
             {eUID::MBRControl, eColumn::Enable, eToken::True, L"Failed to change the MBR state"},
             {eUID::MBRControl, eColumn::Done, eToken::True, L"Failed to change the MBR state"}}) &&
        SetMode(session, eMode_Unlocked, L"Failed to set data on table of DataStore, ret: ");
    return session.Finish();
  });
}

int ZOR_UsbNVMeWithTCG::DeletePassword(const std::string& password) {
  constexpr char kOperation[] = "DeletePassword";
  return InOneTurn(kOperation, [&] {
    // The PINs go first, so a wrong password returns here with the enrolled fingers untouched.
    const int removed = RemovePins(kOperation, password);
    if (removed == eResult_Done && m_isFPCapable) RemoveAllFingerprints(kOperation);
    return removed;
  });
}

// Undoes SetPassword. The MSID is read first because it becomes the new PIN of both
// administrators; methods that open their session with the MSID, such as SetPassword, work again
// afterwards.
int ZOR_UsbNVMeWithTCG::RemovePins(const char* operation, const std::string& password) {
  Bytes msid;
  WipeAtEnd wipe(msid);
  const int read = ReadMSID(operation, msid);
  if (read != eResult_Done) return read;

  ScopedSession session(this, operation);
  session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, AsBytes(password), true),
               L"Failed to begin session, ret: ") &&
      SetFlags(session, {{eUID::MBRControl, eColumn::Enable, eToken::False,
                          L"Failed to change the MBR state"},
                         {eUID::Locking_GlobalRange, eColumn::ReadLocked, eToken::False,
                          L"Failed to unlock for read"},
                         {eUID::Locking_GlobalRange, eColumn::WriteLocked, eToken::False,
                          L"Failed to unlock for write"},
                         {eUID::Locking_GlobalRange, eColumn::ReadLockEnabled, eToken::False,
                          L"Failed to disable the read lock"},
                         {eUID::Locking_GlobalRange, eColumn::WriteLockEnabled, eToken::False,
                          L"Failed to disable the write lock"}}) &&
      SetPins(session, msid) &&
      SetMode(session, eMode_SecurityOff, L"Failed to set data on table of DataStore, ret: ");
  return session.Finish();
}

// The drive itself checks the old password when the session begins. Only the two PINs change; lock
// flags, MBR state and recorded mode stay as they are.
int ZOR_UsbNVMeWithTCG::ChangePassword(const std::string& password,
                                       const std::string& newPassword) {
  constexpr char kOperation[] = "ChangePassword";
  if (!IsUsable(kOperation, newPassword)) return eResult_Failed;
  return Guarded(kOperation, [&] {
    Bytes pin = AsBytes(newPassword);
    WipeAtEnd wipe(pin);
    ScopedSession session(this, kOperation);
    session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, AsBytes(password), true),
                 L"Failed to begin session, ret: ") &&
        SetPins(session, pin);
    return session.Finish();
  });
}

int ZOR_UsbNVMeWithTCG::SetMasterUserName(const std::string& name, const std::string& password) {
  constexpr char kOperation[] = "SetMasterUserName";
  return InOneTurn(kOperation, [&]() -> int {
    // On a drive not yet set up, the given password is first made the real one, so that the
    // session below can open with it. In any other mode it must already be the current password.
    if (m_info.mode == eMode_NotSetUp && SetPassword(password) != eResult_Done) {
      TP_LOG_AS(kOperation, kModule, Failure, L"Failed to set data");
      return eResult_Failed;
    }
    return WriteMasterUserName(kOperation, name, AsBytes(password), false);
  });
}

// Signs in with the MSID, so the drive refuses once a password is set. The mode is rewritten only
// if the drive was not set up before; a later change of name leaves it alone.
int ZOR_UsbNVMeWithTCG::SetMasterUserNameWithoutPassword(const std::string& name) {
  constexpr char kOperation[] = "SetMasterUserNameWithoutPassword";
  return InOneTurn(kOperation, [&] {
    Bytes msid;
    WipeAtEnd wipe(msid);
    const int read = ReadMSID(kOperation, msid);
    if (read != eResult_Done) return read;
    return WriteMasterUserName(kOperation, name, std::move(msid), m_info.mode == eMode_NotSetUp);
  });
}

// `endsSetUp`: the owner has chosen to have no password.
int ZOR_UsbNVMeWithTCG::WriteMasterUserName(const char* operation, const std::string& name,
                                            Bytes credential, bool endsSetUp) {
  ScopedSession session(this, operation);
  if (!session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, std::move(credential), true),
                    L"Failed to begin session, ret: ")) {
    return session.Finish();
  }
  // A name of exactly kNameLength bytes is accepted. It fills the field with no terminator, which
  // KeepStatus adds when it reads the record back.
  if (name.size() > RIRADataStore::kNameLength) {
    session.Step(eResult_Failed, L"Buffer Overflow while copying");
    return session.Finish();
  }
  Bytes record = AsBytes(name);
  record.resize(RIRADataStore::kNameLength);  // a shorter name clears the rest of a longer one
  // The mode follows only if the name was written. The result of SetMode can be dropped, because
  // the session keeps a failed step and Finish returns it.
  if (session.Step(SetTable(eUID::DataStore, RIRADataStore::kMasterUserName, record),
                   L"Failed to set table of DataStore") &&
      endsSetUp) {
    // Recorded as "unlocked", which a drive without a password reports as "security off".
    SetMode(session, eMode_Unlocked, L"Failed to set data on table of DataStore, ret: ");
  }
  return session.Finish();
}
