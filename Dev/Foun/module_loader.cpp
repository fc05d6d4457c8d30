/*
 * Rewrites each load name into a file name and hands it to dlopen. Loading and probing take the
 * same way through the name rules, so a library loaded as "Logger" is also found as "Logger.dll".
 * The wide forms convert to UTF-8 first.
 */
#include "Dev/Foun/module_loader.h"

#include <dlfcn.h>

#include <algorithm>
#include <string_view>

#include "Dev/Foun/texts.h"
#include "mac/host.h"

namespace OSAL {
namespace {

constexpr std::string_view kPrefix = "lib";
constexpr std::string_view kSuffix = ".dylib";
constexpr std::string_view kForeignSuffix = ".dll";

bool EndsWith(const std::string& text, std::string_view end) {
  return text.size() >= end.size() && text.compare(text.size() - end.size(), end.size(), end) == 0;
}

// False for a name that is too short to be one.
bool CheckPrefixSuffix(std::string& name) {
  // "ab" becomes "libab", which with five characters is shorter than ".dylib" and is refused;
  // "abc" just passes. A name that has the prefix or ending already doesn't get it twice.
  if (name.compare(0, kPrefix.size(), kPrefix) != 0) name.insert(0, kPrefix);
  if (name.size() < kSuffix.size()) return false;
  if (!EndsWith(name, kSuffix)) name += kSuffix;
  return true;
}

// Turns a load name into a file name.
bool GetLibraryPath(std::string& name) {
  const size_t slash = name.rfind('/');
  if (slash == std::string::npos) {
    // Without a ".dll", find gives npos, and the smaller value, the size, leaves the name whole.
    // "Logger.dll" is cut to 6 characters.
    name.resize(std::min(name.find(kForeignSuffix), name.size()));
    return CheckPrefixSuffix(name);
  }
  std::string file = name.substr(slash + 1);
  if (!CheckPrefixSuffix(file)) return false;
  name.replace(slash + 1, std::string::npos, file);
  return true;
}

void* Open(std::string name, int mode) {
  return GetLibraryPath(name) ? dlopen(name.c_str(), mode) : nullptr;
}

}  // namespace

void* LibraryUtilsImplMac::LoadModuleLibrary(const char* name) {
  return name ? Open(name, RTLD_LAZY) : nullptr;
}

void* LibraryUtilsImplMac::LoadModuleLibrary(const wchar_t* name) {
  if (!name) return nullptr;
  // Clears an older error, so that the reason read below belongs to this load. When the name is
  // refused before dlopen runs, there is none, and "bad name" is logged.
  dlerror();
  void* module = Open(tp_strutils::WideToUTF8(name), RTLD_LAZY);
  if (!module) {
    const char* reason = dlerror();
    mac::NSLog(std::string("Failed to load dylib, error: ") + (reason ? reason : "bad name"));
  }
  return module;
}

void* LibraryUtilsImplMac::GetModuleLibraryHandle(const char* name) {
  void* module = name ? Open(name, RTLD_LAZY | RTLD_NOLOAD) : nullptr;
  if (module) dlclose(module);  // the probe's own reference
  return module;
}

void* LibraryUtilsImplMac::GetModuleLibraryHandle(const wchar_t* name) {
  return name ? GetModuleLibraryHandle(tp_strutils::WideToUTF8(name).c_str()) : nullptr;
}

// Here a null handle would stand for the whole process, or crash the loader.
void* LibraryUtilsImplMac::GetModuleFuncAddress(void* module, const char* name) {
  return module ? dlsym(module, name) : nullptr;
}

bool LibraryUtilsImplMac::FreeModuleLibrary(void* module) { return module && dlclose(module) == 0; }

}  // namespace OSAL
