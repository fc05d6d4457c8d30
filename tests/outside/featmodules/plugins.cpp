// Loading, commanding and ending plug-ins.

#include <atomic>
#include <future>
#include <thread>

#include "Dev/Foun/ProductData/features.h"
#include "tests/support/feature_modules.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Loading gives 1 for success, 6 if this feature already has this very plug-in, and 2 if it is
// refused. With or without ".dylib" the name means the same plug-in.
TEST_F(Modules, AFeatureHasOnePlugInAndAPlugInOneFeature) {
  EXPECT_EQ(Load(4, "drive"), 1);
  EXPECT_EQ(Load(4, "drive"), 6);
  EXPECT_EQ(modules->LoadModule(4, "drive.dylib"), 6);
  EXPECT_EQ(Load(4, "other"), 2);
  EXPECT_EQ(Load(5, "drive"), 2);
  EXPECT_EQ(modules->LoadModule(6, "missing"), 2);

  EXPECT_TRUE(Answers("drive", "one"));
  // Names are told apart by capitals, so "Drive" reaches nobody.
  EXPECT_EQ(modules->SendP2FMessage("Drive", "two"), 2);

  EXPECT_EQ(modules->UnloadModule(4), 1);
  EXPECT_FALSE(InUse("drive"));
  // Unloading a feature that has no plug-in is a success as well.
  EXPECT_EQ(modules->UnloadModule(4), 1);
  EXPECT_EQ(modules->LoadModule(5, "Tests/../drive"), 2) << "a path is no name";
  // Once unloaded, the plug-in is free to serve another feature.
  EXPECT_EQ(Load(5, "drive"), 1);
}

TEST_F(Modules, CommandsWaitWhileThePlugInIsExchanged) {
  ASSERT_EQ(Load(4, "drive"), 1);
  EXPECT_EQ(modules->UnloadModule(4), 1);
  // Accepted though nobody is loaded: it is kept for the next plug-in and delivered in order,
  // before "three".
  EXPECT_EQ(modules->SendP2FMessage("drive", "one"), 1);
  EXPECT_EQ(modules->SendP2FMessage("drive", "two"), 1);
  ASSERT_EQ(Load(4, "drive"), 1);
  EXPECT_TRUE(Answers("drive", "three"));
  EXPECT_THAT(received["drive"], ElementsAre("one", "two", "three"));

  EXPECT_EQ(modules->UnloadModule(4), 1);
  EXPECT_EQ(modules->SendP2FMessage("drive", "four"), 1);
  // A failed load ends the waiting, so later commands are refused instead of being kept.
  EXPECT_EQ(modules->LoadModule(4, "missing"), 2);
  EXPECT_EQ(modules->SendP2FMessage("drive", "five"), 2) << "nobody will come for it";
}

// Its user has given it up.
TEST_F(Modules, AnOrderThatEmptiesADriveIsNotCarriedOutLate) {
  constexpr char kReset[] = R"({"CMD_TYPE":23})", kLock[] = R"({"CMD_TYPE":26})",
                 kResetOfNone[] = R"({"CMD_TYPE":23,"diskIndex":255})";
  const struct {
    // The seconds pass between the order and the loading that delivers it. For SE, an order 3
    // seconds old arrives as it was, one 60 seconds old doesn't. For RIRA, command 23 gets the
    // disk index 255 after 60 seconds, while command 26 passes unchanged.
    const char *feature, *order, *seconds, *carriedOut;
  } cases[] = {{"SE", "order", "3", "order"}, {"SE", "order", "60", ""},
               {"PR", "order", "60", ""},     {"DP", "order", "60", ""},
               {"OVG", "order", "60", ""},    {"RIRA", kReset, "60", kResetOfNone},
               {"RIRA", kLock, "60", kLock}};
  for (const auto& [code, order, seconds, carriedOut] : cases) {
    const std::string feature = product::FeatureId(code);
    ASSERT_EQ(Load(4, feature), 1);
    EXPECT_EQ(modules->UnloadModule(4), 1);
    modules->SendP2FMessage(feature.c_str(), order);
    Macctl(std::string("clock advance ") + seconds);
    ASSERT_EQ(Load(4, feature), 1);
    // Something arrives in each case, also for an order that isn't carried out, so the wait ends.
    EXPECT_TRUE(Await([&] { return !received[feature].empty(); }));
    // Empties the list as well, as the next row may use the same feature.
    EXPECT_THAT(std::exchange(received[feature], {}), ElementsAre(carriedOut)) << code << order;
    EXPECT_EQ(modules->UnloadModule(4), 1);
  }
}

// It was ordered twice, since a drive that didn't answer kept its user waiting.
TEST_F(Modules, ADriveThatIsInUseAgainIsNotEmptiedByAnOrderThatHadToWait) {
  constexpr char kReset[] = R"({"CMD_TYPE":23})", kLock[] = R"({"CMD_TYPE":26})";
  const std::string feature = product::FeatureId("RIRA");
  ASSERT_EQ(Load(4, feature), 1);
  modules->SendP2FMessage(feature.c_str(), "slow");
  // Both orders must come while "slow" is being carried out, so that they have to wait behind it.
  EXPECT_TRUE(Await([&] { return !received[feature].empty(); }));
  for (const char* order : {kReset, kLock}) modules->SendP2FMessage(feature.c_str(), order);
  Macctl("clock advance 60");
  // Two messages from "slow" and one for each order.
  EXPECT_TRUE(Await([&] { return received[feature].size() == 4; }));
  EXPECT_THAT(received[feature], ElementsAre("has begun", "slow", HasSubstr("255"), kLock));
  // With nothing ahead of it the same reset goes through.
  EXPECT_TRUE(Answers(feature, kReset));
}

TEST_F(Modules, TwoThreadsThatLoadTheSameGetOnePlugIn) {
  std::vector<int> results(2);
  std::thread first([&] { results[0] = Load(4, "drive"); });
  std::thread second([&] { results[1] = Load(4, "drive"); });
  first.join();
  second.join();
  // Either thread may be first, so only the pair of results is fixed.
  EXPECT_THAT(results, testing::UnorderedElementsAre(1, 6));
}

// Each costs only itself: others answer, and the process ends, with its own status.
class Misbehaving : public Modules, public testing::WithParamInterface<const char*> {};

TEST_P(Misbehaving, CostsOnlyItself) {
  // Speeds up the modelled clock, so that giving up on a plug-in that hangs takes little real
  // time.
  control::SetClockSpeed(1000);
  // The part after the dash is the moment of the misbehaviour: "hangs-command" gives "command".
  const std::string name = GetParam(), when = name.substr(name.find('-') + 1);
  ASSERT_EQ(Load(4, "drive"), 1);
  EXPECT_EQ(Load(5, name), when == "making" ? 2 : 1);
  modules->SendP2FMessage(GetParam(), "do it");
  // A plug-in that hangs in a command pushes messages meanwhile. Waiting for one makes sure that
  // the unloading below meets it in that state.
  EXPECT_TRUE(Await([&] { return name != "hangs-command" || !received[name].empty(); }));

  EXPECT_TRUE(Answers("drive", "one"));
  // One that threw while being made was never loaded, and one that threw in a command can still
  // end properly. The others hang or throw at their end, so their unloading isn't a success.
  EXPECT_EQ(modules->UnloadModule(5), name == "throws-command" || name == "throws-making" ? 1 : 2);
  EXPECT_EQ(Load(6, "late"), 1);
  EXPECT_TRUE(Answers("drive", "two"));
}

INSTANTIATE_TEST_SUITE_P(, Misbehaving,
                         testing::Values("throws-making", "throws-command", "throws-end",
                                         "hangs-making", "hangs-command", "hangs-end"),
                         [](const auto& info) {
                           // Names of tests may not contain a dash: "throws-end" becomes
                           // "throws_end".
                           std::string name = info.param;
                           name[name.find('-')] = '_';
                           return name;
                         });

// An administrator may have to answer first. Others are served until then.
TEST_F(Modules, APlugInIsNotExchangedUnderALongCommand) {
  control::SetClockSpeed(30);
  ASSERT_EQ(Load(4, "drive"), 1);
  // From here until "short" the plug-in says that its work isn't complete, which holds up the
  // unloading.
  EXPECT_TRUE(Answers("drive", "long"));
  auto unloaded = std::async([&] { return modules->UnloadModule(4); });
  // Gives the unloading time to begin, so that the next command is answered while it waits.
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_TRUE(Answers("drive", "one"));
  // The plug-in stayed busy, so the unloading gives up and leaves it in service.
  EXPECT_EQ(unloaded.get(), 2);
  EXPECT_TRUE(Answers("drive", "two"));

  unloaded = std::async([&] { return modules->UnloadModule(4); });
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_TRUE(Answers("drive", "short"));
  // "short" came while this unloading was waiting, so it succeeds.
  EXPECT_EQ(unloaded.get(), 1);
}

// A backup that waits for another one to end would shut its own stop out, also when the plug-in is
// to be exchanged. What was ordered before is stopped, too.
TEST_F(Modules, AStopOvertakesTheBackup) {
  const std::string backup = product::FeatureId("BR"), stop = R"({"BR_CMD_TYPE":9})";
  ASSERT_EQ(Load(21, backup), 1);
  // "wait" doesn't return until a command of type 9 arrives, so the plug-in is stuck in it from
  // here on.
  EXPECT_TRUE(modules->SendP2FMessage(backup.c_str(), "wait") == 1 &&
              Await([&] { return received[backup].size() == 1; }));
  // Has to queue behind "wait".
  modules->SendP2FMessage(backup.c_str(), "order");
  auto unloaded = std::async([&] { return modules->UnloadModule(21); });
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  for (const std::string& text : {stop, stop + "\n"})  // users write it in different ways
    modules->SendP2FMessage(backup.c_str(), text.c_str());
  EXPECT_EQ(unloaded.get(), 1);
  const auto heard = std::exchange(received[backup], {});
  // The stop is heard while "wait" is still going on. Only the first two messages are compared, as
  // "wait" pushes itself once it is free.
  EXPECT_THAT(std::vector(heard.begin(), heard.begin() + 2), ElementsAre("waits", stop));
  ASSERT_EQ(Load(21, backup), 1);
  EXPECT_TRUE(Await([&] { return received[backup].size() == 2; }));
  // What was left over reaches the next plug-in in its old order. The second stop comes after the
  // order and so applies to it.
  EXPECT_THAT(received[backup], ElementsAre("order", stop + "\n"));
}

// A backup begins only when its order has been taken.
TEST_F(Modules, AStopMeansTheOrderThatIsBeingTaken) {
  const std::string backup = product::FeatureId("BR"), stop = R"({"BR_CMD_TYPE":9})";
  ASSERT_EQ(Load(21, backup), 1);
  modules->SendP2FMessage(backup.c_str(), "wait");
  EXPECT_TRUE(Await([&] { return received[backup].size() == 1; }));
  modules->SendP2FMessage(backup.c_str(), stop.c_str());
  EXPECT_TRUE(Answers(backup, "later order"));
  // The stop is delivered twice: at once, which frees "wait", and again in its turn, after "wait"
  // has been taken and before the later order.
  EXPECT_THAT(received[backup], ElementsAre("waits", stop, "wait", stop, "later order"));
}

// Their own end waits for work that may take hours.
TEST_F(Modules, LongWorkIsStoppedAtTheEnd) {
  const std::string diagnosis = product::FeatureId("DIS"), backup = product::FeatureId("BR");
  ASSERT_EQ(Load(6, diagnosis), 1);
  EXPECT_EQ(modules->UnloadModule(6), 1);
  // The test has sent no command. This stop comes from the unloading itself.
  EXPECT_THAT(received[diagnosis], ElementsAre(R"({"CMD_TYPE":9,"DISK_INDEX":0})"));

  ASSERT_EQ(Load(21, backup), 1);
  modules->SendP2FMessage(backup.c_str(), "wait");
  // Succeeds only if the backup is stopped on the way, as nobody here sends the command that
  // "wait" needs.
  modules.reset();
  EXPECT_FALSE(InUse(backup));
}

TEST_F(Modules, AReceiverThatIsTakenAwayRunsNoMore) {
  // Atomic, because the receiver runs on another thread than the test.
  std::atomic<bool> begun = false, ended = false;
  modules->SetMessageReceiver([&](const char*, const char*, bool) {
    begun = true;
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    ended = true;
  });
  ASSERT_EQ(Load(4, "drive"), 1);
  modules->SendP2FMessage("drive", "one");
  while (!begun) std::this_thread::yield();
  // Must not return while the receiver is still running, or "ended" would be false here. The
  // receiver also uses local variables of this test, which a late call would find gone.
  modules->SetMessageReceiver(nullptr);
  EXPECT_TRUE(ended);
}

TEST_F(Modules, TheRecordingPlugInKeepsItsCommandsAndPushesAsTold) {
  ASSERT_EQ(modules->LoadModule(5, "PBF.dylib"), 1);
  const std::string command = R"({"push":["{service}","text",true],"times":3,"threads":2})";
  modules->SendP2FMessage(product::FeatureId("PB"), command.c_str());
  // Three times on each of two threads makes six messages.
  EXPECT_TRUE(Await([&] { return received["{service}"].size() == 6; }));
  const auto records = control::Records("feature");
  // The command is recorded once, however often it pushes, and word for word.
  ASSERT_EQ(records.size(), 1u);
  EXPECT_EQ(records[0]["json"].asString(), command);
}

}  // namespace
