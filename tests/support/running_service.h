// The service as a program, and the desktop application as one that speaks to it. A test that uses
// this LOADS OrvendaTalveronSVC and OrvendaTalveron.

#pragma once

#include <gtest/gtest.h>
#include <signal.h>

#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "Dev/Foun/json.h"
#include "Dev/Pres/TalSVCLib/message.h"
#include "tests/support/machine.h"
#include "tests/support/user_interfaces.h"

using namespace std::chrono_literals;
namespace fs = ghc::filesystem;

inline constexpr char kServiceProgram[] =
    "OrvendaTalveronSVC.app/Contents/MacOS/OrvendaTalveronSVC";

// The product's files in a folder of the test's own.
struct ProductFolder {
  ProductFolder() {
    for (const auto& file : fs::directory_iterator(ProductFile("."))) {
      if (!fs::is_directory(file))
        fs::create_symlink(fs::canonical(file), folder / file.path().filename());
    }
    fs::create_directories((folder / kServiceProgram).parent_path());
  }
  ~ProductFolder() { fs::remove_all(folder); }
  ProductFolder(const ProductFolder&) = delete;
  ProductFolder& operator=(const ProductFolder&) = delete;

  const fs::path folder = [] {
    std::string name = fs::temp_directory_path() / "product-XXXXXX";
    return fs::path(mkdtemp(name.data()));
  }();
};

inline mac::NSTask StartService(const std::map<std::string, std::string>& environment = {}) {
  mac::NSTask service;
  service.launchPath = ProductFile(kServiceProgram);
  service.environment = environment;
  EXPECT_TRUE(service.launch()) << service.launchError();
  return service;
}
inline mac::NSTask StartService(const ProductFolder& product) {
  return StartService({{"MAC_EXECUTABLE", product.folder / kServiceProgram}});
}

// A service that is busy refuses, in its first scan above all, so it is told again.
inline void TellToEnd(const mac::NSTask& service, const std::function<bool()>& heard) {
  for (int i = 0; i < 2000 && !heard(); ++i) {
    if (i % 10 == 0) kill(service.processIdentifier(), SIGUSR1);
    std::this_thread::sleep_for(20ms);
  }
  EXPECT_TRUE(heard());
}

inline int StatusOf(mac::NSTask& program) {
  EXPECT_TRUE(program.waitUntilExit(3min));
  return program.terminationStatus();
}

// Says this to the service once.
inline void Tell(const std::string& message) {
  MsgXPort request, reply;
  request.Set(message);
  for (int i = 0; i < 3000; ++i) {
    if (MsgXPortClient("TalSVC").Say(request, reply) == Sent::kTaken) return;
    std::this_thread::sleep_for(10ms);
  }
  ADD_FAILURE() << "the service doesn't take " << message;
}

// For the desktop application, which only records. `members` are those of the request, such as
// R"("featID":101)".
inline void Ask(const std::string& command, const std::string& members = "") {
  Tell(R"({"to":"SVC","from":"TalUI","cmd":")" + command + "\"" +
       (members.empty() ? "" : "," + members) + "}");
}

// What the desktop application has heard so far of this kind.
inline std::vector<Json::Value> Heard(const std::string& command) {
  std::vector<Json::Value> messages;
  for (const mac::Value& record : control::Records("app")) {
    const auto message = ParseJson(record["data"].asString());
    if (message && (*message)["cmd"] == command) messages.push_back(*message);
  }
  return messages;
}

// The message of this kind that comes after `known` others; "nothing" when it doesn't.
inline Json::Value Next(const std::string& command, size_t known) {
  for (int i = 0; i < 1000 && Heard(command).size() <= known; ++i)
    std::this_thread::sleep_for(10ms);
  const auto heard = Heard(command);
  return heard.size() > known ? heard[known] : Json::Value("nothing");
}
