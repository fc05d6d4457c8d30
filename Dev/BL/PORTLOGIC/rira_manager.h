// The manager, and the frame of all its operations at a drive: make the drive's security object,
// bring it up, look at its mode, then take the operation's own steps. The first that fails ends it.

#pragma once

#include <functional>
#include <initializer_list>
#include <string>

#include "Dev/BL/PORTLOGIC/manager.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

inline constexpr wchar_t kModule[] = L"PORTLOGIC";  // in log records

// The modes that an operation accepts.
enum Modes : unsigned {
  kUnchecked = 0,  // it doesn't even ask for the status
  kFactory = 1u << ISIL_PortableSSD::eMode_Factory,
  kNotSetUp = 1u << ISIL_PortableSSD::eMode_NotSetUp,
  kSecurityOff = 1u << ISIL_PortableSSD::eMode_SecurityOff,
  kUnlocked = 1u << ISIL_PortableSSD::eMode_Unlocked,
  kLocked = 1u << ISIL_PortableSSD::eMode_Locked,
  kAnyMode = ~0u,
};
constexpr Modes operator|(Modes left, Modes right) {
  return static_cast<Modes>(static_cast<unsigned>(left) | static_cast<unsigned>(right));
}

constexpr bool kReaderUnlessKnown = true;

struct Operation {
  const char* name;  // in log records
  Modes modes;
  const char* initFailure = "Failed Init";
  bool readerUnlessKnown = false;  // what a drive counts as that doesn't say what it is
};

// A drive that is ready for an operation's own steps.
struct Drive {
  const ISILDevIndex& index;
  Owned<ISIL_PortableSSD> security = nullptr;
  bool hasReader = false;

  ISIL_PortableSSD* operator->() const { return security.get(); }
};

struct Step {
  IPSSD::eResult result;  // the operation's, when the step fails
  std::string failure;    // for the log; empty: it writes its own, or none
  std::function<int(Drive&)> act;
};

// Whether `act` answers 1. When it doesn't, or throws, `failure` is logged.
bool Done(const char* operation, const std::string& failure, const std::function<int()>& act);

// In which mode the drive is after a step that may have changed it. None: it doesn't say.
std::optional<int> ModeNow(const char* operation, Drive& drive);

// As `Done`, for a step that brings the drive into `mode`. Its answer may get lost, and then the
// drive knows best.
bool Reaches(const char* operation, Drive& drive, ISIL_PortableSSD::eMode mode,
             const std::function<int()>& act);

// password.cpp. Whether a drive that had no password has this one, after a step that failed.
bool HasTaken(const char* operation, Drive& drive, const std::string& password);

// fingerprints.cpp. 1 also for a drive without a reader.
int RemoveAllFingerprints(const char* operation, Drive& drive);
// The reader takes no finger any more, and whoever follows the enrolment hears that it has ended.
void BreakEnrolment(const char* operation, Drive& drive);

class RIRAMgr : public IPSSD {
 public:
  // PORTLOGIC.cpp
  void Init() override {}
  void Release() override { delete this; }
  void SetZOR(const ISILManager* manager, const ISILDevIndexList* list) override;
  void SetDIM(const IDIM*) override {}
  void SetHOSTOPS(const ICPLManager* platform) override;
  void SetBlockRelinkEvent(eRelinkEvent event) override;
  eRelinkEvent GetBlockedRelinkEvent() const override;

  // state.cpp
  int GetState(unsigned char disk, Status& status, bool& hasFingerprints) override;
  int GetState(const ISILDevIndex* index, Status& status, bool& hasFingerprints) override;
  int GetRbuf(unsigned char disk, unsigned int& value) override;

  // password.cpp
  int SetPassword(unsigned char disk, const std::string& password) override;
  int SetPassword(const ISILDevIndex* index, const std::string& password) override;
  int RemovePassword(unsigned char disk, const std::string& password) override;
  int ChangePassword(unsigned char disk, const std::string& oldPassword,
                     const std::string& newPassword) override;
  int ValidatePassword(unsigned char disk, const std::string& password) override;

  // lock.cpp
  int Unlock(unsigned char disk, const std::string& password) override;
  int Unlock(const ISILDevIndex* index, const std::string& password) override;
  int Lock(unsigned char disk, const std::string& password) override;
  int Lock(const ISILDevIndex* index, const std::string& password) override;
  int Relink(unsigned char disk) override;
  bool IsNews(eDeviceEvent event, const std::string& devicePath) const override;
  std::optional<unsigned char> FindDisk(const std::string& devicePath) const override;

  // fingerprints.cpp
  int FP_EnrollStart(unsigned char disk, uint8_t slot) override;
  int FP_EnrollStart(const ISILDevIndex* index, uint8_t slot) override;
  int FP_EnrollState(unsigned char disk, eFpState& state) override;
  int FP_EnrollState(const ISILDevIndex* index, eFpState& state) override;
  int FP_EnrollCancel(unsigned char disk) override;
  int FP_EnrollCancel(const ISILDevIndex* index) override;
  int FP_Remove(unsigned char disk, uint8_t slot) override;
  int FP_Remove(const ISILDevIndex* index, uint8_t slot) override;
  int FP_SetName(unsigned char disk, uint8_t slot, std::string& name) override;
  int FP_SetName(const ISILDevIndex* index, uint8_t slot, const std::string& name) override;

  // setup.cpp
  int SetMasterName(unsigned char disk, const std::string& name) override;
  int SetMasterName(unsigned char disk, const std::string& name,
                    const std::string& password) override;
  int SetMasterName(const ISILDevIndex* index, const std::string& name) override;
  int SetMasterName(const ISILDevIndex* index, const std::string& name,
                    const std::string& password) override;
  int InitTCG(unsigned char disk, bool anyMode) override;
  int Revert(unsigned char disk, const std::string& psid, bool anyMode) override;
  int CheckPSID(unsigned char disk, const std::string& psid, bool anyMode) override;

  // images.cpp
  int Update_SArea(unsigned char disk, const std::wstring& path) override;
  int Update_FW(unsigned char disk, const unsigned char* image, unsigned long length) override;
  int Update_BB(unsigned char disk, const unsigned char* image, unsigned long length) override;

 private:
  // frame.cpp
  const ISILDevIndex* IndexOf(const char* operation, unsigned char disk) const;  // null: logged
  int Run(const Operation& operation, const ISILDevIndex* index,
          std::initializer_list<Step> steps) const;
  int Run(const Operation& operation, unsigned char disk, std::initializer_list<Step> steps) const;
  // For what would spoil another such operation at the drive, or be spoilt by it (sole_change.h).
  int RunAlone(const Operation& operation, const ISILDevIndex* index,
               std::initializer_list<Step> steps) const;
  int RunAlone(const Operation& operation, unsigned char disk,
               std::initializer_list<Step> steps) const;
  eResult Open(const Operation& operation, Drive& drive) const;
  static eResult Check(const Operation& operation, Drive& drive);
  static eResult ResultOf(const Operation& operation, const Step& failed, int answer);
  std::optional<bool> IsFPCapable(const ISILDevIndex& index) const;  // none: it doesn't say

  int GetStateInternal(const ISILDevIndex* index, Status& status, bool& hasFingerprints) const;
  bool SetDiskOffline(const ISILDevIndex& index) const;
  int SendAway(Drive& drive, eRelinkEvent reason) const;
  int AwaitReturn(unsigned char disk, const std::string& before, std::string& after) const;

  const ISILManager* manager_ = nullptr;
  const ISILDevIndexList* list_ = nullptr;
  const ICPLManager* platform_ = nullptr;
  eRelinkEvent blockedRelinkEvent_ = eRelinkEvent_None;
};
