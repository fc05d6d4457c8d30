// The portable-drive manager: everything that the owner of a portable drive can do with it, for all
// drive families alike.
//
//   auto logic = LoadObject<CreatePortLogicFunction>("PORTLOGIC", "CreateNew_RIRA");
//   logic->SetZOR(manager, list);
//   if (logic->Unlock(disk, password) == IPSSD::eResult_WrongPassword) ...
//
// Drives are named by their place in the device-index list (`disk`) or by their device index. Every
// operation looks at the drive afresh, runs on its caller's thread, and returns when the drive has
// answered. Several managers may work at the same time, also on one drive; one manager does one
// thing at a time. Nothing is thrown: an exception below counts as the failure of its step.
//
// Passwords, PSIDs and names are bytes that travel unchanged. None of them is logged or kept.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/CPL/manager.h"
#include "Dev/ZOR/ZORCommon/manager.h"

class IPSSD {
 public:
  // What the operations answer, as an int.
  enum eResult : int {
    eResult_Done = 1,
    eResult_NoDisk = 2,         // no such entry in the device-index list
    eResult_NoIndex = 3,        // a null device index
    eResult_NotPortable = 4,    // nobody serves the security of this drive
    eResult_InitFailed = 5,     // the drive doesn't answer
    eResult_StatusFailed = 6,   // it doesn't say how it is, or whether a password is right
    eResult_WrongPassword = 7,  // the drive's own word; `ChangePassword` answers 14 instead
    eResult_UnmountFailed = 8,
    eResult_UnlockFailed = 9,
    eResult_RelinkFailed = 10,  // locked or unlocked, but the computer doesn't know it yet
    eResult_WrongMode = 11,     // not offered in the drive's present mode, or beside another change
    eResult_RemovePasswordFailed = 12,
    eResult_SetPasswordFailed = 13,
    eResult_ChangePasswordFailed = 14,
    eResult_SetNameFailed = 15,
    eResult_InitTcgFailed = 16,
    eResult_RevertFailed = 17,
    eResult_EnrollFailed = 18,  // also while somebody follows another one at this reader
    eResult_EnrollStateFailed = 19,
    eResult_EnrollCancelFailed = 20,
    eResult_RemoveFingerprintFailed = 21,
    eResult_NameFingerprintFailed = 22,
    eResult_InvalidPath = 24,
    eResult_FirmwareRefused = 25,
    eResult_FirmwareCommitFailed = 26,
    eResult_ReadBridgeConfigFailed = 27,
    eResult_WriteBridgeConfigFailed = 28,
    eResult_BridgeFirmwareRefused = 29,
    eResult_ImageBeginFailed = 30,
    eResult_ImageWriteFailed = 31,
    eResult_ImageEndFailed = 32,
    eResult_ImageVerifyFailed = 33,
    eResult_ImageFinishFailed = 34,
    eResult_WrongPsid = 35,
    eResult_ReadBufferFailed = 36,
    eResult_LockFailed = 37,  // also where the drive's family can't be locked this way
  };

  struct FPStatus {
    bool enabled = false;
    std::string name;
  };

  struct Status {
    uint8_t mode = 0;  // ISIL_PortableSSD::eMode
    bool shadowImageValid = false;
    uint32_t secureAreaVersion = 0;  // 0: none
    std::string masterUserName;
    std::vector<FPStatus> fingerprints;  // by slot; empty without a reader
  };

  // How an enrolment goes.
  enum eFpState : uint8_t {
    eFpState_NoChange = 0,  // for a second
    eFpState_Progress = 1,
    eFpState_ThirdStep = 2,  // progress, too
    eFpState_Done = 3,       // the fingerprint has its default name
    eFpState_Cancelled = 4,  // the drive or another request has ended it, or there was none
  };

  // Why a portable drive leaves the bus and comes back. Whoever relinks one tells the manager
  // before, which says so of all its relinks until it is told another reason.
  enum eRelinkEvent : uint8_t {
    eRelinkEvent_None = 0,
    eRelinkEvent_SecureErase = 1,
    eRelinkEvent_Update = 2,
    eRelinkEvent_Revert = 3,
    eRelinkEvent_Lock = 4,  // stored by `Lock` itself
    eRelinkEvent_Performance = 5,
  };

  // What the service hears of a device.
  enum eDeviceEvent : uint8_t { eDeviceEvent_Arrived = 1, eDeviceEvent_Left = 2 };

  static constexpr uint8_t kAllFingerprints = 127;

  virtual ~IPSSD() = default;
  virtual void Init() = 0;  // does nothing
  virtual void Release() = 0;

  // All three stay the caller's, and may be replaced between operations. Nothing works without the
  // first, nor `Unlock` without the last.
  virtual void SetZOR(const ISILManager* manager, const ISILDevIndexList* list) = 0;
  virtual void SetDIM(const IDIM* disks) = 0;  // not used
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;

  // Any mode. On failure `status` and `hasFingerprints` stay as they were, after up to three
  // attempts. Give it an empty record: fingerprints are added to those that are there.
  virtual int GetState(unsigned char disk, Status& status, bool& hasFingerprints) = 0;
  virtual int GetState(const ISILDevIndex* index, Status& status, bool& hasFingerprints) = 0;

  // When a drive does what it is asked but its answer gets lost, passwords and locks are reported
  // as they then are.
  //
  // The drive has no password yet, and has been set up (see `SetMasterName`).
  virtual int SetPassword(unsigned char disk, const std::string& password) = 0;
  virtual int SetPassword(const ISILDevIndex* index, const std::string& password) = 0;

  // These two make the drive leave the bus, and return when it is back in its place in the
  // service's list. With any other list they don't wait for it. A drive that isn't back within 20 s
  // is `eResult_RelinkFailed`.
  //
  // Unmounts what the locked drive shows, which may take ten seconds. It comes back with the
  // owner's volumes.
  virtual int Unlock(unsigned char disk, const std::string& password) = 0;
  virtual int Unlock(const ISILDevIndex* index, const std::string& password) = 0;

  // Whatever is mounted or open; but the drive that the Mac runs from, or its user works from, stays
  // as it is. Only USB-NVMe drives can do it.
  virtual int Lock(unsigned char disk, const std::string& password) = 0;
  virtual int Lock(const ISILDevIndex* index, const std::string& password) = 0;

  // Fingerprints go with the password, also those that `GetState` doesn't know of.
  virtual int RemovePassword(unsigned char disk, const std::string& password) = 0;

  // Fingerprints, in slots 0 to 3, of an unlocked drive that has a password. After `FP_EnrollStart`
  // ask `FP_EnrollState` again and again until it says done or cancelled, or cancel. Whoever
  // removes a fingerprint or the password, locks or reverts the drive meanwhile cancels it, too.
  virtual int FP_EnrollStart(unsigned char disk, uint8_t slot) = 0;
  virtual int FP_EnrollStart(const ISILDevIndex* index, uint8_t slot) = 0;
  virtual int FP_EnrollState(unsigned char disk, eFpState& state) = 0;
  virtual int FP_EnrollState(const ISILDevIndex* index, eFpState& state) = 0;
  virtual int FP_EnrollCancel(unsigned char disk) = 0;
  virtual int FP_EnrollCancel(const ISILDevIndex* index) = 0;
  virtual int FP_Remove(unsigned char disk, uint8_t slot) = 0;  // or `kAllFingerprints`
  virtual int FP_Remove(const ISILDevIndex* index, uint8_t slot) = 0;
  virtual int FP_SetName(unsigned char disk, uint8_t slot, std::string& name) = 0;
  virtual int FP_SetName(const ISILDevIndex* index, uint8_t slot, const std::string& name) = 0;

  virtual int ChangePassword(unsigned char disk, const std::string& oldPassword,
                             const std::string& newPassword) = 0;

  // The owner's name, at most 128 bytes. On a new drive it is also the choice between life with
  // and without a password; when that was cut short, it is finished by asking again. Later the form
  // fits the drive: with its password, if it has one.
  virtual int SetMasterName(unsigned char disk, const std::string& name) = 0;
  virtual int SetMasterName(unsigned char disk, const std::string& name,
                            const std::string& password) = 0;
  virtual int SetMasterName(const ISILDevIndex* index, const std::string& name) = 0;
  virtual int SetMasterName(const ISILDevIndex* index, const std::string& name,
                            const std::string& password) = 0;

  // Images, for drives without a password. What they bring shows after `Relink`. The file of a
  // secure area holds whole MiB, and behind them its version (8 bytes) and information.
  virtual int Update_SArea(unsigned char disk, const std::wstring& path) = 0;
  virtual int Update_FW(unsigned char disk, const unsigned char* image, unsigned long length) = 0;
  virtual int Update_BB(unsigned char disk, const unsigned char* image, unsigned long length) = 0;

  // `Revert` ERASES THE DRIVE, and leaves it as `InitTCG` does. Without `anyMode` a drive must be
  // new for `InitTCG` and locked for the others. New USB-NVMe drives don't say that they are: they
  // want `anyMode`.
  virtual int InitTCG(unsigned char disk, bool anyMode) = 0;
  virtual int Revert(unsigned char disk, const std::string& psid, bool anyMode) = 0;
  virtual int CheckPSID(unsigned char disk, const std::string& psid, bool anyMode) = 0;

  virtual int ValidatePassword(unsigned char disk, const std::string& password) = 0;  // unlocked

  // The drive leaves the bus and comes back, and is waited for as above. After
  // `eResult_RelinkFailed` the list knows whether it has stayed or is lost (`IsThere`). Its volumes
  // are written out first, but files that are open are torn off. The drive that the Mac runs from,
  // or its user works from, stays.
  virtual int Relink(unsigned char disk) = 0;

  virtual int GetRbuf(unsigned char disk, unsigned int& value) = 0;  // ISIL_PortableSSD::GetRbuf

  virtual void SetBlockRelinkEvent(eRelinkEvent event) = 0;
  virtual eRelinkEvent GetBlockedRelinkEvent() const = 0;

  // Whether anybody is to hear that this portable drive has come or gone, by its device text. Not
  // of one that was relinked and is back in its place, but that it left to be locked, and that it
  // came back from an unlock or a revert. The service repeats departures after a refresh: that of a
  // locked drive, which is back by then, is news only once. Waits while a drive is away, since it
  // may be that one.
  virtual bool IsNews(eDeviceEvent event, const std::string& devicePath) const = 0;
  // The drive that this path names, or has named before a relink. None: it isn't in the list.
  virtual std::optional<unsigned char> FindDisk(const std::string& devicePath) const = 0;
};

// 1, and a manager that the caller frees with `Release`; 4 when none could be made.
extern "C" int CreateNew_RIRA(IPSSD** out);
using CreatePortLogicFunction = int (*)(IPSSD**);
