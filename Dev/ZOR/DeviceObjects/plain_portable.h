// The portable drives that have neither fingerprint reader nor TCG Storage: what they don't need,
// what they can't do, and how their operations fail.

#pragma once

#include <functional>
#include <string>
#include <type_traits>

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
  // `module` is the plug-in's word in the log, `overflow` what it says of a value that is too long.
  PlainPortable(const wchar_t* module, const wchar_t* overflow)
      : module_(module), overflow_(overflow) {}

  // Ends an operation: the text is logged, the result is its answer.
  struct Refusal {
    std::wstring text;
    int result = eResult_Failed;
  };

  // What it means that the drive aborted a command. Drives refuse wrong passwords in this way, and
  // whatever doesn't fit their state.
  enum class Abort { kRefusal, kError };

  // Runs an operation's body, which answers for itself or, when it returns nothing, 1. What it
  // throws is logged under the operation's name, but for a refusal by the drive.
  template <class Body>
  int Guarded(const char* operation, Body body, Abort abort = Abort::kRefusal) const {
    if constexpr (std::is_void_v<decltype(body())>) {
      const auto done = [&]() -> int {
        body();
        return eResult_Done;
      };
      return Run(operation, done, abort);
    } else {
      return Run(operation, body, abort);
    }
  }

  // Steps within an operation. They throw a `Refusal`.
  void SetNameAndPassword(const std::string& name, const std::string& password);  // first set-up
  static void ExpectInformationSet(int result);

  int NotSupported(const char* operation) const {
    TP_LOG_AS(operation, module_, Failure, L"Doesn't support this feature");
    return eResult_Failed;
  }

 private:
  int Run(const char* operation, const std::function<int()>& body, Abort abort) const;

  const wchar_t* const module_;
  const wchar_t* const overflow_;
};
