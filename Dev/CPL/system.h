// The host as a system: its programs, restart and shutdown, TRIM.

#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "Dev/CPL/manager.h"

// A program to run. With an `argumentList`, or without any arguments, it is started directly and
// each element reaches it as one argument, unchanged. The text `arguments` goes through the shell:
// only for fixed texts of our own that need a pipe.
struct CPLProcessInfo {
  static constexpr uint64_t kNoLimit = 0xFFFFFFFF;  // so is the largest 64-bit number

  bool launchFlag = true;           // not read on this platform
  uint64_t waitSeconds = kNoLimit;  // counted down while waiting
  int64_t exitStatus = 0;           // written once the program has run
  std::wstring program;
  std::wstring arguments;
  std::wstring caption;  // not read on this platform
  std::vector<std::wstring> argumentList;

  // As soon as it is set, the time is over. Null: nobody stops the program.
  const std::atomic<bool>* stop = nullptr;

  // A file or folder that it writes, and how many bytes that may come to. A program that goes
  // beyond is one whose time is over, also when that shows only at its end: nobody else knows what
  // an archive or a server sends it. It is looked at each second. Empty: nobody looks.
  std::wstring written;
  uint64_t mostWritten = 0;
};

class ICPLSystem {
 public:
  static constexpr const char* kInterface = kCPLSystem;

  virtual ~ICPLSystem() = default;
  virtual void Release() = 0;

  // Runs a program to its end. True when it ended with status 0; only then its standard output
  // replaces `output`, which may be null. A program that cannot be started leaves `exitStatus` as
  // it was. One that is still running after `waitSeconds` is ended with all that it started, and
  // `exitStatus` is not 0.
  virtual bool ExecuteProcess(CPLProcessInfo& process, std::string* output) = 0;
  virtual bool ExecuteProcessAsUser(CPLProcessInfo& process) = 0;  // the same, without output

  // Whether the user runs an application whose executable has exactly this name.
  virtual bool CheckIsProcessRunning(const wchar_t* name) = 0;

  // True when the host has accepted the request.
  virtual bool Restart() = 0;
  virtual bool Shutdown() = 0;

  // Blocks until the process has ended, then false. True: it could not be watched. Runs the calling
  // thread's run loop, so each watch needs a thread of its own.
  virtual bool CheckIsProcessRunning(unsigned long processId) = 0;

  virtual bool GetBinaryResource(const char*, unsigned int, unsigned int,
                                 std::vector<unsigned char>&) = 0;  // true, without doing anything

  // The version of the running program, without its last part; empty when it has none. The path is
  // not read. Always true.
  virtual bool GetVersionFromFile(const std::wstring& path, std::string& version) = 0;

  virtual bool SetFileAttributeNormal(const std::wstring& path) = 0;         // true, does nothing
  virtual int CheckAndSetServiceStatus(const std::string& serviceName) = 0;  // 0, does nothing

  virtual bool ReadTrim() = 0;
  // Asks the user for administrator rights, and blocks until the answer.
  virtual bool SetTrim(bool enable) = 0;

  virtual void ForceKillFilefetcher() = 0;  // all downloads of the outside program; doesn't wait

  // Nothing to read or set on this platform: false.
  virtual bool ReadRIRABetterPerformanceState(const std::wstring& instancePath) = 0;
  virtual bool SetRIRABetterPerformanceState(const std::wstring& instancePath, bool enable) = 0;
};
