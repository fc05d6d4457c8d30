// The frame in which all NVMe admin commands run: build the entry, send it, judge the completion.

#pragma once

#include <cstddef>
#include <cstdint>

#include "Dev/ZOR/ZORCommon/errors.h"
#include "Dev/ZOR/ZORCommon/nvme_records.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// The record about a command that the drive completed with an error. The status code stands in it
// twice.
struct NVMeRefusalText {
  const wchar_t* module;
  const wchar_t* beforeType;
  const wchar_t* beforeCode;
  const wchar_t* beforeSameCode;
  const wchar_t* end;
};
inline constexpr NVMeRefusalText kNVMeRefusal = {L"ZORCommands", L"Not GenenericStatus, SCT: ",
                                                 L", SCC: ", L", SCG: ", L""};

// What an operation reports when it fails.
struct NVMeReport {
  const char* operation;                                                 // in the log
  NVMeCmdException::eError refused = NVMeCmdException::STATUS_NOT_GOOD;  // by the drive
  bool tellsResults = false;  // the kind tells the transfer's results apart; else it's OTHER
  const wchar_t* failed = L"SendAdminCmd failed, err: ";  // the transfer's result follows ...
  const wchar_t* failedEnd = L"";                         // ... unless this is null
  const NVMeRefusalText* refusal = &kNVMeRefusal;
};

// The kind of exception that stands for a failed transfer's result.
NVMeCmdException::eError NVMeKindOf(int transferResult);

// The one data phase that a command has, if any.
struct NVMeData {
  enum Direction { NONE, TO_DRIVE, FROM_DRIVE };

  Direction direction = NONE;
  uint8_t* buffer = nullptr;
  size_t length = 0;
};

// Returns what the drive says of the command. Throws when the transfer fails.
NVMeCQE SendNVMeAdmin(INVMeXfer& transfer, const NVMeAdminCommandSet& command, const NVMeData& data,
                      const NVMeReport& report, unsigned timeout = kCommandTimeout);

// Throws unless the drive has carried the command out.
void CheckNVMeCompletion(const NVMeCQE& completion, const NVMeReport& report);

// Throws, for commands whose success looks different.
[[noreturn]] void RefuseNVMeCompletion(const NVMeCQE& completion, const NVMeReport& report);
