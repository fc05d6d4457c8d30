// The road between the service and its user interfaces: what arrives, what is answered, and what a
// sender learns when nothing is.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <stdexcept>
#include <thread>
#include <vector>

#include "Dev/Pres/TalSVCLib/message.h"
#include "Dev/Pres/TalSVCLib/server.h"
#include "mac/message_port.h"
#include "tests/support/interface_port.h"
#include "tests/support/machine.h"

using namespace std::chrono_literals;
using namespace std::string_literals;
using testing::ElementsAre;

namespace {

struct Recorder : MsgXPortServer::IMsgHandler {
  void ProcessMsg(const std::string& request, std::string& reply, unsigned long process,
                  unsigned long reserved) override {
    EXPECT_EQ(reply, "");
    EXPECT_EQ(reserved, 0u);
    EXPECT_EQ(running.fetch_add(1), 0) << "one at a time";
    if (request == "throw") {
      running = 0;
      throw std::runtime_error("odd request");
    }
    std::this_thread::sleep_for(pause);
    requests.push_back(request);
    processId = process;
    running = 0;
  }
  std::atomic<int> running = 0;
  std::chrono::milliseconds pause{0};
  std::vector<std::string> requests;
  unsigned long processId = 0;
};

struct Said {
  bool taken;
  std::string reply;
  bool operator==(const Said& other) const { return taken == other.taken && reply == other.reply; }
};
std::ostream& operator<<(std::ostream& out, const Said& said) {
  return out << said.taken << " \"" << said.reply << "\"";
}

Said Say(const std::string& port, const std::string& text) {
  MsgXPort request, reply;
  request.Set(text);
  reply.Set("before");
  const bool taken = MsgXPortClient(port).Say(request, reply) == Sent::kTaken;
  return {taken, reply.Get()};
}

}  // namespace

TEST(MessageServer, AnswersWhatItHasCarriedOut) {
  control::TestMachine machine;
  Recorder handler;
  MsgXPortServer server("TalSVC", &handler);
  ASSERT_TRUE(server.StartListenerThread());

  const std::string picture(200'000, 'x');
  EXPECT_EQ(Say("TalSVC", "{\"cmd\":\"größer\"}"), (Said{true, "Ok"}));
  EXPECT_EQ(Say("TalSVC", picture), (Said{true, "Ok"}));
  for (const char* failed : {"", "throw"}) {
    EXPECT_EQ(Say("TalSVC", failed), (Said{false, ""})) << failed;
  }
  EXPECT_EQ(Say("TalSVC", "no \xff text"), (Said{false, "before"}));
  // Another peer may send what our client wouldn't.
  std::optional<std::string> answer;
  mac::CFMessagePortSendRequest(mac::CFMessagePortCreateRemote("TalSVC"), 0, "no \xff text", 1s, 1s,
                                &answer);
  EXPECT_EQ(answer, std::nullopt);

  EXPECT_EQ(Say("TalSVC", "last"), (Said{true, "Ok"}));
  EXPECT_THAT(handler.requests, ElementsAre("{\"cmd\":\"größer\"}", picture, "last"));
}

TEST(MessageServer, NamesAUserInterfaceToWhoeverRegisters) {
  control::TestMachine machine;
  Recorder handler;
  MsgXPortServer server("TalSVC", &handler);
  ASSERT_TRUE(server.StartListenerThread());

  Say("TalSVC", "registerName");
  EXPECT_EQ(handler.processId, -1ul) << "there is none";
  control::AddProcess("first", "/Applications/OrvendaTalveronSVC");
  control::AddProcess("second", "/Applications/OrvendaTalveron");
  const pid_t mine = control::AddProcess("first", "/Applications/OrvendaTalveron");
  Say("TalSVC", "unregisterName");
  EXPECT_EQ(handler.processId, static_cast<unsigned long>(mine));
  Say("TalSVC", "queryState");
  EXPECT_EQ(handler.processId, -1ul);
}

TEST(MessageServer, KeepsWhatArrivesWhileItStarts) {
  control::TestMachine machine;
  Recorder handler;
  MsgXPortServer server("TalSVC", &handler);
  for (int start = 0; start < 20; ++start) {
    std::thread eager([] {
      while (!Say("TalSVC", "registerName").taken) {
      }
    });
    EXPECT_TRUE(server.StartListenerThread());
    eager.join();
    server.Stop();
    EXPECT_THAT(handler.requests, ElementsAre("registerName")) << "start " << start;
    handler.requests.clear();
  }
}

TEST(MessageServer, AFailedStartIsAFailureAndNoEnd) {
  control::TestMachine machine;
  Recorder handler;
  MsgXPortServer server("TalSVC", &handler);
  const std::vector<std::vector<std::string>> faults = {
      {"port.create", "TalSVC"},
      {"port.create", "TalSVC", "invalid=1"},
      {"port.send", "TalSVC", "code=0"},   // no answer to its greeting
      {"port.send", "TalSVC", "empty=1"},  // a wrong one
  };
  for (const auto& fault : faults) {
    Fault(fault);
    EXPECT_FALSE(server.StartListenerThread()) << fault.back();
    EXPECT_TRUE(server.Stop());
    EXPECT_TRUE(server.Stop()) << "again";
  }
  EXPECT_TRUE(server.StartListenerThread());
  EXPECT_EQ(Say("TalSVC", "x"), (Said{true, "Ok"}));
}

TEST(MessageServer, OpensItsPortWhenTheNameIsFree) {
  control::TestMachine machine;
  Recorder handler;
  MsgXPortServer server("TalSVC", &handler);
  auto another = std::make_unique<InterfacePort>("TalSVC");
  EXPECT_FALSE(server.StartListenerThread());
  EXPECT_TRUE(server.Stop());
  EXPECT_FALSE(server.StartListenerThread());
  EXPECT_EQ(another->Next(0s), "nothing") << "it doesn't speak to a stranger";
  another.reset();
  control::SetClockSpeed(20);
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  EXPECT_EQ(Say("TalSVC", "x"), (Said{true, "Ok"}));
  EXPECT_THAT(handler.requests, ElementsAre("x"));
}

TEST(MessageServer, StopsOnlyWhenTheRequestIsThrough) {
  control::TestMachine machine;
  Recorder handler;
  handler.pause = 300ms;
  MsgXPortServer server("TalSVC", &handler);
  ASSERT_TRUE(server.StartListenerThread());
  std::thread sender([] { Say("TalSVC", "long"); });
  while (handler.running == 0) std::this_thread::yield();
  server.Stop();
  EXPECT_THAT(handler.requests, ElementsAre("long"));
  sender.join();
  EXPECT_EQ(Say("TalSVC", "late"), (Said{false, "before"}));
}

// Only two ports answer; the others are told, and asked nothing.
TEST(MessageClient, SaysWhatHasBecomeOfAMessage) {
  control::TestMachine machine;
  for (const std::string port : {"TalUI", "TalCLI-1"}) {
    const bool answers = port == "TalCLI-1";
    EXPECT_EQ(Say(port, "x"), (Said{false, "before"})) << "no such port";

    InterfacePort interface(port);
    EXPECT_EQ(Say(port, "x\0y"s), (Said{true, answers ? "taken" : "ok"}));
    Macctl("fault port.send " + port + " code=-1");
    EXPECT_EQ(Say(port, "lost"), (Said{false, answers ? "" : "ok"}));
    EXPECT_EQ(interface.Next(), "x");
    EXPECT_EQ(interface.Next(0s), "nothing");
  }
}
