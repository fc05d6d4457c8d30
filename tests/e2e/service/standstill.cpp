// A user interface that is suspended, a program that hangs, a dialog that nobody answers, a module
// that is being replaced: each costs its own user something, and nobody else.

#include <gmock/gmock.h>
#include <sys/prctl.h>

#include "Dev/Foun/ProductData/features.h"
#include "outside/talpack/packages.h"
#include "tests/e2e/service/installed.h"
#include "tests/support/child_process.h"

using namespace std::string_literals;

namespace {

// A client that stays, in a process that can be suspended. What it hears is recorded.
pid_t Listener() {
  return Child([] {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // it has no other end
    // The port has the name under which the test registers this interface. Messages are recorded
    // as "cli", where the test's own process can read them with RescanEvents.
    const auto port =
        mac::CFMessagePortCreateLocal("TalCLI-1", [](int32_t, const std::string& message) {
          mac::machine::Record("cli", mac::Value::dictionary({{"data", message}}));
          return std::optional<std::string>("ok");
        });
    // Messages reach the callback only through the run loop, so the port needs a source in it
    // before the loop starts.
    mac::CFRunLoopAddSource(mac::CFRunLoopGetCurrent(),
                            mac::CFMessagePortCreateRunLoopSource(port));
    mac::CFRunLoopRun();
  });
}

// What a rescan has told this interface, in the order in which it has heard it.
std::vector<std::string> RescanEvents(const std::string& interface) {
  std::vector<std::string> events;
  for (const mac::Value& record : control::Records(interface)) {
    const auto message = ParseJson(record["data"].asString());
    const Json::Value said = message ? (*message)["param"] : Json::Value();
    // Text that isn't JSON has become null above and is skipped here, as is a "param" that is no
    // object and has no members to look up.
    if (!said.isObject()) continue;
    if (said["oprName"] == "RefreshScanOpr") events.push_back(said["oprStage"].asString());
    if (said["featID"] == 1) events.push_back(said["status"].asString());
  }
  return events;
}

// Looks at the last event, so anything heard after the completion keeps it waiting. It reads the
// whole record: if an earlier rescan was the last thing heard, it returns at once.
void AwaitEndOfRescan(const std::string& interface) {
  const auto ended = [&] {
    const auto events = RescanEvents(interface);
    return !events.empty() && events.back() == "blockingOpCompleted";
  };
  EXPECT_TRUE(Await(ended));
}

// Twenty questions, each asked only when the one before is answered. Counting the known answers
// first makes Next wait for the new one instead of returning an old one.
std::chrono::steady_clock::duration TimeOfAnswers() {
  const auto begin = std::chrono::steady_clock::now();
  for (int i = 0; i < 20; ++i) {
    const size_t known = Heard("getLocale_Resp").size();
    Ask("getLocale_Req");
    EXPECT_NE(Next("getLocale_Resp", known), "nothing");
  }
  return std::chrono::steady_clock::now() - begin;
}

void Register(const std::string& interface) {
  Ask("registerName", R"("params":{"uiMsgServerName":")" + interface + "\"}");
}

}  // namespace

TEST_F(Installed, SuspendedInterfaceHoldsUpNoOther) {
  mac::NSTask service = Start();
  Overview();
  control::AddProcess(mac::NSUserName(), ProductFile("Tools/TalCLI/bin/TalCLI"));
  const pid_t listener = Listener();
  while (!mac::CFMessagePortCreateRemote("TalCLI-1")) std::this_thread::yield();
  Register("TalUI");
  Register("TalCLI-1");
  // Measured with both interfaces awake, as the yardstick: if this takes 1 s, the same questions
  // may take up to 9 s during the rescan.
  const auto before = TimeOfAnswers();

  kill(listener, SIGSTOP);
  Ask("refresh");
  EXPECT_LT(TimeOfAnswers(), before + 8s) << "each event to a silent port takes one";
  // The listener is still suspended here, so the other interface must hear the whole rescan
  // without it.
  AwaitEndOfRescan("app");
  kill(listener, SIGCONT);
  AwaitEndOfRescan("cli");
  // Comparable only because both have heard the end. Equal vectors rule out a lost, repeated or
  // swapped event.
  EXPECT_EQ(RescanEvents("cli"), RescanEvents("app")) << "all, once and in order";
  kill(listener, SIGKILL);
  service.endGroup();
}

// Programs that never end, and an administrator who doesn't answer.
TEST_F(Installed, NobodyWaitsForWhatHangs) {
  Macctl("attach usb-sata");
  mac::NSTask service = Start();
  // Taken before the card is attached. The later overview may be longer, but has to begin with
  // this text.
  const std::string drives = Overview();
  Register("TalUI");
  const std::string volume = DiskOf("usb-sata") + "s1";
  for (const std::string& program : {"launchctl"s, "defaults"s, "diskutil " + volume})
    Macctl("fault program " + program + " seconds=1000000 times=always");
  Macctl("set prompt hold");
  Macctl("fault power seconds=1000000");  // the Finder
  Macctl("attach sd-card");

  Ask("doReboot");
  Ask("doShutdown");
  EXPECT_EQ(Next("doShutdown_Resp", 0)["result"], 2) << "it would follow days later";
  Ask("setDefaultProgram_Req", R"("param":"on")");
  Ask("getAppTheme_Req");
  Ask("refresh");
  // The time doesn't matter here, only that twenty answers come while the other orders hang.
  TimeOfAnswers();
  EXPECT_TRUE(Heard("setDefaultProgram_Resp").empty()) << "its user waits";
  EXPECT_TRUE(Heard("doReboot_Resp").empty());
  // Lets waiting times pass sooner, but doesn't free the programs: even at twenty times the speed,
  // 1000000 seconds are about 14 hours.
  control::SetClockSpeed(20);
  AwaitEndOfRescan("app");
  EXPECT_EQ(Overview().substr(0, drives.size()), drives);
  kill(service.processIdentifier(), SIGUSR1);
  EXPECT_EQ(StatusOf(service), 0);
}

// The second order of a kind waits for the first one, and no other does.
TEST_F(Installed, LastOrderHolds) {
  constexpr char kMonitor[] = "com.orvenda.velquin.mon";
  const std::string agent =
      *mac::UserDirectory(mac::Directory::kLibrary) + "/LaunchAgents/" + kMonitor + ".plist";
  ASSERT_TRUE(
      ReplaceFile(agent, mac::CFPropertyListCreateData(mac::Value::dictionary(
                             {{"Label", kMonitor},
                              {"ProgramArguments", mac::Value::array({"/bin/sleep", "9999"})},
                              {"RunAtLoad", true}}))));
  const auto isLoaded = [&] { return Started("/bin/launchctl", {"list", kMonitor}).status == 0; };
  mac::NSTask service = Start();
  Overview();
  Register("TalUI");
  // Loaded before the fault is set, so that this call isn't slowed down itself.
  EXPECT_EQ(Started("/bin/launchctl", {"load", agent}).status, 0);
  Macctl("fault program launchctl seconds=20");
  Ask("setDefaultProgram_Req", R"("param":"on")");
  Ask("setDefaultProgram_Req", R"("param":"off")");
  Ask("getAppTheme_Req");
  EXPECT_EQ(Next("getAppTheme_Resp", 0)["result"], 1);
  EXPECT_TRUE(Heard("setDefaultProgram_Resp").empty());
  control::SetClockSpeed(20);
  // Counting starts at 0, so this is the second answer. Both orders are done before the agent is
  // looked for.
  Next("setDefaultProgram_Resp", 1);
  EXPECT_TRUE(isLoaded());
  service.endGroup();
}

// Its owner sends commands, and plugs in a locked drive while the module is away.
TEST_F(Installed, ModuleMissesNothingWhileItIsReplaced) {
  MakePackage(servers_.catalogue, "RIRA", {{"version", "99.0.0"}});
  mac::NSTask service = Start();
  Overview();
  Register("TalUI");
  Json::Value command, params;
  params["GUID"] = product::FeatureId("RIRA");
  params["uiMsgServerName"] = "TalUI";
  params["featMsgCallbacks"].append(params["GUID"]);
  Ask("registerFeatCB", "\"params\":" + JsonText(params));
  Ask("doUpdate_Feat", R"("param":"RIRA")");

  constexpr int kQuestion = 14;
  // The module answers each of these with a RESP_TYPE of the same number. 14 isn't among them, so
  // the question can be told from the answers.
  constexpr int kCommands[] = {2, 4, 5, 6, 7, 8, 9, 10, 15, 17, 24, 26};
  command["useIndex"] = true;
  command["diskIndex"] = 200;  // nobody's: each is refused at once
  std::vector<int> sent, heard;
  bool isAway = false;
  while (sent.size() < 100 || !isAway) {
    sent.push_back(kCommands[sent.size() % std::size(kCommands)]);
    command["CMD_TYPE"] = sent.back();
    params["msg"] = JsonText(command);
    Ask("featCMD", "\"params\":" + JsonText(params));
    std::this_thread::sleep_for(20ms);
    // Ten unanswered commands are taken as the sign that the module is away. With 40 sent, 31
    // answers mean that it still works, and 30 that it is gone. From then on the drive isn't
    // attached again.
    if (isAway || Heard("featCMD_Result").size() + 10 > sent.size()) continue;
    isAway = true;
    Macctl("attach usb-sata mode=4");
  }
  EXPECT_EQ(Next("doUpdate_Feat_Result", 0)["result"], 1);
  // One question comes on top of the answers, so there are sent.size() + 1 results, and the last
  // has the index sent.size().
  Next("featCMD_Result", sent.size());
  for (const Json::Value& result : Heard("featCMD_Result"))
    heard.push_back(ParseJson(result["param"]["msg"].asString()).value()["RESP_TYPE"].asInt());
  // Moves the answers to the front in their order. What lies behind them has no defined content,
  // but its length is the number of questions.
  const auto others = std::remove(heard.begin(), heard.end(), kQuestion);
  EXPECT_EQ(heard.end() - others, 1);
  heard.erase(others, heard.end());
  EXPECT_EQ(heard, sent);
  service.endGroup();
}
