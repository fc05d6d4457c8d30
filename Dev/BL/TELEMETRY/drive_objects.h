// What the telemetry engine asks of drives themselves. No device-family plug-in of today makes
// these objects, so nobody answers yet. Results are 1 for success.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/manager.h"

// A log that is read in pages.
class ISILDevTelemetryLog {
 public:
  static constexpr int kPageSize = 512;

  virtual ~ISILDevTelemetryLog() = default;
  virtual void Release() = 0;
  virtual int ReadPage(int32_t offset) = 0;
  // Of the page that was read last.
  virtual std::string GetVersion() = 0;
  virtual int32_t GetSize() = 0;  // of the whole log
  virtual std::vector<uint8_t> GetData() = 0;
};

// A log that the drive writes for the host.
class ISILDevHostInitLog {
 public:
  static constexpr char kInterface[] = "{F36E276E-7AE5-4B4E-8BA7-13C0A54A8D89}";

  virtual ~ISILDevHostInitLog() = default;
  virtual void Release() = 0;
  virtual int ReadDump() = 0;
  virtual const std::vector<uint8_t>& GetData() const = 0;
};

// The storage layer as the host has lent it: nothing, before it has.
struct Storage {
  const ISILManager* manager = nullptr;
  const ISILDevIndexList* drives = nullptr;

  explicit operator bool() const { return manager != nullptr && drives != nullptr; }

  // An object for the drive at this position of the list; null when there is none.
  template <class Interface>
  Owned<Interface> Make(unsigned drive, const char* id = Interface::kInterface) const {
    const ISILDevIndex* index = nullptr;
    if (!*this || drives->GetDevIndex(&index, drive) != ZOR_OK) return nullptr;
    return HandedOut<Interface>([&](Interface** out) {
      void* object = nullptr;
      const eZOR_Err result = manager->CreateObj(&object, index, id);
      *out = static_cast<Interface*>(object);
      return result;
    });
  }
};
