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
#include "tests/support/patience.h"
#include "tests/support/user_interfaces.h"

using namespace std::chrono_literals;
namespace fs = ghc::filesystem;

inline constexpr char kServiceProgram[] =
    "OrvendaTalveronSVC.app/Contents/MacOS/OrvendaTalveronSVC";

inline mac::NSTask StartService(const std::map<std::string, std::string>& environment = {}) {
  mac::NSTask service;
  service.launchPath = ProductFile(kServiceProgram);
  service.environment = environment;
  EXPECT_TRUE(service.launch()) << service.launchError();
  return service;
}

// A service that is busy refuses, in its first scan above all, so it is told again.
inline void TellToEnd(const mac::NSTask& service, const std::function<bool()>& heard) {
  EXPECT_TRUE(Await([&] {
    kill(service.processIdentifier(), SIGUSR1);
    std::this_thread::sleep_for(200ms);
    return heard();
  }));
}

inline int StatusOf(mac::NSTask& program) {
  program.waitUntilExit();
  return program.terminationStatus();
}

// Says this to the service once.
inline void Tell(const std::string& message) {
  MsgXPort request, reply;
  request.Set(message);
  EXPECT_TRUE(Await([&] { return MsgXPortClient("TalSVC").Say(request, reply) == Sent::kTaken; }))
      << message;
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
  Await([&] { return Heard(command).size() > known; });
  const auto heard = Heard(command);
  return heard.size() > known ? heard[known] : Json::Value("nothing");
}
