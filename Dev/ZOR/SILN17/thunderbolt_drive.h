// The Thunderbolt portable drive.
//
// It speaks a vendor security protocol: each request is one SECURITY PROTOCOL IN or OUT command
// whose protocol-specific value names the function (`eSPSP`), and whose data is a page of 512 bytes
// but for the secure area's image. The kernel driver hands it on as an NVMe security command.
//
// Passwords travel encrypted, each with a challenge that the drive has just given
// (thunderbolt_password.cpp). The drive alone judges them; this side keeps none.
//
// The other groups of operations stand in thunderbolt_secure_area.cpp and
// thunderbolt_maintenance.cpp.

#pragma once

#include <array>
#include <optional>

#include "Dev/ZOR/DeviceObjects/plain_portable.h"
#include "Dev/ZOR/DeviceObjects/secure_area.h"
#include "Dev/ZOR/ZORCommon/security_block.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class ZOR_PortableWithTBMac : public PlainPortable {
 public:
  using Bytes = std::vector<unsigned char>;

  // Functions of the vendor protocol.
  enum eSPSP : uint16_t {
    eSPSP_SetMasterUser = 0x00,  // the first name or password
    eSPSP_GetMasterUser = 0x01,
    eSPSP_UpdateMasterUser = 0x02,  // another name or password, or no password
    eSPSP_ShadowAreaControl = 0x03,
    eSPSP_ShadowAreaWrite = 0x04,
    eSPSP_ShadowAreaRead = 0x05,
    eSPSP_Unlock = 0x06,
    eSPSP_ValidatePassword = 0x07,
    eSPSP_FactoryReset = 0x08,
    eSPSP_GetRandomKey = 0x09,
    eSPSP_GetCurrentRIRAInfo = 0x0A,
    eSPSP_ShadowAreaChallenge = 0x0B,
    eSPSP_AuthChallenge = 0x20,  // with the key under which passwords are encrypted
    eSPSP_ReEnumeration = 0x32,  // never gets to the drive: its kernel driver takes the link down
  };

  // `scsi` is null: nothing travels by it.
  ZOR_PortableWithTBMac(Owned<IScsiXfer> scsi, Owned<ISNTXfer> snt, const std::string& devicePath)
      : PlainPortable(kModule, L"Buffer Overflow while copying"),
        m_pScsiXfer(std::move(scsi)),
        m_pSntXfer(std::move(snt)),
        m_devPath(devicePath) {}

  int CheckStatus() override;

  int ValidatePassword(const std::string& password) override;
  int Unlock(const std::string& password) override;
  int SetPassword(const std::string& password) override;
  int DeletePassword(const std::string& password) override;
  int ChangePassword(const std::string& password, const std::string& newPassword) override;
  int SetMasterUserName(const std::string& name, const std::string& password) override;
  int SetMasterUserNameWithoutPassword(const std::string& name) override;

  int ShadowAreaBegin(unsigned long size, bool write) override;
  int ShadowAreaWrite(unsigned long offset, Bytes& chunk) override;
  int ShadowAreaEnd() override;
  int ShadowAreaFinish(Bytes& version, Bytes& trailer) override;
  int ShadowAreaVerify(unsigned long size) override;

  int FirmwareImageDownload(Bytes& chunk, unsigned long offset) override;
  int FirmwareImageCommit() override;
  int GetRbuf(unsigned int& value) override;
  int Relink() override;
  int GetRandomKey(unsigned long long& key) override;
  int FactoryReset(unsigned long long key) override;

  unsigned char GetMode() const override;
  const char* GetMasterUserName() const override;
  unsigned int GetSAreaVersion() const override;
  unsigned char GetFingerprintCount() const override { return 0; }
  const char* GetFingerprintName(unsigned int) const override { return nullptr; }
  bool IsShadowImageValid() const override;
  std::string GetModelNumber() const override;  // always 40 characters: zeros in place of blanks
  std::string GetFirmware() const override;
  std::string GetSerialNumber() const override;
  unsigned long long GetChunkSize() const override { return 32768; }

  // It has no USB bridge.
  int GetBridgeASICType(unsigned short&) override { return NotSupported(__func__); }
  int ReadBridgeConfig(BridgeConfig_ASMedia&) override { return NotSupported(__func__); }
  int WriteBridgeConfig(BridgeConfig_ASMedia&) override { return NotSupported(__func__); }
  int WriteBridgeFirmware(Bytes&) override { return NotSupported(__func__); }

 private:
  static constexpr wchar_t kModule[] = L"SILN17";
  static constexpr size_t kPage = PortablePage::kSize;

  // A password request: the step that it asks for, and where in the page the cipher stands.
  struct PasswordRequest {
    eSPSP function;
    uint8_t step;
    size_t cipherAt;
  };

  // One request, as part of the operation under whose name a failure is logged. 1, 2 or 6.
  int Send(const char* operation, eSPSP function, Bytes& data,
           const wchar_t* failure = L"Failed DataOut, ret: ");
  int Send(const char* operation, eSPSP function, PortablePage page) {
    return Send(operation, function, page.bytes);
  }
  int Receive(const char* operation, eSPSP function, Bytes& data,
              const wchar_t* failure = L"Failed DataIn, ret: ");

  // The size of `data` is the length of the transfer. 1, 2 when the drive refuses, or 6 when nobody
  // knows whether it has done it.
  int SendCommand_DataIn(eSPSP function, Bytes& data);
  int SendCommand_DataOut(eSPSP function, Bytes& data);
  using Exchange = int (ISNTXfer::*)(SNTOutput_D2H&, const SNTInput_H2D&, unsigned char*,
                                     unsigned long, unsigned);
  int SendCommand(const char* name, Exchange exchange, const wchar_t* failure, Bytes& data);
  Bytes GetCDB() const { return m_cdb.ToRaw(); }  // of the last command

  // Fills `cipher`, 256 bytes, with the passwords and a new challenge, readable to the drive only.
  // An empty `newPassword` is left out.
  bool EncryptPassword(Bytes& cipher, const std::string& password, const std::string& newPassword);
  int SendPassword(const char* operation, const PasswordRequest& request,
                   const std::string& password, const std::string& newPassword = "");
  int UpdateName(const std::string& name, const std::string& password);

  SecurityBlock m_cdb;
  Owned<IScsiXfer> m_pScsiXfer;  // null, and nobody uses it
  Owned<ISNTXfer> m_pSntXfer;
  std::string m_devPath;                    // nobody reads it
  std::optional<SecureAreaKey> m_sareaKey;  // from the first chunk on

  // The drive's answers to the last `CheckStatus`: its state, and its owner with a closing zero.
  std::array<unsigned char, kPage> m_currentInfo{};
  std::array<unsigned char, kPage + 1> m_masterInfo{};
};
