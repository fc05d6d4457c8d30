// The maker's servers on the test's own machine. The test program LOADS talserver.
//
//   const control::TestMachine mac;
//   const Servers servers;
//   MakePackage(servers.catalogue, "HOME", {{"version", "8.10.0"}});
//   Fault({"server", "T2", "status=500"});
//   ...
//   EXPECT_EQ(servers.Requests("T3").back()["RESULT"].asInt(), 200);
//
// outside/talpack/packages.h tells what packages there are, outside/talserver/faults.h what can go
// wrong.

#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <string>
#include <vector>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "tests/support/machine.h"

class Servers {
 public:
  // Returns when they are ready.
  Servers() {
    std::string name = "/tmp/catalogue-XXXXXX";
    catalogue = mkdtemp(name.data());
    ghc::filesystem::create_directory(catalogue / "files");
    Start();
  }
  ~Servers() {
    Stop();
    ghc::filesystem::remove_all(catalogue);
  }
  Servers(const Servers&) = delete;
  Servers& operator=(const Servers&) = delete;

  // Until the next start they refuse connections.
  void Stop() {
    if (server_ > 0) kill(server_, SIGTERM);
    AwaitEnd();
  }
  void AwaitEnd() {
    int status = 0;
    if (server_ > 0) waitpid(server_, &status, 0);
    EXPECT_EQ(status, 0) << "of the servers";
    server_ = 0;
  }

  void Start() {
    const std::string program =
        ghc::filesystem::path(OSAL::SystemUtilsImplMac::GetCurrentExeDir()) /
        "Tools/talserver/bin/talserver";
    int output[2];
    ASSERT_EQ(pipe2(output, O_CLOEXEC), 0);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, output[1], 1);
    const char* const arguments[] = {"talserver", catalogue.c_str(), nullptr};
    const int failed = posix_spawn(&server_, program.c_str(), &actions, nullptr,
                                   const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&actions);
    close(output[1]);
    char line[100];
    const bool isReady = read(output[0], line, sizeof line) > 0;
    close(output[0]);
    ASSERT_TRUE(failed == 0 && isReady) << program;
  }

  // Replaces a member of the catalogue (outside/talserver/offers.h).
  void Offer(const std::string& member, const Json::Value& value) const {
    const ghc::filesystem::path file = catalogue / "catalogue.json";
    Json::Value content = ParseJson(ReadWholeFile(file).value_or("{}")).value();
    content[member] = value;
    ASSERT_TRUE(ReplaceFile(file, JsonText(content)));
  }

  // What the policy server has been asked, in order: the messages with this "MSG".
  std::vector<mac::Value> Requests(const std::string& message) const {
    std::vector<mac::Value> requests;
    for (const mac::Value& record : control::Records("request")) {
      if (record["json"]["MSG"].asString() == message) requests.push_back(record["json"]);
    }
    return requests;
  }

  ghc::filesystem::path catalogue;

 private:
  pid_t server_ = 0;
};
