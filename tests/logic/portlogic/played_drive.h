// A portable drive that notes what it is asked, and fails where a test wants it to. The rest of the
// storage layer is real, and finds it in the place of a modelled one.

#pragma once

#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/manager.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "tests/support/played_storage.h"

struct Play {
  unsigned char mode = 0;
  std::string failing;  // the operation that fails
  bool throws = false;
  std::vector<std::string> asked;
  std::function<void(const std::string&)> meanwhile = [](const std::string&) {};

  int Ask(const std::string& operation) {
    asked.push_back(operation);
    meanwhile(operation);
    if (operation != failing) return 1;
    if (throws) throw std::runtime_error("played");
    return 2;
  }
};

class PlayedPortable : public ISIL_PortableSSD {
 public:
  explicit PlayedPortable(Play& play) : play_(play) {}

  void Release() override {
    play_.Ask("Release");
    delete this;
  }
  int Init(bool) override { return play_.Ask("Init"); }
  int InitTCGDevice() override { return play_.Ask("InitTCGDevice"); }
  int CheckStatus() override { return play_.Ask("CheckStatus"); }
  int ValidatePassword(const std::string&) override { return play_.Ask("ValidatePassword"); }
  int Unlock(const std::string&) override { return play_.Ask("Unlock"); }
  int SetPassword(const std::string&) override { return play_.Ask("SetPassword"); }
  int DeletePassword(const std::string&) override { return play_.Ask("DeletePassword"); }
  int ChangePassword(const std::string& old, const std::string& now) override {
    return play_.Ask("ChangePassword " + old + " " + now);
  }
  int SetMasterUserName(const std::string&, const std::string&) override {
    return play_.Ask("SetMasterUserName");
  }
  int SetMasterUserNameWithoutPassword(const std::string&) override {
    return play_.Ask("SetMasterUserNameWithoutPassword");
  }
  int BeginToEnrollFingerprint(unsigned) override { return play_.Ask("BeginToEnrollFingerprint"); }
  int GetFingerprintStatus(unsigned, bool& enrolled) override { return enrolled = true; }
  int GetFingerprintEnrollStatus(eFP_Status& status) override {
    status = eFP_EnrollStep1;
    return play_.Ask("GetFingerprintEnrollStatus");
  }
  int CancelToEnrollFingerprint() override { return play_.Ask("CancelToEnrollFingerprint"); }
  int RemoveFingerprint(unsigned slot) override {
    return play_.Ask("RemoveFingerprint " + std::to_string(slot));
  }
  int SetFingerprintInfo(unsigned slot, const std::string& name) override {
    return play_.Ask("SetFingerprintInfo " + std::to_string(slot) + name);
  }
  int ShadowAreaBegin(unsigned long, bool) override { return play_.Ask("ShadowAreaBegin"); }
  int ShadowAreaWrite(unsigned long offset, std::vector<unsigned char>&) override {
    return play_.Ask("ShadowAreaWrite " + std::to_string(offset));
  }
  int ShadowAreaEnd() override { return play_.Ask("ShadowAreaEnd"); }
  int ShadowAreaFinish(std::vector<unsigned char>&, std::vector<unsigned char>&) override {
    return play_.Ask("ShadowAreaFinish");
  }
  int ShadowAreaVerify(unsigned long) override { return play_.Ask("ShadowAreaVerify"); }
  int FirmwareImageDownload(std::vector<unsigned char>&, unsigned long offset) override {
    return play_.Ask("FirmwareImageDownload " + std::to_string(offset));
  }
  int FirmwareImageCommit() override { return play_.Ask("FirmwareImageCommit"); }
  int GetRbuf(unsigned&) override { return play_.Ask("GetRbuf"); }
  int GetBridgeASICType(unsigned short&) override { return 2; }
  int ReadBridgeConfig(BridgeConfig_ASMedia&) override { return play_.Ask("ReadBridgeConfig"); }
  int WriteBridgeConfig(BridgeConfig_ASMedia&) override { return play_.Ask("WriteBridgeConfig"); }
  int WriteBridgeFirmware(std::vector<unsigned char>&) override {
    return play_.Ask("WriteBridgeFirmware");
  }
  int Relink() override { return play_.Ask("Relink"); }
  int Lock(const std::string&) override { return play_.Ask("Lock"); }
  int Revert(std::string) override { return play_.Ask("Revert"); }
  int CheckPSID(const std::string&) override { return play_.Ask("CheckPSID"); }
  int GetRandomKey(unsigned long long&) override { return 2; }
  int FactoryReset(unsigned long long) override { return 2; }
  int SecureErase() override { return 2; }
  unsigned char GetMode() const override { return play_.mode; }
  const char* GetMasterUserName() const override { return "Ada"; }
  unsigned GetSAreaVersion() const override { return 7; }
  unsigned char GetFingerprintCount() const override { return 0; }
  const char* GetFingerprintName(unsigned) const override { return nullptr; }
  bool IsShadowImageValid() const override { return true; }
  std::string GetModelNumber() const override { return ""; }
  std::string GetFirmware() const override { return ""; }
  std::string GetSerialNumber() const override { return ""; }
  unsigned long long GetChunkSize() const override { return 32768; }

 private:
  Play& play_;
};

class PlayedManager : public PlayedStorageManager {
 public:
  PlayedManager(const ISILManager& real, Play& play) : real_(real), play_(play) {}

  eZOR_Err CreateObj(void** object, const ISILDevIndex* index, const char* id) const override {
    if (id != std::string(kInterfacePortableSsd)) return real_.CreateObj(object, index, id);
    if (play_.Ask("CreateObj") != 1) return ZOR_FAILED;
    *object = static_cast<ISIL_PortableSSD*>(new PlayedPortable(play_));
    return ZOR_OK;
  }

 private:
  const ISILManager& real_;
  Play& play_;
};
