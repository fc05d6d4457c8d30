// The portable drives with an NVMe drive behind a USB bridge.
//
// Three languages reach them, all through the object's one SCSI transfer:
//   - TCG Storage for password, lock, names and the drive's record of its state (`RIRADataStore`).
//     Calls travel in sessions (scoped_session.h), as packets (com_packet.h);
//   - vendor security protocols for the secure area and the fingerprint reader;
//   - vendor SCSI blocks for the bridge, and for NVMe commands that it passes on.
//
// The transfer answers 1 also when the drive or its bridge refused a command, so every command's
// result goes through `Judge`.
//
// Each group of operations has a file of its own.

#pragma once

#include <functional>

#include "Dev/ZOR/SILU17/com_packet.h"
#include "Dev/ZOR/SILU17/module.h"
#include "Dev/ZOR/SILU17/scoped_session.h"
#include "Dev/ZOR/ZORCommon/errors.h"
#include "Dev/ZOR/ZORCommon/nvme_records.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "Dev/ZOR/ZORCommon/security_block.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class BridgeChip;

// What level-0 discovery says of a drive's security.
struct TCGLevel0Info {
  static constexpr uint16_t kNoComId = 0xFFFF;

  uint8_t lockingSupported = 0;
  uint8_t lockingEnabled = 0;
  uint8_t locked = 0;
  uint8_t mbrEnabled = 0;  // a password is set
  uint8_t mbrDone = 0;     // and the drive is unlocked
  uint16_t baseComID = kNoComId;
};

// The first 144 bytes of the Locking SP's DataStore table: offsets and sizes of its fields.
struct RIRADataStore {
  static constexpr unsigned long long kStructVersion = 0;  // 2 bytes
  static constexpr unsigned long long kMode = 2;
  static constexpr unsigned long long kShadowImageValid = 3;
  static constexpr unsigned long long kSAreaVersion = 4;  // 8 bytes
  static constexpr unsigned long long kTcgVersion = 12;   // 4 bytes
  static constexpr unsigned long long kMasterUserName = 16;
  static constexpr size_t kNameLength = 128;
  static constexpr size_t kSize = kMasterUserName + kNameLength;

  // The versions that this object writes and understands.
  static const std::vector<unsigned char> kOurStructVersion;
  static const std::vector<unsigned char> kOurTcgVersion;
};

class ZOR_UsbNVMeWithTCG : public ISIL_PortableSSD {
 public:
  using Bytes = std::vector<unsigned char>;

  // What a `CheckStatus` found.
  struct RIRAInfo {
    uint8_t mode = eMode_Factory;
    uint8_t isShadowImageValid = 0;
    uint8_t fingerprintCount = 0;
    Bytes structVersion;
    Bytes sAreaVersion;
    Bytes tcgVersion;
    Bytes masterUserName = Bytes(1);            // with a zero byte behind it
    std::vector<std::string> fingerprintNames;  // both: one entry per slot, or none
    Bytes fingerprintEnabled;
  };

  // Functions of the vendor protocol FDh.
  enum eSPSP : uint16_t {
    eSPSP_ShadowAreaControl = 3,
    eSPSP_ShadowAreaWrite = 4,
  };

  // Takes the transfer over. `isZaphe`: the drive is of that model, whose bridge wants other
  // firmware.
  ZOR_UsbNVMeWithTCG(IScsiXfer* transfer, bool isZaphe);

  void Release() override { delete this; }

  int Init(bool fingerprintCapable) override;  // usb_nvme_drive.cpp
  int InitTCGDevice() override;                // usb_nvme_setup.cpp

  // usb_nvme_password.cpp
  int ValidatePassword(const std::string& password) override;
  int SetPassword(const std::string& password) override;
  int DeletePassword(const std::string& password) override;
  int ChangePassword(const std::string& password, const std::string& newPassword) override;
  int SetMasterUserName(const std::string& name, const std::string& password) override;
  int SetMasterUserNameWithoutPassword(const std::string& name) override;

  // usb_nvme_fingerprints.cpp
  int BeginToEnrollFingerprint(unsigned int slot) override;
  int GetFingerprintStatus(unsigned int slot, bool& enrolled) override;
  int GetFingerprintEnrollStatus(eFP_Status& status) override;
  int CancelToEnrollFingerprint() override;
  int RemoveFingerprint(unsigned int slot) override;
  int SetFingerprintInfo(unsigned int slot, const std::string& name) override;

  // usb_nvme_secure_area.cpp
  int ShadowAreaBegin(unsigned long size, bool write) override;
  int ShadowAreaWrite(unsigned long offset, Bytes& chunk) override;
  int ShadowAreaEnd() override;
  int ShadowAreaFinish(Bytes& version, Bytes& trailer) override;
  int ShadowAreaVerify(unsigned long size) override;

  // usb_nvme_tunnel.cpp
  int FirmwareImageDownload(Bytes& chunk, unsigned long offset) override;
  int FirmwareImageCommit() override;
  int GetRbuf(unsigned int& value) override;
  int SecureErase() override;

  // usb_nvme_bridge.cpp
  int GetBridgeASICType(unsigned short& type) override;
  int ReadBridgeConfig(BridgeConfig_ASMedia& config) override;
  int WriteBridgeConfig(BridgeConfig_ASMedia& config) override;
  int WriteBridgeFirmware(Bytes& image) override;
  int Relink() override;

  // usb_nvme_lock.cpp
  int Lock(const std::string& password) override;
  int Unlock(const std::string& password) override;
  int Revert(std::string psid) override;
  int CheckPSID(const std::string& psid) override;
  int GetRandomKey(unsigned long long& key) override;
  int FactoryReset(unsigned long long key) override;

  // usb_nvme_status.cpp
  int CheckStatus() override;
  unsigned char GetMode() const override;
  const char* GetMasterUserName() const override;
  unsigned int GetSAreaVersion() const override;
  unsigned char GetFingerprintCount() const override;
  const char* GetFingerprintName(unsigned int slot) const override;  // "" beyond the known ones
  bool IsShadowImageValid() const override;
  std::string GetModelNumber() const override;
  std::string GetFirmware() const override;
  std::string GetSerialNumber() const override;
  unsigned long long GetChunkSize() const override;

  Bytes GetCDB() const { return m_cdb.ToRaw(); }  // the security command that was sent last

 private:
  friend class ScopedSession;

  // By slot: an enrolled finger is a user of the Locking SP.
  static constexpr eUID kFingerprintUsers[kFingerprintSlots] = {eUID::User1, eUID::User2,
                                                                eUID::User3, eUID::User4};

  static constexpr unsigned kTimeout = 30;  // seconds, for every command but slow ones

  enum eProtocol : uint8_t { kTcg = 0x01, kComIdManagement = 0x02, kReader = 0xF0, kVendor = 0xFD };

  // Runs an operation's body. An exception ends here, logged under the operation's name; a standard
  // one's text stands between `before` and `after`.
  template <class Body>
  static int Guarded(const char* operation, Body body,
                     const wchar_t* before = L"Unexpected std exception, what: ",
                     const wchar_t* after = L"");

  // As `Guarded`, for what takes more than one session: nobody else gets to the drive in between.
  template <class Body>
  int InOneTurn(const char* operation, Body body) {
    return Guarded(operation, [&]() -> int {
      const Owned<IDriveTurn> turn(m_pScsiXfer->TakeTurn());
      return turn ? body() : eResult_NotAsked;
    });
  }

  // Of a command that has just been sent: the transfer's own result, but 13 instead of 1 when the
  // sense data says that it was refused.
  int Judge(int transferResult);

  // SECURITY PROTOCOL OUT and IN; the size of `data` is the length. 1 or 2; a failure is logged as
  // `operation`'s, with what `Judge` said behind the text.
  int SecurityOut(const char* operation, uint8_t protocol, uint16_t spsp, const Bytes& data,
                  const wchar_t* failure = L"Failed DataOut, ret: ");
  int SecurityIn(const char* operation, uint8_t protocol, uint16_t spsp, Bytes& data,
                 const wchar_t* failure = L"Failed DataIn, ret: ");

  // The vendor protocol FDh. 1 or 2.
  int SendPortableCommand(eSPSP spsp, const Bytes& data);
  int RecvPortableCommand(eSPSP spsp, Bytes& data);

  // usb_nvme_session.cpp. One method call on `object` in the open session, with the parameters that
  // `add` appends. 1 or 2, as all below; a failure is logged as `operation`'s. The answer is then
  // in `m_parser`.
  int Call(const char* operation, eUID object, eUID method,
           const std::function<void(PayloadMaker&)>& add);
  int Execute(const char* operation, const PayloadMaker& payload);
  int ExecuteCommand(const PayloadMaker& payload);
  int SendTCGCommand(const Bytes& comPacket);
  int GetTCGResponse();

  // Whether the credential opens a session: 1, 2 when the drive has refused it, or 6.
  int Prove(const char* operation, eUID sp, eUID authority, const std::string& credential,
            const wchar_t* failure);

  // What `ScopedSession` is made of.
  int StartSession(eUID sp, eUID authority, const Bytes& credential);
  int EndSession();
  int StartTransaction();
  int EndTransaction(eToken status);
  int MarkTransaction(const char* operation, eToken mark, eToken status);
  int StackReset();

  // usb_nvme_tables.cpp. One table access each, in the open session. A column's value is then token
  // 4 of the answer, and the bytes of a byte table are token 1; read them before anything else is
  // sent.
  int GetTable(eUID row, eColumn column);
  int GetTable(eUID table, unsigned long long first, unsigned long long count);
  int SetTable(eUID row, eColumn column, const Bytes& value);
  int SetTable(eUID row, eColumn column, eToken value);
  int SetTable(eUID table, unsigned long long offset, const Bytes& bytes);
  int Activate(eUID sp);
  int RevertTPer();
  int GrantAccessPermission(eUID authority, eUID ace);
  int GrantAccessPermissionToAllUsers(std::vector<eUID> users, eUID ace);  // four of them

  // The drive's factory credential, which opens the Locking SP while no password is set. Never
  // empty when the answer is 1; log records are `operation`'s. Wipe it after use.
  int ReadMSID(const char* operation, Bytes& msid);

  // Steps that several operations share. False: one failed, and the session knows.
  struct Flag {
    eUID row;
    eColumn column;
    eToken value;
    const wchar_t* failure;
  };
  bool SetFlags(ScopedSession& session, std::initializer_list<Flag> flags);
  bool SetPins(ScopedSession& session, const Bytes& pin);  // of both administrators
  bool SetMode(ScopedSession& session, eMode mode, const wchar_t* failure);

  static Bytes AsBytes(const std::string& text) { return {text.begin(), text.end()}; }

  // Runs an NVMe command, which may carry data to the drive. 1 when the drive has carried it out,
  // or will with the next reset if that may be; else 2.
  int RunThroughBridge(const char* operation, const NVMeAdminCommandSet& command,
                       Bytes* data = nullptr, bool mayNeedReset = false);
  BridgeChip Bridge();

  // Parts of single operations.
  int ChangeLock(const char* operation, const std::string& password, eMode mode,
                 std::initializer_list<Flag> flags);
  int TakeOwnership(const Bytes& msid, bool& isFresh);
  int GrantRights(Bytes&& msid);
  bool IsHalfSetUp(const Bytes& msid);
  int ReadStatus();
  int ReadFingerprints();
  void KeepStatus(const Bytes& record);
  int RemovePins(const char* operation, const std::string& password);
  void RemoveAllFingerprints(const char* operation);
  int WriteMasterUserName(const char* operation, const std::string& name, Bytes credential,
                          bool endsSetUp);
  int MarkImageInvalid(const char* operation);
  int MarkImageValid(const char* operation, const Bytes& version);
  int SendToReader(const char* operation, uint16_t function, const Bytes& data);
  int GetResponseForFP();

  SecurityBlock m_cdb;
  unsigned m_timeout = kTimeout;  // of security commands
  Owned<IScsiXfer> m_pScsiXfer;
  bool m_isZaphe;
  TCGLevel0Info m_level0;
  bool m_isFPCapable = false;
  uint32_t m_hsn = 0;  // the session's numbers: the host's and the drive's
  uint32_t m_tsn = 0;
  ResponseParser m_parser;
  unsigned m_status = 0;  // of the last call
  RIRAInfo m_info;
};

template <class Body>
int ZOR_UsbNVMeWithTCG::Guarded(const char* operation, Body body, const wchar_t* before,
                                const wchar_t* after) try {
  return body();
} catch (const NVMeCmdException& e) {
  TP_LOG_AS(operation, kModule, Failure, L"NVMe Command Exception, errorCode: " << int{e.kind});
  return eResult_Failed;
} catch (const std::exception& e) {
  TP_LOG_AS(operation, kModule, Failure, before << e.what() << after);
  return eResult_StdException;
}
