#include "Dev/CPL/HOSTOPS/system_object.h"

#include <algorithm>
#include <csignal>
#include <cstring>
#include <limits>
#include <optional>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "mac/bundle.h"
#include "mac/clock.h"
#include "mac/process.h"
#include "mac/registry.h"

namespace fs = ghc::filesystem;
using tp_strutils::UTF8ToWide;
using tp_strutils::WideToUTF8;

namespace {

constexpr wchar_t kModule[] = L"CPLSystemImplMac";

mac::NSTask TaskFor(const CPLProcessInfo& process) {
  mac::NSTask task;
  const std::string program = WideToUTF8(process.program);
  if (process.argumentList.empty() && !process.arguments.empty()) {
    task.launchPath = "/bin/bash";
    task.arguments = {"-c", "\"" + program + "\" " + WideToUTF8(process.arguments)};
  } else {
    task.launchPath = program;
    for (const std::wstring& argument : process.argumentList)
      task.arguments.push_back(WideToUTF8(argument));
  }
  return task;
}

// None for a process that may take as long as it wants.
std::optional<std::chrono::seconds> LimitOf(const CPLProcessInfo& process) {
  constexpr uint64_t kLongest = 100ull * 365 * 24 * 3600;  // beyond it the clock would overflow
  if (process.waitSeconds == CPLProcessInfo::kNoLimit ||
      process.waitSeconds == std::numeric_limits<uint64_t>::max())
    return {};
  return std::chrono::seconds(std::min(process.waitSeconds, kLongest));
}

// In a folder each entry counts for a block at least, or millions of empty files would be nothing.
// What can't be looked at is beyond every limit.
uintmax_t SizeOf(const fs::path& path) try {
  constexpr uintmax_t kBlock = 4096;
  if (!fs::exists(path)) return 0;
  if (!fs::is_directory(path)) return fs::file_size(path);
  uintmax_t size = 0;
  for (const fs::path& file : fs::recursive_directory_iterator(path)) {
    const bool isFile = fs::is_regular_file(fs::symlink_status(file));
    size += std::max(isFile ? fs::file_size(file) : 0, kBlock);
  }
  return size;
} catch (const fs::filesystem_error&) {
  return std::numeric_limits<uintmax_t>::max();
}

bool WritesTooMuch(const CPLProcessInfo& process) {
  return !process.written.empty() && SizeOf(WideToUTF8(process.written)) > process.mostWritten;
}

// False: still running when the time was over, or it has written too much.
bool EndsInTime(mac::NSTask& task, std::optional<std::chrono::seconds> limit,
                const CPLProcessInfo& process) {
  using namespace std::chrono_literals;
  if (process.stop == nullptr && process.written.empty()) return task.waitUntilExit(limit);
  const mac::Deadline end(limit ? *limit : std::chrono::milliseconds::max(), 2s);
  while (!task.waitUntilExit(1s)) {
    const bool isStopped = process.stop != nullptr && *process.stop;
    if (isStopped || end.Left() == 0s || WritesTooMuch(process)) return false;
  }
  return !WritesTooMuch(process);
}

// Waits as long as the request says, and notes there what is left. False: it must be ended.
bool WaitForEnd(mac::NSTask& task, CPLProcessInfo& process) {
  const auto limit = LimitOf(process);
  const auto start = mac::Uptime();
  const bool ended = EndsInTime(task, limit, process);
  if (!limit) return ended;
  const auto waited = std::chrono::duration_cast<std::chrono::seconds>(mac::Uptime() - start);
  process.waitSeconds -=
      std::min<uint64_t>(process.waitSeconds, ended ? waited.count() : process.waitSeconds);
  return ended;
}

bool TellFinder(const char* request) {
  return mac::NSAppleScript(std::string("tell application \"Finder\" to ") + request)
      .executeAndReturnError()
      .has_value();
}

}  // namespace

bool CPLSystemImplMac::ExecuteProcess(CPLProcessInfo& process, std::string* output) {
  mac::NSTask task = TaskFor(process);
  task.captureOutput = output != nullptr;
  if (!task.launch()) return false;
  if (!WaitForEnd(task, process)) {
    task.endGroup();  // it would go on writing into folders that the caller is about to delete
    process.exitStatus = SIGKILL;
    return false;
  }
  process.exitStatus = task.terminationStatus();
  if (process.exitStatus != 0) return false;
  if (output) *output = WideToUTF8(UTF8ToWide(task.output()));  // nothing, unless it is UTF-8
  return true;
}

bool CPLSystemImplMac::ExecuteProcessAsUser(CPLProcessInfo& process) {
  return ExecuteProcess(process, nullptr);
}

bool CPLSystemImplMac::CheckIsProcessRunning(const wchar_t* name) {
  if (!name || !*name) return false;
  const std::string wanted = "/" + WideToUTF8(name);
  const auto applications = mac::runningApplications();
  return std::any_of(applications.begin(), applications.end(), [&](const auto& application) {
    const std::string path = mac::proc_pidpath(application.processIdentifier);
    const size_t slash = path.rfind('/');
    return slash != std::string::npos && path.compare(slash, std::string::npos, wanted) == 0;
  });
}

bool CPLSystemImplMac::Restart() { return TellFinder("restart"); }
bool CPLSystemImplMac::Shutdown() { return TellFinder("shut down"); }

bool CPLSystemImplMac::CheckIsProcessRunning(unsigned long processId) {
  // No process has a number beyond these; -1 is what a caller passes who knows none.
  if (processId == 0 || processId > std::numeric_limits<pid_t>::max()) return false;

  const mac::CFRunLoopRef loop = mac::CFRunLoopGetCurrent();
  const auto ended = [loop, processId] {
    TP_LOG_AS("CheckIsProcessRunning", kModule, Failure,
              L"OrvendaTalveron UI Process killed/signalled, pid: " << processId);
    mac::CFRunLoopStop(loop);
  };
  mac::CFRunLoopSourceRef source;
  switch (mac::WatchProcessExit(static_cast<pid_t>(processId), ended, &source)) {
    case mac::ExitWatch::kNoSuchProcess:
      return false;
    case mac::ExitWatch::kFailed:
      TP_LOG(kModule, Failure,
             L"Error registering event with kqueue for death check, error: " << strerror(errno));
      return true;
    case mac::ExitWatch::kWatching:
      break;
  }
  mac::CFRunLoopAddSource(loop, source);
  mac::CFRunLoopRun();
  mac::CFRunLoopSourceInvalidate(source);
  return false;
}

bool CPLSystemImplMac::GetVersionFromFile(const std::wstring&, std::string& version) {
  const std::string whole =
      mac::NSBundle::mainBundle().objectForInfoDictionaryKey("CFBundleVersion");
  const size_t lastDot = whole.rfind('.');
  version = lastDot == std::string::npos ? "" : whole.substr(0, lastDot);
  return true;
}

bool CPLSystemImplMac::ReadTrim() {
  mac::io_iterator_t media;
  if (mac::IOServiceGetMatchingServices(mac::IOServiceMatching("AppleAPFSMedia"), media) !=
      mac::kIOReturnSuccess)
    return false;
  while (const mac::io_service_t medium = mac::IOIteratorNext(media)) {
    if (mac::IORegistryEntryCreateCFProperty(medium, "IOStorageFeatures")["Unmap"].asBool())
      return true;
  }
  return false;
}

bool CPLSystemImplMac::SetTrim(bool enable) {
  bool done = false;
  try {
    CPLProcessInfo tool;
    tool.program = OSAL::SystemUtilsImplMac::GetCurrentExeDir() + L"/trimtool";
    tool.argumentList = {enable ? L"enable" : L"disable"};
    done = ExecuteProcessAsUser(tool);  // no limit: it waits for the user's answer
  } catch (const std::exception&) {
    // The product's own folder cannot be found.
  }
  if (!done) TP_LOG(kModule, Failure, L"TRIM command failed or cancelled");
  return done;
}

void CPLSystemImplMac::ForceKillFilefetcher() {
  mac::NSTask task;
  task.launchPath = "/usr/bin/killall";
  task.arguments = {"filefetcher"};
  task.launch();
}
