// The host as the system sees it: folders, processes, time, language, the settings of this program,
// and a few questions that the host's own tools answer. Any thread may call; failures are empty
// values, false, null or 0.

#pragma once

#include <pthread.h>
#include <sys/types.h>

#include <cstdint>
#include <cstdio>
#include <ctime>
#include <map>
#include <string>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/texts.h"

namespace OSAL {

// For awk, through a shell: the name of this macOS ("Sonoma") as its licence text tells it, perhaps
// with a backslash behind it.
inline constexpr char kReleaseNameArguments[] =
    "'/SOFTWARE LICENSE AGREEMENT FOR macOS/' "
    "'/System/Library/CoreServices/Setup Assistant.app/Contents/Resources/en.lproj/"
    "OSXSoftwareLicense.rtf' | awk -F 'macOS ' '{print $NF}' | "
    "awk '{print substr($0, 0, length($0))}'";

class SystemUtilsImplMac {
 public:
  // From the first two letters of a language to the system's word for it.
  static const std::map<std::string, std::wstring> LANGUAGE_MAP;

  // Folders.

  // The folder of the product's libraries: three levels above the running program's folder. Throws
  // a file-system error when that cannot be resolved.
  static std::wstring GetCurrentExeDir();
  // The installed product's folder, with a slash at its end.
  static std::wstring GetSVCRunningDir();
  // The user's application-support folder; it may not exist yet.
  static std::wstring GetCommonAppStorageDir();
  static std::wstring GetUnzipExePath();
  static ghc::filesystem::path MakeNativePath(const std::wstring& path);
  static ghc::filesystem::path MakeNativePathFromUTF8(const std::string& path);

  // Processes, threads and time.
  static pid_t GetCurrentProcessID();
  static pid_t GetCurrentProcessHandle();
  static pthread_t GetCurrentThreadID();
  static int GetProcessPriority(int pid);
  static bool SetProcessPriority(int pid, int priority);
  static bool SetThreadPriority(pthread_t thread, int priority);
  static void Sleep(unsigned long milliseconds);
  static int64_t GetCurSystemTimeInMilliSeconds();
  static void GetLocalTime(time_t& when, tm& out);
  // The host has been up for 100 seconds or more.
  static bool IsMachineBooted();
  // Notes the time of this start in the product's start-up file.
  static void MarkLastUpTime();
  static std::wstring GetDefaultLanguage();

  // Files. Null also for a path of 255 bytes or more.
  static FILE* OpenReadFile(const wchar_t* path);
  static FILE* OpenWriteFile(const wchar_t* path);

  // Settings of this program and user, for T = std::wstring, unsigned long and unsigned long long.
  // They are known by their name alone, whatever the key path.

  // False when there is none; `value` then stays as it was.
  template <class T>
  static bool GetRegistryAppDataValue(const std::wstring& keyPath, const std::wstring& name,
                                      T& value);
  // False when the value could not be stored.
  template <class T>
  static bool SetRegistryAppDataValue(const std::wstring& keyPath, const std::wstring& name,
                                      const T& value, bool unused = false);
  // Removes nothing, and says so.
  static bool DelRegistryAppDataValue(const std::wstring& keyPath, const std::wstring& name);

  // Questions to the host's tools. They block until the answer is there.
  static std::string GetOSName();          // "macOS Sonoma 14.5"
  static std::string GetOSAppThemeMode();  // "Dark" or "Light"; empty when nobody can tell now
  static void GetHostUUID(std::wstring& out);
  // The device of the volume that holds `path`, such as "disk1s1"; empty when there is none.
  static void GetDiskIdentifier(std::string& out, const std::string& path);
  // What the server announces: 0 without an answer in 10 s, the largest number without a length.
  static uint32_t GetRemoteFileSize(const std::wstring& url);

  // Questions of another platform.
  static bool IsWindows7AndAbove() { return false; }
  static bool IsWindows10() { return false; }
  static bool IsWindowsVersion10RS2OrGreater() { return false; }
  static bool IsSymbolicLink(const std::wstring&) { return false; }
  static bool IsOther(const std::wstring&) { return false; }
};

}  // namespace OSAL
