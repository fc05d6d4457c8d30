// The product, installed in a test's own Mac, and a version manager whose server is played.

#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "Dev/BL/VERMGR/manager.h"
#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "mac/control/control.h"
#include "mac/host.h"

namespace fs = ghc::filesystem;

// Settings and stored files belong to this installation alone. The libraries are those of the
// build.
class Installed {
 public:
  Installed() {
    using OSAL::SystemUtilsImplMac;
    const fs::path built =
        SystemUtilsImplMac::MakeNativePath(SystemUtilsImplMac::GetCurrentExeDir());
    fs::create_directories(libraries / "Tests/vermgr/bin");
    for (const char* name : {"libLogger.dylib", "libFILECRYPT.dylib"})
      fs::create_symlink(built / name, libraries / name);
    fs::copy_file(built / "installation.json", settings);
    setenv("MAC_EXECUTABLE", (libraries / "Tests/vermgr/bin/test").c_str(), 1);
  }

  const mac::control::TestMachine machine;
  const fs::path product = fs::path(*mac::UserDirectory(mac::Directory::kApplicationSupport)) /
                           "Orvenda/Orvenda Talveron";
  const fs::path libraries = product / "OrvendaTalveron.app/Contents/Service";
  const fs::path settings = libraries / "installation.json";
  const fs::path configuration = product / "Config/TLCG", genuineDrives = product / "Config/TSACG";
};

// The server as a test wants it. Without an `answer` there is no network.
struct PlayedServer {
  std::function<std::optional<std::string>(const std::string& request)> answer;
  eNETWORK_State networkState = eNET_NONE;
  int httpStatus = 200;

  std::mutex mutex;
  std::vector<std::string> requests;

  std::vector<std::string> Requests() {
    std::lock_guard lock(mutex);
    return requests;
  }
};

class PlayedExchange : public ICOM {
 public:
  explicit PlayedExchange(PlayedServer& server) : server_(server) {}
  void Release() override { delete this; }
  bool RequestAndResponse(const char* request, char** reply) override {
    {
      std::lock_guard lock(server_.mutex);
      server_.requests.push_back(request);
    }
    const auto answer = server_.answer ? server_.answer(request) : std::nullopt;
    if (!answer) return false;
    *reply = new char[answer->size() + 1];
    std::copy_n(answer->c_str(), answer->size() + 1, *reply);
    return true;
  }
  std::string GetServerAddressFromFile() override { return "https://played"; }
  const std::string& GetEncodedRequestMsg() override { return text_; }
  const std::string& GetEncodedResponseMsg() override { return text_; }
  void SetCPL(const ICPLManager*) override {}
  eNETWORK_State GetNetworkErrState() override { return server_.networkState; }
  HttpStatus::Code GetHttpStatusCode() override { return server_.httpStatus; }

 private:
  PlayedServer& server_;
  const std::string text_ = "encoded";
};

inline Owned<IVM> VersionsWith(PlayedServer& server) {
  return Owned<IVM>(
      new VersionManager(Loaded<ICOM>(LoadedLibrary(), Owned<ICOM>(new PlayedExchange(server)))));
}

inline Json::Value Parsed(const std::string& text) { return *ParseJson(text); }
