// The frame around each operation of a device object: whatever is thrown becomes a log record and a
// result.
//
//   int ZORDevSTDBImmAta::Execute() {
//     return Frame(module_).Run([&] { command_.StandByImm(); });
//   }
//
// A body that returns nothing answers 1, any other answers for itself. What it stored before it
// failed stays.

#pragma once

#include <exception>
#include <type_traits>
#include <utility>

#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/errors.h"

// In what words a class reports a failure, and what a standard exception means to its callers.
struct FailureWords {
  const wchar_t* nvmeCommand = L"NVMe command exception, code: ";
  const wchar_t* standard = L"std::exception [";
  const wchar_t* standardEnd = L"]";
  int standardResult = DEV_STD_EXCEPTION;
};

// Drives behind USB-NVMe bridges.
inline constexpr FailureWords kBridgeIdentityWords{
    L"NVMe Command exception, code: ", L"std exception, what: ", L"", DEV_STD_EXCEPTION};
inline constexpr FailureWords kBridgeSmartWords{L"command exception, code: ",
                                                L"std exception, what: ", L"", DEV_FAILED};

class Frame {
 public:
  // `module` is the plug-in's word in the log. All texts must outlive the frame.
  explicit Frame(const wchar_t* module, const char* operation = "Execute",
                 const FailureWords& words = {})
      : module_(module), operation_(operation), words_(words) {}

  template <class Body>
  int Run(Body&& body) const {
    return Run(std::forward<Body>(body), [](int) { return DEV_FAILED; });
  }

  // `refused` turns the kind of a refused command into the result, or tries another way.
  template <class Body, class Refused>
  int Run(Body&& body, Refused&& refused) const try {
    if constexpr (std::is_void_v<decltype(body())>) {
      body();
      return DEV_OK;
    } else {
      return body();
    }
  } catch (const ZORCommandsLExcept& e) {
    Log(e);
    return refused(static_cast<int>(e.kind));
  } catch (const NVMeCmdException& e) {
    Log(e);
    return refused(static_cast<int>(e.kind));
  } catch (const std::exception& e) {
    Log(e);
    return words_.standardResult;
  }

 private:
  void Log(const ZORCommandsLExcept& e) const;
  void Log(const NVMeCmdException& e) const;
  void Log(const std::exception& e) const;

  const wchar_t* module_;
  const char* operation_;
  FailureWords words_;
};
