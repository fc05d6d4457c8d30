// The security of the maker's portable drives: password, lock, owner's name, fingerprints, secure
// area, firmware. Each drive family implements it in a plug-in of its own.
//
// One object serves one request, on one thread:
//
//   const auto object = Make<ISIL_PortableSSD>(*manager, index);
//   object->Init(hasReader); object->CheckStatus(); object->GetMode(); ...
//
// Operations that act on the drive answer an `eResult`: 1 means that the drive has confirmed them,
// and every other value is a failure, after which out-parameters are as the caller left them unless
// an operation says otherwise.
//
// Texts are bytes and travel unchanged. The order of the virtual operations is part of the contract
// with separately built plug-ins.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/interface_ids.h"

class ISIL_PortableSSD {
 public:
  static constexpr const char* kInterface = kInterfacePortableSsd;

  // `IPSSD` has results of the same name, but with other numbers: there 7 is a wrong password.
  enum eResult : int32_t {
    eResult_Done = 1,
    eResult_Failed = 2,  // or not offered by this family
    eResult_StdException = 5,
    eResult_Unclear = 6,   // the drive may have done it: its answer got lost
    eResult_NotAsked = 7,  // a step before it failed, and the drive has heard nothing of it
  };

  enum eMode : uint8_t {
    eMode_Factory = 0,      // security never initialised
    eMode_NotSetUp = 1,     // initialised; neither password nor "no password" chosen yet
    eMode_SecurityOff = 2,  // no password
    eMode_Unlocked = 3,     // password set
    eMode_Locked = 4,
  };

  // What the fingerprint reader says of its last command.
  enum eFP_Status : uint32_t {
    eFP_EnrollFailed = 3,
    eFP_EnrollDone = 4,
    eFP_EnrollStep1 = 6,
    eFP_EnrollStep2 = 7,
    eFP_EnrollStep3 = 8,
    eFP_EnrollStep4 = 9,
    eFP_CommandDone = 0x40,
    eFP_CommandRunning = 0x41,
    eFP_CommandEnded = 0x42,
  };

  // The configuration block of the USB bridge, as the bridge returns and takes it.
  struct BridgeConfig_ASMedia {
    unsigned char bytes[128] = {};
  };

  static constexpr unsigned kFingerprintSlots = 4;  // numbered from 0

  virtual ~ISIL_PortableSSD() = default;
  virtual void Release() = 0;

  virtual int Init(bool fingerprintCapable) = 0;  // once, before anything else
  virtual int InitTCGDevice() = 0;                // from `eMode_Factory` to `eMode_NotSetUp`
  virtual int CheckStatus() = 0;                  // refreshes what the getters below return

  // Here and in `CheckPSID`, `eResult_Failed` is the drive's own word: it is the wrong one.
  virtual int ValidatePassword(const std::string& password) = 0;
  virtual int Unlock(const std::string& password) = 0;
  virtual int SetPassword(const std::string& password) = 0;
  virtual int DeletePassword(const std::string& password) = 0;
  virtual int ChangePassword(const std::string& oldPassword, const std::string& newPassword) = 0;
  virtual int SetMasterUserName(const std::string& name, const std::string& password) = 0;
  virtual int SetMasterUserNameWithoutPassword(const std::string& name) = 0;

  // Enrolment goes on after `BeginToEnrollFingerprint`: ask for its status until it ends, then name
  // the slot, or cancel.
  virtual int BeginToEnrollFingerprint(unsigned int slot) = 0;
  virtual int GetFingerprintStatus(unsigned int slot, bool& enrolled) = 0;  // of the last check
  virtual int GetFingerprintEnrollStatus(eFP_Status& status) = 0;
  virtual int CancelToEnrollFingerprint() = 0;
  virtual int RemoveFingerprint(unsigned int slot) = 0;
  virtual int SetFingerprintInfo(unsigned int slot, const std::string& name) = 0;  // "": not in use

  // A secure-area image is written in this order: begin, chunks of `GetChunkSize` bytes in
  // ascending order, end, verify, finish. `ShadowAreaWrite` may append to the chunk.
  virtual int ShadowAreaBegin(unsigned long size, bool write) = 0;  // whole MiB; false: read back
  virtual int ShadowAreaWrite(unsigned long offset, std::vector<unsigned char>& chunk) = 0;
  virtual int ShadowAreaEnd() = 0;
  virtual int ShadowAreaFinish(std::vector<unsigned char>& version,
                               std::vector<unsigned char>& trailer) = 0;
  virtual int ShadowAreaVerify(unsigned long size) = 0;

  virtual int FirmwareImageDownload(std::vector<unsigned char>& chunk, unsigned long offset) = 0;
  virtual int FirmwareImageCommit() = 0;
  // Its top byte tells which firmware image fits. 0 after a failure.
  virtual int GetRbuf(unsigned int& value) = 0;

  virtual int GetBridgeASICType(unsigned short& type) = 0;
  virtual int ReadBridgeConfig(BridgeConfig_ASMedia& config) = 0;
  virtual int WriteBridgeConfig(BridgeConfig_ASMedia& config) = 0;
  virtual int WriteBridgeFirmware(std::vector<unsigned char>& image) = 0;
  virtual int Relink() = 0;  // the drive leaves and comes back, and shows what it now may

  virtual int Lock(const std::string& password) = 0;
  virtual int Revert(std::string psid) = 0;  // to `eMode_Factory`; erases the user's data
  virtual int CheckPSID(const std::string& psid) = 0;
  virtual int GetRandomKey(unsigned long long& key) = 0;
  virtual int FactoryReset(unsigned long long key) = 0;  // 0: the form without a key
  virtual int SecureErase() = 0;

  // These send nothing: they answer from the last `CheckStatus`, which must have answered 1. Texts
  // stay valid until the next one.
  virtual unsigned char GetMode() const = 0;              // an `eMode`
  virtual const char* GetMasterUserName() const = 0;      // ends with a zero byte
  virtual unsigned int GetSAreaVersion() const = 0;       // 0: none
  virtual unsigned char GetFingerprintCount() const = 0;  // enrolled ones
  // Null: a family without reader.
  virtual const char* GetFingerprintName(unsigned int slot) const = 0;
  virtual bool IsShadowImageValid() const = 0;
  virtual std::string GetModelNumber() const = 0;  // this and the next two: empty in many families
  virtual std::string GetFirmware() const = 0;
  virtual std::string GetSerialNumber() const = 0;
  virtual unsigned long long GetChunkSize() const = 0;  // for `ShadowAreaWrite`, in bytes
};
