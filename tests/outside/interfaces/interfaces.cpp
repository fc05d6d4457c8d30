// The desktop application and the command-line client, with a service that this program plays.

#include <gtest/gtest.h>

#include "Dev/Pres/TalSVCLib/message.h"
#include "Dev/Pres/TalSVCLib/server.h"
#include "tests/support/machine.h"
#include "tests/support/user_interfaces.h"

namespace {

// Connects anew for each message and drops the reply: only whether the message was taken matters.
bool Say(const std::string& port, const std::string& text) {
  MsgXPort request, reply;
  request.Set(text);
  return MsgXPortClient(port).Say(request, reply) == Sent::kTaken;
}

}  // namespace

TEST(DesktopApplication, RecordsWhatItHearsUntilItIsToldToExit) {
  control::TestMachine machine;
  // Letters beyond ASCII and a byte that isn't valid UTF-8, both of which must arrive in the
  // record unchanged.
  mac::NSTask application = DesktopApplication({"--from", "größer \xff"});
  EXPECT_EQ(mac::proc_name(application.processIdentifier()), "OrvendaTalveron");
  EXPECT_EQ(mac::runningApplications().size(), 1u);
  // "exit" is only a parameter here and must not end the application. The next message, with it as
  // the command, does, despite the line break at its end.
  EXPECT_TRUE(Say("TalUI", "{\"cmd\":\"status\",\"param\":\"exit\"}"));
  EXPECT_TRUE(Say("TalUI", "{\"cmd\":\"exit\"}\n"));
  application.waitUntilExit();
  EXPECT_EQ(application.terminationStatus(), 0);

  const auto records = control::Records("app");
  // One for the start with its arguments, and one for each message.
  ASSERT_EQ(records.size(), 3u);
  EXPECT_EQ(records[0]["arguments"][1].asString(), "größer \xff");
  EXPECT_EQ(records[1]["data"].asString(), "{\"cmd\":\"status\",\"param\":\"exit\"}");
}

TEST(DesktopApplication, IsAWorseListenerWhenTold) {
  control::TestMachine machine;
  // kSilent is what the send returns when no reply comes in time. kNoPort is used when there is no
  // port to send to.
  constexpr int kSilent = -2, kNoPort = -3;
  const struct {
    std::vector<std::string> fault;
    int sent, status;
  } cases[] = {
      {{"app", "port"}, kNoPort, SIGTERM},
      {{"app", "loop"}, kSilent, SIGTERM},
      {{"app", "answer", "seconds=60"}, kSilent, SIGTERM},
      {{"app", "exit"}, 0, SIGTERM},
      {{"app", "exit", "status=3"}, 0, 3},
  };
  for (const auto& [fault, sent, status] : cases) {
    SCOPED_TRACE(fault[1] + " " + fault.back());
    Fault(fault);
    // Records of earlier cases remain, so a start shows only as one more than before.
    const size_t before = control::Records("app").size();
    mac::NSTask application;
    application.launchPath = ProductFile("../MacOS/OrvendaTalveron");
    ASSERT_TRUE(application.launch());
    const auto hasStarted = [&](const mac::Value&) {
      return control::Records("app").size() > before;
    };
    ASSERT_TRUE(control::AwaitRecord("app", hasStarted, std::chrono::hours(1)));

    mac::CFMessagePortRef port;
    // Where no port is expected, ten tries of 10 ms are enough. Otherwise there are up to 2000,
    // about 20 seconds, for a slow start.
    for (int i = 0; !port && i < (sent == kNoPort ? 10 : 2000); ++i) {
      port = mac::CFMessagePortCreateRemote("TalUI");
      std::this_thread::sleep_for(std::chrono::milliseconds(port ? 0 : 10));
    }
    std::optional<std::string> reply;
    // Short where silence is expected, since the whole time is spent waiting. Long elsewhere, so
    // that a busy machine causes no failure.
    const std::chrono::milliseconds limit(sent == kSilent ? 200 : 20000);
    EXPECT_EQ(
        port ? mac::CFMessagePortSendRequest(port, 0, "{\"cmd\":\"exit\"}", limit, limit, &reply)
             : kNoPort,
        sent);
    // These cases go on running, even the one that answers "exit" with 0, and have to be ended
    // from here. The last one leaves by itself with status 3.
    if (status == SIGTERM) application.terminate();
    application.waitUntilExit();
    EXPECT_EQ(application.terminationStatus(), status);
  }
}

TEST(CommandLineClient, PrintsTheAnswerToItsRequest) {
  control::TestMachine machine;
  struct Service : MsgXPortServer::IMsgHandler {
    void ProcessMsg(const std::string& request, std::string&, unsigned long,
                    unsigned long) override {
      asked = request;
      // The answer goes to the client's own port, not into the reply. It is sent from another
      // thread so that this handler can return without waiting for the client to take it.
      answer = std::thread([] { EXPECT_TRUE(Say("TalCLI-1", "{\"cmd\":\"status\"}\n")); });
    }
    std::string asked;
    std::thread answer;
  } service;

  EXPECT_EQ(TalCLI("{\"cmd\":\"queryState\"}").status, 1) << "no service";
  MsgXPortServer server("TalSVC", &service);
  ASSERT_TRUE(server.StartListenerThread());
  const Ended ended = TalCLI("{\"cmd\":\"queryState\",\"to\":\"SVC\"}");
  // The thread must be joined before service is destroyed, and its check of the sending is done by
  // then.
  service.answer.join();
  EXPECT_EQ(ended.status, 0);
  EXPECT_EQ(ended.output, "{\"cmd\":\"status\"}\n");
  // The client has added "from" with the name of its port, which is where the service sends its
  // answer.
  EXPECT_EQ(service.asked, "{\"cmd\":\"queryState\",\"from\":\"TalCLI-1\",\"to\":\"SVC\"}");
}
