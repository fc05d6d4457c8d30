// A feature module manager with plug-ins of the test's own.

#pragma once

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "Dev/CPL/manager.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/UIMGR/recursive_mutex.h"
#include "outside/include/featmodules.h"
#include "tests/support/machine.h"
#include "tests/support/patience.h"

namespace fs = std::filesystem;

class Modules : public testing::Test {
 protected:
  explicit Modules(const std::vector<std::string>& drives = {}) : mac(drives) {
    platform = LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
    modules = HandedOut<FEATMODULES>(GetNewFEATMODULES);
    modules->Init(platform.get(), &scanLock);
    modules->SetMessageReceiver([this](const char* id, const char* text, bool) {
      const std::lock_guard lock(mutex);
      received[id].push_back(text);
      arrived.notify_all();
    });
  }

  // Under one of the names that the plug-in knows, or any other.
  int Load(unsigned feature, const std::string& name) {
    const fs::path plugin =
        fs::read_symlink("/proc/self/exe").parent_path() / "../plugin/libtest-feature.dylib";
    {
      const std::lock_guard lock(mutex);  // another thread may want it, too, and whole
      fs::copy_file(plugin, folder / ("lib" + name + ".dylib"), fs::copy_options::skip_existing);
    }
    return modules->LoadModule(feature, name.c_str());
  }

  // Whether the plug-in's library is still in the process.
  bool InUse(const std::string& name) const {
    void* library = dlopen((folder / ("lib" + name + ".dylib")).c_str(), RTLD_LAZY | RTLD_NOLOAD);
    if (library != nullptr) dlclose(library);
    return library != nullptr;
  }

  bool Await(const std::function<bool()>& holds) {
    std::unique_lock lock(mutex);
    return arrived.wait_for(lock, kPatience, holds);
  }
  // That the plug-in carries out this command.
  bool Answers(const std::string& id, const std::string& command) {
    return modules->SendP2FMessage(id.c_str(), command.c_str()) == 1 && Await([&] {
             const auto& texts = received[id];
             return !texts.empty() && texts.back() == command;
           });
  }

  const ServiceOn mac;
  const fs::path folder = OSAL::SystemUtilsImplMac::GetCurrentExeDir();  // of the product
  Loaded<ICPLManager> platform;
  RecursiveMutex scanLock;

  std::mutex mutex;
  std::condition_variable arrived;
  std::map<std::string, std::vector<std::string>> received;  // by identifier

  Owned<FEATMODULES> modules;
};
