// First use of a USB-NVMe drive: takes its security over from the factory.

#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"
#include "mac/host.h"

namespace {

constexpr unsigned char kLifeCycleInactive = 8;  // the Locking SP has never been activated
constexpr unsigned char kLifeCycleUnreadable = 0xFF;

// What everybody may do from then on: read the drive's own record, and read and name its users.
constexpr eUID kForAnybody[] = {
    eUID::ACE_DataStore_Get_All,    eUID::ACE_User1_Set_CommonName, eUID::ACE_User2_Set_CommonName,
    eUID::ACE_User3_Set_CommonName, eUID::ACE_User4_Set_CommonName, eUID::ACE_Authority_Get_All,
};

// What the owners of enrolled fingers may do: lock and unlock.
constexpr eUID kForUsers[] = {
    eUID::ACE_MBRControl_Set_DoneToDOR,
    eUID::ACE_Locking_GlobalRange_Set_RdLocked,
    eUID::ACE_Locking_GlobalRange_Set_WrLocked,
};

}  // namespace

int ZOR_UsbNVMeWithTCG::InitTCGDevice() {
  return InOneTurn(__func__, [&]() -> int {
    Bytes msid;
    WipeAtEnd wipe(msid);
    const int read = ReadMSID("InitTCGDevice", msid);
    if (read != eResult_Done) return read;

    bool isFresh = false;
    const int owned = TakeOwnership(msid, isFresh);
    if (owned == eResult_Done && isFresh) return GrantRights(std::move(msid));
    return IsHalfSetUp(msid) ? GrantRights(std::move(msid)) : owned;
  });
}

// An earlier first use was cut short after the drive had changed hands: nobody may read its record
// yet, which comes with the rights, and its administrator finds it empty.
bool ZOR_UsbNVMeWithTCG::IsHalfSetUp(const Bytes& msid) {
  if (CheckStatus() == eResult_Done || !m_info.structVersion.empty()) return false;
  const Bytes never(RIRADataStore::kOurStructVersion.size());
  ScopedSession session(this, "InitTCGDevice");
  return session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, msid, false),
                      L"Failed to begin the session, ret: ") &&
         session.Step(GetTable(eUID::DataStore, RIRADataStore::kStructVersion, never.size()),
                      L"Failed to get data from data store") &&
         m_parser.GetBytes(1) == never;
}

// Activates the Locking SP and replaces the drive owner's credential by one that nobody knows.
int ZOR_UsbNVMeWithTCG::TakeOwnership(const Bytes& msid, bool& isFresh) {
  constexpr char kOperation[] = "InitTCGDevice";
  ScopedSession session(this, kOperation);
  if (!session.Step(session.Begin(eUID::AdminSP, eUID::SID, msid, true),
                    L"Failed to begin the session, ret: ") ||
      !session.Step(GetTable(eUID::LockingSP, eColumn::LifeCycle),
                    L"Failed to get life cycle information")) {
    return session.Finish();
  }
  const unsigned lifeCycle = m_parser.GetUint8(4);
  if (lifeCycle == kLifeCycleUnreadable) {
    session.Step(eResult_Failed, L"Failed to get life cycle information");
    return session.Finish();
  }
  isFresh = lifeCycle == kLifeCycleInactive;
  if (!isFresh) {
    TP_LOG_AS(kOperation, kModule, Failure, L"Already initialized, state: " << lifeCycle);
    return eResult_Done;
  }

  Bytes credential(32);
  WipeAtEnd wipe(credential);
  const auto replaceCredential = [&] {
    const bool drawn = mac::SecRandomCopyBytes(credential.data(), credential.size()) == 0;
    return drawn ? SetTable(eUID::C_PIN_SID, eColumn::PIN, credential) : int{eResult_Failed};
  };
  session.Step(Activate(eUID::LockingSP), L"Failed to activate") &&
      session.Step(replaceCredential(), L"Failed to take ownership");
  return session.Finish();
}

// Prepares the Locking SP, whose administrator still has the factory credential, for all else that
// this object does.
int ZOR_UsbNVMeWithTCG::GrantRights(Bytes&& msid) {
  const std::vector<eUID> users(std::begin(kFingerprintUsers), std::end(kFingerprintUsers));
  ScopedSession session(this, "InitTCGDevice");
  bool done = session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, std::move(msid), true),
                           L"Failed to begin the session, ret: ");
  for (const eUID ace : kForAnybody) {
    done = done && session.Step(GrantAccessPermission(eUID::Anybody, ace),
                                L"Failed to grant the permission");
  }
  for (const eUID ace : kForUsers) {
    done = done && session.Step(GrantAccessPermissionToAllUsers(users, ace),
                                L"Failed to grant the permission");
  }
  done = done && session.Step(SetTable(eUID::Admin2, eColumn::Enabled, eToken::True),
                              L"Failed to enable the user");
  for (const eUID user : users) {
    done = done &&
           session.Step(SetTable(user, eColumn::CommonName, Bytes()), L"Failed to set name") &&
           session.Step(SetTable(user, eColumn::Enabled, eToken::False),
                        L"Failed to initialize the user");
  }
  done = done &&
         session.Step(SetTable(eUID::DataStore, RIRADataStore::kStructVersion,
                               RIRADataStore::kOurStructVersion),
                      L"Failed to set struct version") &&
         session.Step(
             SetTable(eUID::DataStore, RIRADataStore::kTcgVersion, RIRADataStore::kOurTcgVersion),
             L"Failed to set TCG version") &&
         SetMode(session, eMode_NotSetUp, L"Failed to set mode");
  return session.Finish();
}
