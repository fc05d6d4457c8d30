// The portable drives that have neither fingerprint reader nor TCG Storage: what they don't need,
// and what they can't do.

#pragma once

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

class PlainPortable : public ISIL_PortableSSD {
 public:
  void Release() override { delete this; }

  // They come initialised.
  int Init(bool) override { return eResult_Done; }
  int InitTCGDevice() override { return eResult_Done; }

  int BeginToEnrollFingerprint(unsigned int) override { return NotSupported(__func__); }
  int GetFingerprintStatus(unsigned int, bool&) override { return NotSupported(__func__); }
  int GetFingerprintEnrollStatus(eFP_Status&) override { return NotSupported(__func__); }
  int CancelToEnrollFingerprint() override { return NotSupported(__func__); }
  int RemoveFingerprint(unsigned int) override { return NotSupported(__func__); }
  int SetFingerprintInfo(unsigned int, const std::string&) override {
    return NotSupported(__func__);
  }
  int Lock(const std::string&) override { return NotSupported(__func__); }
  int Revert(std::string) override { return NotSupported(__func__); }
  int CheckPSID(const std::string&) override { return NotSupported(__func__); }
  int SecureErase() override { return NotSupported(__func__); }

 protected:
  // `module` is the plug-in's word in the log.
  explicit PlainPortable(const wchar_t* module) : module_(module) {}

  int NotSupported(const char* operation) const {
    TP_LOG_AS(operation, module_, Failure, L"Doesn't support this feature");
    return eResult_Failed;
  }

 private:
  const wchar_t* const module_;
};
