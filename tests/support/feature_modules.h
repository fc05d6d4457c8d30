// A feature module manager in a product folder of the test's own, with plug-ins of its own.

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
#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/UIMGR/recursive_mutex.h"
#include "outside/include/featmodules.h"
#include "tests/support/machine.h"

namespace fs = std::filesystem;

class Modules : public testing::Test {
 protected:
  explicit Modules(const std::vector<std::string>& drives = {}) : mac(drives) {
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path();
    for (const auto& file : fs::directory_iterator(program / "../../..")) {
      if (file.path().filename() == "Tests") continue;
      fs::create_symlink(fs::canonical(file), folder / file.path().filename());
    }
    fs::create_directories(folder / "Tests/featmodules/bin");
    setenv("MAC_EXECUTABLE", (folder / "Tests/featmodules/bin/test").c_str(), 1);

    platform = LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
    modules = HandedOut<FEATMODULES>(GetNewFEATMODULES);
    modules->Init(platform.get(), &scanLock);
    modules->SetMessageReceiver([this](const char* id, const char* text, bool) {
      const std::lock_guard lock(mutex);
      received[id].push_back(text);
      arrived.notify_all();
    });
  }
  ~Modules() override {
    modules.reset();
    fs::remove_all(folder);
  }

  // Under one of the names that the plug-in knows, or any other.
  int Load(unsigned feature, const std::string& name) {
    const fs::path plugin =
        fs::read_symlink("/proc/self/exe").parent_path() / "../plugin/libtest-feature.dylib";
    fs::copy_file(plugin, folder / ("lib" + name + ".dylib"), fs::copy_options::skip_existing);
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
    return arrived.wait_for(lock, std::chrono::seconds(20), holds);
  }
  // That the plug-in carries out this command.
  bool Answers(const std::string& id, const std::string& command) {
    return modules->SendP2FMessage(id.c_str(), command.c_str()) == 1 && Await([&] {
             const auto& texts = received[id];
             return !texts.empty() && texts.back() == command;
           });
  }

  const ServiceOn mac;
  const fs::path folder = [] {
    std::string name = fs::temp_directory_path() / "modules-XXXXXX";
    return fs::path(mkdtemp(name.data()));
  }();
  Loaded<ICPLManager> platform;
  RecursiveMutex scanLock;

  std::mutex mutex;
  std::condition_variable arrived;
  std::map<std::string, std::vector<std::string>> received;  // by identifier

  Owned<FEATMODULES> modules;
};
