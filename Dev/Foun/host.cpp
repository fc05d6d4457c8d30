/*
 * Answers questions about folders, processes, time and language with POSIX calls and the mac
 * wrappers. Callers pass and get mostly wide text, which is turned into UTF-8 on its way to the
 * system. GetSVCRunningDir builds on GetCurrentExeDir, so an exception from resolving the
 * program's folder passes through both. The two file openers share one helper that refuses
 * unsuitable paths before it touches the disk.
 */
#include "Dev/Foun/host.h"

#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

#include <fstream>

#include "Dev/Foun/user_data.h"
#include "mac/bundle.h"
#include "mac/clock.h"
#include "mac/host.h"

namespace OSAL {

using tp_strutils::UTF8ToWide;
using tp_strutils::WideToUTF8;

namespace {

// In bytes of UTF-8, not characters: a path of 100 three-byte characters is too long.
constexpr size_t kLongestPath = 254;

FILE* Open(const wchar_t* path, const char* mode) {
  const std::string narrow = WideToUTF8(path);
  // A path that cannot be converted whole would name another file.
  if (narrow.size() > kLongestPath || UTF8ToWide(narrow) != path) return nullptr;
  return fopen(narrow.c_str(), mode);
}

}  // namespace

const std::map<std::string, std::wstring> SystemUtilsImplMac::LANGUAGE_MAP = {
    {"en", L"Eng"}, {"ja", L"Jap"}, {"ru", L"Rus"}, {"es", L"Spa"}, {"ko", L"Kor"},
    {"it", L"Ita"}, {"pt", L"Por"}, {"zh", L"Chi"}, {"fr", L"Fra"}, {"de", L"Ger"}};

std::wstring SystemUtilsImplMac::GetCurrentExeDir() {
  const ghc::filesystem::path program = mac::NSGetExecutablePath();
  if (program.empty()) return {};
  // "/A/X.app/Contents/MacOS/x" gives "/A". canonical also resolves links, and throws when the
  // folder doesn't exist.
  return UTF8ToWide(ghc::filesystem::canonical(program.parent_path() / "../../..").string());
}

std::wstring SystemUtilsImplMac::GetSVCRunningDir() {
  const std::wstring libraries = GetCurrentExeDir();
  // The place of the libraries decides: below "Application Support" the product's folder is three
  // levels higher, otherwise it is the libraries' own. The ".." parts stay in the text unresolved.
  const bool installed = libraries.find(L"Application Support") != std::wstring::npos;
  return libraries + (installed ? L"/../../../" : L"/");
}

std::wstring SystemUtilsImplMac::GetCommonAppStorageDir() {
  return UTF8ToWide(mac::UserDirectory(mac::Directory::kApplicationSupport).value_or(""));
}

std::wstring SystemUtilsImplMac::GetUnzipExePath() { return L"/usr/bin/unzip"; }

ghc::filesystem::path SystemUtilsImplMac::MakeNativePath(const std::wstring& path) {
  return WideToUTF8(path);
}

ghc::filesystem::path SystemUtilsImplMac::MakeNativePathFromUTF8(const std::string& path) {
  return path;
}

pid_t SystemUtilsImplMac::GetCurrentProcessID() { return getpid(); }
pid_t SystemUtilsImplMac::GetCurrentProcessHandle() { return getpid(); }
pthread_t SystemUtilsImplMac::GetCurrentThreadID() { return pthread_self(); }

int SystemUtilsImplMac::GetProcessPriority(int pid) { return getpriority(PRIO_PROCESS, pid); }

bool SystemUtilsImplMac::SetProcessPriority(int pid, int priority) {
  // Lower numbers mean more processor time, and going lower normally needs root.
  return setpriority(PRIO_PROCESS, pid, priority) == 0;
}

bool SystemUtilsImplMac::SetThreadPriority(pthread_t thread, int priority) {
  sched_param parameters{};
  parameters.sched_priority = priority;
  // Unlike setpriority, this returns the error number itself, so 0 is success.
  return pthread_setschedparam(thread, SCHED_OTHER, &parameters) == 0;
}

void SystemUtilsImplMac::Sleep(unsigned long milliseconds) {
  mac::Sleep(std::chrono::milliseconds(milliseconds));
}

int64_t SystemUtilsImplMac::GetCurSystemTimeInMilliSeconds() {
  // One duration divided by another is a plain count, here of whole milliseconds since the epoch
  // of the clock.
  return mac::Now().time_since_epoch() / std::chrono::milliseconds(1);
}

void SystemUtilsImplMac::GetLocalTime(time_t& when, tm& out) { localtime_r(&when, &out); }

bool SystemUtilsImplMac::IsMachineBooted() {
  const auto boot = mac::sysctlbyname<int64_t>("kern.boottime");
  // Without a boot time the answer is false. Booted at second 1000, the host counts as up from
  // second 1100 on.
  return boot && mac::Now().time_since_epoch() / std::chrono::seconds(1) - *boot >= 100;
}

void SystemUtilsImplMac::MarkLastUpTime() {
  // Whole microseconds, as all its records are.
  const int64_t nanoseconds = mac::Now().time_since_epoch() / std::chrono::microseconds(1) * 1000;
  // Opened for appending, so earlier starts stay in the file and each call adds one 8-byte number
  // in the host's byte order.
  std::ofstream file(UserDataFolder() / "FITStartUpData", std::ios::binary | std::ios::app);
  file.write(reinterpret_cast<const char*>(&nanoseconds), sizeof nanoseconds);
}

std::wstring SystemUtilsImplMac::GetDefaultLanguage() {
  const std::vector<std::string> languages = mac::preferredLanguages();
  // "en-GB" is looked up as "en". An empty list looks up "", which isn't in the map and so ends at
  // the English default, as does a language without an entry.
  const auto word = LANGUAGE_MAP.find(languages.empty() ? "" : languages.front().substr(0, 2));
  return word == LANGUAGE_MAP.end() ? L"Eng" : word->second;
}

FILE* SystemUtilsImplMac::OpenReadFile(const wchar_t* path) { return Open(path, "rb"); }
// Empties a file that already exists.
FILE* SystemUtilsImplMac::OpenWriteFile(const wchar_t* path) { return Open(path, "wb"); }

}  // namespace OSAL
