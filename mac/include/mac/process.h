// Programs: who runs, and starting others. Names are compared whole and with letter case. The layer
// reaps its own children: nobody calls waitpid(-1) or touches SIGCHLD.

#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "mac/run_loop.h"

namespace mac {

uid_t getuid();  // the modelled user's id
std::string NSUserName();

std::vector<pid_t> proc_listpids(std::optional<uid_t> user = {});  // none: all; ascending
std::string proc_pidpath(pid_t);  // executable; "" when the process has gone
std::string proc_name(pid_t);     // its file name, never cut
std::optional<uid_t> proc_uid(pid_t);
std::optional<long long> proc_starttime(pid_t);  // grows from start to start; none: it has gone
std::optional<pid_t> FindProgram(const std::string& fileName, std::optional<uid_t> user = {});

enum class ExitWatch { kWatching, kNoSuchProcess, kFailed };  // kFailed: errno says why
// `ended` runs once, on the loop to which `source` is added.
ExitWatch WatchProcessExit(pid_t, std::function<void()> ended, CFRunLoopSourceRef* source);

struct NSRunningApplication {
  pid_t processIdentifier;
  bool activateWithOptions(int options) const;  // recorded
};
std::vector<NSRunningApplication> runningApplications();  // of this user

class NSTask {
 public:
  std::string launchPath;  // a Mac path such as /bin/sh, or a file of the product
  std::vector<std::string> arguments;
  std::map<std::string, std::string> environment;  // added to the caller's
  std::string currentDirectoryPath;                // empty: the caller's
  std::string standardInput;                       // given whole; empty: nothing to read
  int standardInputFile = -1;                      // in its place an open file, which stays yours
  bool captureError = false;                       // else the caller's own standard error
  bool captureOutput = true;  // else it goes nowhere: for what outlives its starter

  bool launch();  // false: errno, and launchError() for people
  bool waitUntilExit(std::optional<std::chrono::seconds> limit = {});  // false: still running
  bool isRunning() const;
  void terminate();  // SIGTERM to the program; nothing after its end
  void endGroup();   // ends it and all that it started, and returns then
  pid_t processIdentifier() const;
  int terminationStatus() const;  // exit status, or the signal's number
  int terminationReason() const;  // 1 exit, 2 signal
  std::string output() const;     // whole once waitUntilExit was true
  std::string errorOutput() const;
  std::string launchError() const;

 private:
  std::shared_ptr<struct TaskState> state_;  // shared with the thread that reads the output
};

// `/bin/sh -c text`: its whole output; none when it cannot start or the output is not UTF-8.
std::optional<std::string> ShellOutput(const std::string& text);

// The file behind a fixed Mac path such as /usr/bin/unzip; a path that does not exist where there
// is none.
std::string HostPath(const std::string& macPath);

class NSAppleScript {
 public:
  explicit NSAppleScript(std::string source);
  std::optional<std::string> executeAndReturnError();  // none: error or cancelled; "" is success

 private:
  std::string source_;
};

}  // namespace mac
