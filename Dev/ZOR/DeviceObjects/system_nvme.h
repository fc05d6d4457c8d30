// The service by which the system's own driver tells who and how an NVMe drive is.

#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

#include "mac/smart.h"

// The system's driver and the drives behind it take one question at a time from this process.
class ZORLock {
 public:
  static std::mutex& GetInstance();
};

class SystemNvmeService {
 public:
  enum Answer { ANSWERED = 1, FAILED = 2 };

  // `drive` is the drive's device path. All texts must outlive the object.
  SystemNvmeService(const wchar_t* module, std::string drive)
      : module_(module), drive_(std::move(drive)) {}

  // Both fill a buffer of 4096 bytes. A standard exception says that the path can't be read.
  // `operation` is what the log calls them.
  Answer Identify(const char* operation, uint32_t kind, std::vector<uint8_t>& data);
  Answer GetLogPage(const char* operation, uint32_t page, std::vector<uint8_t>& data);

 private:
  template <class Question>
  Answer Ask(const char* operation, Question question);
  void _GetSMARTPluginInterface();

  const wchar_t* const module_;
  const std::string drive_;
  mac::IOCFPlugInInterface plugIn_;
  mac::IONVMeSMARTInterface service_;  // found when it is first needed
};
