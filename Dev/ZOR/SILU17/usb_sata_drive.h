// The portable drives with a SATA drive behind a USB bridge.
//
// The drive is asked through its SMART logs: pages of 512 bytes at addresses of the maker's own. It
// judges every password itself, and aborts a command that it refuses. Two protocols are in the
// field:
//   - legacy: passwords travel as they are, the secure area by a vendor command;
//   - log: a password to be checked travels as a salted digest, the secure area through SMART logs,
//     each chunk with a proof.
// A new password travels as it is in both.
//
// Each group of operations has a file of its own, usb_sata_*.cpp.

#pragma once

#include <optional>

#include "Dev/ZOR/DeviceObjects/plain_portable.h"
#include "Dev/ZOR/DeviceObjects/secure_area.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

class BridgeChip;

class ZOR_UsbAtaWithSAT : public PlainPortable {
 public:
  using Bytes = std::vector<unsigned char>;

  // Takes both transfers over.
  ZOR_UsbAtaWithSAT(IAtaXfer* ataXfer, IScsiXfer* scsiXfer);

  int CheckStatus() override;

  int ValidatePassword(const std::string& password) override;  // legacy: only of a locked drive
  int Unlock(const std::string& password) override;
  int SetPassword(const std::string& password) override;
  int DeletePassword(const std::string& password) override;
  int ChangePassword(const std::string& oldPassword, const std::string& newPassword) override;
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

  int GetBridgeASICType(unsigned short& type) override;
  int ReadBridgeConfig(BridgeConfig_ASMedia& config) override;
  int WriteBridgeConfig(BridgeConfig_ASMedia& config) override;
  int WriteBridgeFirmware(Bytes& image) override;
  int Relink() override;

  int GetRandomKey(unsigned long long& key) override;
  int FactoryReset(unsigned long long key) override;  // log protocol only

  unsigned char GetMode() const override;
  const char* GetMasterUserName() const override;
  unsigned int GetSAreaVersion() const override;
  bool IsShadowImageValid() const override;
  std::string GetModelNumber() const override;
  std::string GetFirmware() const override;
  std::string GetSerialNumber() const override;
  unsigned long long GetChunkSize() const override;

  unsigned char GetFingerprintCount() const override {
    NotSupported(__func__);
    return 0;
  }
  const char* GetFingerprintName(unsigned int) const override {
    NotSupported(__func__);
    return nullptr;
  }

 protected:
  // Each command runs on a transfer of its own.
  IAtaXfer* NewTransfer() const { return ataXfer_->Clone(); }

 private:
  enum Protocol { kLegacy, kLog };

  // One page of a SMART log. Both throw `ZORCommandsLExcept`.
  Bytes ReadLog(uint8_t log) const;
  void WriteLog(uint8_t log, const PortablePage& page) const;

  // The digest by which the log protocol knows a password: 32 bytes, to be wiped after use. False
  // when the drive gives no salts.
  bool GetHashedPassword(const std::string& password, Bytes& digest);

  // A password that the drive is to check, in the form of its protocol: put into a page, and a page
  // with nothing else.
  void PutProof(PortablePage& page, PageField field, const std::string& password);
  PortablePage ProofPage(const std::string& password);

  int TryChange(const std::string& oldPassword, const std::string& newPassword);

  void SendLegacyControl(const PortablePage& page) const;
  void WriteWithProof(Bytes& chunk);

  BridgeChip Bridge() const;

  const Owned<IAtaXfer> ataXfer_;
  const Owned<IScsiXfer> scsiXfer_;
  std::optional<SecureAreaKey> secureAreaKey_;  // once it was needed
  bool hasSalts_ = true;                        // the drive has given some for the last digest

  // What the last `CheckStatus` found.
  Bytes status_;
  Bytes masterPage_ = Bytes(PortablePage::kSize + 1);  // callers point into it, to its closing zero
  std::string rbuf_;
  std::string serialNumber_;  // all 20 characters
  Protocol protocol_ = kLegacy;
};
