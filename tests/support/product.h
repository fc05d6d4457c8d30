// The whole product: the service as a program, with everything that it loads. The test is one of
// its user interfaces, beside the desktop application or without it, and uses one of the features.
// It LOADS what the service does, the feature's plug-in, and the servers (server.h), which offer
// all features but that for portable drives.

#pragma once

#include <optional>

#include "Dev/Foun/ProductData/features.h"
#include "mac/host.h"
#include "tests/support/interface_port.h"
#include "tests/support/running_service.h"
#include "tests/support/server.h"
#include "tests/support/users.h"

class Product {
 public:
  enum Application { kAlone, kBesideTheApplication };

  // On a machine with these drives. Returns when the first scan has ended. `feature` is the code of
  // the one that is used. Its user is any, with his home on this volume (users.h).
  explicit Product(Application application, const std::vector<std::string>& drives,
                   const char* feature = "RIRA", const std::string& home = "")
      : feature_(product::FeatureId(feature)), machine_(drives), user_(home) {
    control::Install(ProductFile("../.."), true);  // it stores things beside itself
    control::SetClockSpeed(20);
    if (application == kBesideTheApplication) StartDesktopApplication();
    if (feature_ != std::string(product::FeatureId("RIRA"))) servers_.emplace();
    Start();
  }
  ~Product() { service_.endGroup(); }

  const Servers& MakersServers() const { return *servers_; }
  // The service's own.
  static fs::path Libraries() {
    return fs::path(*mac::UserDirectory(mac::Directory::kApplicationSupport)) /
           "Orvenda/Orvenda Talveron/OrvendaTalveron.app/Contents/Service";
  }

  // Returns when it has ended.
  void Rescan() {
    Send("refresh");
    Next([](const Json::Value& message) {
      return message["param"]["status"] == "blockingOpCompleted";
    });
  }

  void Send(const std::string& command, const Json::Value& params = Json::objectValue) {
    Json::Value message;
    message["to"] = "SVC";
    message["from"] = kPort;
    message["cmd"] = command;
    message["params"] = params;
    ::Tell(JsonText(message));
  }

  // The answer to a request of this name.
  Json::Value Ask(const std::string& command, const Json::Value& params = Json::objectValue) {
    Send(command, params);
    return Next([](const Json::Value& message) {
      return message["cmd"] == "result" || message["cmd"] == "status";
    });
  }

  // What the feature says next, as an answer or of itself.
  Json::Value Says() {
    const Json::Value result =
        Next([](const Json::Value& message) { return message["cmd"] == "featCMD_Result"; });
    return ParseJson(result["param"]["msg"].asString()).value_or("no JSON");
  }
  // The next with this RESP_TYPE. Those before it are dropped.
  Json::Value Says(int type) {
    Json::Value said;
    do said = Says();
    while (said.isObject() && said["RESP_TYPE"] != type);
    return said;
  }
  // The next message with this "cmd".
  Json::Value Hears(const std::string& command) {
    return Next([&](const Json::Value& message) { return message["cmd"] == command; });
  }
  void Order(const Json::Value& command) {
    Json::Value params;
    params["GUID"] = feature_;
    params["msg"] = JsonText(command);
    Send("featCMD", params);
  }
  // For features that answer a command under its own number.
  Json::Value Tell(Json::Value command, int type) {
    command["CMD_TYPE"] = type;
    Order(command);
    return Says(type);
  }

  // As it is told at the end of the user's session.
  bool Ends() {
    Json::Value registration;
    registration["uiMsgServerName"] = kPort;
    Ask("unregisterName", registration);
    kill(service_.processIdentifier(), SIGUSR1);
    return service_.waitUntilExit() && service_.terminationStatus() == 0;
  }

  void Restart() {
    EXPECT_TRUE(Ends());
    Start();
  }
  // Until no scan or other operation runs: meanwhile users hear of nothing that is due.
  void AwaitIdle() {
    while (Ask("queryState")["param"]["status"] != "idle") std::this_thread::sleep_for(20ms);
  }
  // As launchd ends it. Then it starts anew.
  void Unload() {
    service_.terminate();
    EXPECT_EQ(StatusOf(service_), 0);
    Start();
  }
  // It is killed, and starts anew after `meanwhile`.
  void Crash(const std::function<void()>& meanwhile = [] {}) {
    kill(service_.processIdentifier(), SIGKILL);
    StatusOf(service_);
    meanwhile();
    Start();
  }

 private:
  void Start() {
    service_.launchPath = Libraries() / kServiceProgram;
    EXPECT_TRUE(service_.launch()) << service_.launchError();
    while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();

    control::AddProcess(mac::NSUserName(), ProductFile("Tools/TalCLI/bin/TalCLI"));
    Json::Value registration;
    registration["uiMsgServerName"] = kPort;
    Ask("registerName", registration);
    registration["featMsgCallbacks"].append(feature_);
    Ask("registerFeatCB", registration);
    AwaitIdle();
  }

  // The first message that fits. Those before it are dropped.
  Json::Value Next(const std::function<bool(const Json::Value&)>& fits) {
    for (;;) {
      const Json::Value message = ParseJson(port_.Next()).value_or("nothing");
      if (!message.isObject()) {
        ADD_FAILURE() << "nothing more is said";
        return {};
      }
      if (fits(message)) return message;
    }
  }

  static constexpr char kPort[] = "TalCLI-1";

  const char* const feature_;
  control::TestMachine machine_;
  const AnyUser user_;
  std::optional<Servers> servers_;
  InterfacePort port_{kPort};
  mac::NSTask service_;
};
