// The desktop application and the command-line client, with a service that this program plays.

#include <gtest/gtest.h>

#include "Dev/Pres/TalSVCLib/message.h"
#include "Dev/Pres/TalSVCLib/server.h"
#include "tests/support/machine.h"
#include "tests/support/user_interfaces.h"

namespace {

bool Say(const std::string& port, const std::string& text) {
  MsgXPort request, reply;
  request.Set(text);
  return MsgXPortClient(port).Say(request, reply);
}

}  // namespace

TEST(DesktopApplication, RecordsWhatItHearsUntilItIsToldToExit) {
  control::TestMachine machine;
  mac::NSTask application = DesktopApplication({"--from", "größer \xff"});
  EXPECT_EQ(mac::proc_name(application.processIdentifier()), "OrvendaTalveron");
  EXPECT_EQ(mac::runningApplications().size(), 1u);
  EXPECT_TRUE(Say("TalUI", "{\"cmd\":\"status\",\"param\":\"exit\"}"));
  EXPECT_TRUE(Say("TalUI", "{\"cmd\":\"exit\"}\n"));
  application.waitUntilExit();
  EXPECT_EQ(application.terminationStatus(), 0);

  const auto records = control::Records("app");
  ASSERT_EQ(records.size(), 3u);
  EXPECT_EQ(records[0]["arguments"][1].asString(), "größer \xff");
  EXPECT_EQ(records[1]["data"].asString(), "{\"cmd\":\"status\",\"param\":\"exit\"}");
}

TEST(CommandLineClient, PrintsTheAnswerToItsRequest) {
  control::TestMachine machine;
  struct Service : MsgXPortServer::IMsgHandler {
    void ProcessMsg(const std::string& request, std::string&, unsigned long,
                    unsigned long) override {
      asked = request;
      answer = std::thread([] { EXPECT_TRUE(Say("TalCLI-1", "{\"cmd\":\"status\"}\n")); });
    }
    std::string asked;
    std::thread answer;
  } service;

  EXPECT_EQ(TalCLI("{\"cmd\":\"queryState\"}").status, 1) << "no service";
  MsgXPortServer server("TalSVC", &service);
  ASSERT_TRUE(server.StartListenerThread());
  const Ended ended = TalCLI("{\"cmd\":\"queryState\",\"to\":\"SVC\"}");
  service.answer.join();
  EXPECT_EQ(ended.status, 0);
  EXPECT_EQ(ended.output, "{\"cmd\":\"status\"}\n");
  EXPECT_EQ(service.asked, "{\"cmd\":\"queryState\",\"from\":\"TalCLI-1\",\"to\":\"SVC\"}");
}
