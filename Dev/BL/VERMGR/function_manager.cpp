// What is installed.

#include "Dev/BL/VERMGR/function_manager.h"

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/host.h"
#include "mac/bundle.h"

namespace fs = ghc::filesystem;

namespace {

constexpr char kUnknownApplicationVersion[] = "5.0.0.45";

std::string ApplicationVersion(const fs::path& libraries) {
  const std::string whole = mac::CodeVersion(libraries / "OrvendaTalveronSVC.app");
  const size_t lastDot = whole.rfind('.');
  return lastDot == std::string::npos ? kUnknownApplicationVersion : whole.substr(0, lastDot);
}

// Of all names that belong to its signature, a module has one: "libgood.dylib", not "good.dylib". A
// copy under another could else pass for it, and it would never come, or come with each scan.
bool IsModule(const fs::path& file) {
  const std::string name = file.stem(), base = name.substr(name.rfind("lib", 0) == 0 ? 3 : 0);
  return file.extension() == ".dylib" && name == (base == "Language" ? base : "lib" + base);
}

std::vector<FunctionManagerObjectInfo> InstalledModules(const fs::path& libraries) {
  std::vector<FunctionManagerObjectInfo> modules;
  AtBoundary(L"VERMGR", "CollectAllDLLVersion", [&] {
    for (const fs::path& file : fs::directory_iterator(libraries)) {
      const std::string version = IsModule(file) ? mac::CodeVersion(file) : "";
      if (!version.empty()) modules.push_back({file.stem(), version, file, false, ""});
    }
  });
  return modules;
}

}  // namespace

bool IsModuleOf(const std::string& function, const std::string& module) {
  if (product::FindFeature(function) != nullptr) {
    // Its file may be there under its own name, in small letters, and under its load name.
    const std::string plugIn = "lib" + product::PlugInOf(function);
    return tp_strutils::StrCmpICase(plugIn.c_str(), module.c_str()) == 0;
  }
  return !function.empty() && module.find(function) != std::string::npos;
}

void FunctionManager::SetCPL(const ICPLManager* platform) { platform_ = platform; }

void FunctionManager::SetTalLanguage(const std::string& language) {
  std::lock_guard lock(mutex_);
  language_ = language;
}

void FunctionManager::SetDownloadRetryLogicFlag(bool retry, GivenUp download) {
  retry_[download] = retry;
}

void FunctionManager::CollectAllDLLVersion() {
  const fs::path libraries =
      OSAL::SystemUtilsImplMac::MakeNativePath(OSAL::SystemUtilsImplMac::GetCurrentExeDir());
  std::vector<FunctionManagerObjectInfo> modules = InstalledModules(libraries);
  std::string version = ApplicationVersion(libraries);
  std::lock_guard lock(mutex_);
  modules_.swap(modules);
  application_ = {std::move(version), language_};
}

FunctionManagerTALObjectInfo FunctionManager::GetApplication() const {
  std::lock_guard lock(mutex_);
  return application_;
}

std::optional<FunctionManagerObjectInfo> FunctionManager::FindModule(
    const std::string& function) const {
  std::lock_guard lock(mutex_);
  for (const FunctionManagerObjectInfo& module : modules_)
    if (IsModuleOf(function, module.func)) return module;
  return {};
}

void FunctionManager::SetStatusChange(const std::wstring& function) {
  const std::string name = tp_strutils::WideToUTF8(function);
  std::lock_guard lock(mutex_);
  for (FunctionManagerObjectInfo& module : modules_) {
    if (!module.update || !IsModuleOf(name, module.func)) continue;
    module.update = false;
    module.version = module.updateVersion;
  }
}

bool FunctionManager::IsLanguageUpdated() const { return languageUpdated_; }

std::vector<FunctionManagerObjectInfo> FunctionManager::Modules() const {
  std::lock_guard lock(mutex_);
  return modules_;
}
