// The modes of drives that can do what they need.

#include <future>
#include <mutex>
#include <thread>

#include "tests/features/perffeat/feature.h"

namespace {

// The numbers are those of MODE in a set and of poMode in an answer, 1 to 5.
enum { kFullPerformance = 1, kStandard, kPowerSaving, kCustom, kNoPowerMode };

TEST_F(Performance, EachModeOfALowPowerDriveIsSetAndReadBack) {
  EXPECT_EQ(Mode(kLowPower)["poMode"], kCustom);
  // CUSTOM is sent with every mode, but just the last row may follow it: kStandard must switch low
  // power on although attr_FullPowerMode asks for the opposite. kFullPerformance comes twice, so
  // it is also reached from a drive in low power.
  const struct {
    int mode;
    bool lowPower;
    const char* given;  // to over-provisioning: what can be had of a tenth
  } cases[] = {{kFullPerformance, false, "70"},
               {kStandard, true, "0"},
               {kPowerSaving, true, "70"},
               {kFullPerformance, false, "70"},
               {kCustom, false, "0"}};
  for (const auto& [mode, lowPower, given] : cases) {
    const Json::Value answer = Set(mode, kLowPower, R"({"attr_FullPowerMode":1,"attr_OP":2})");
    EXPECT_EQ(answer["RESP_TYPE"], 12);
    EXPECT_EQ(Mode(kLowPower)["poMode"], mode);
    EXPECT_EQ(host_.power.lowPower, lowPower) << mode;
    EXPECT_STREQ(getenv("PLAYED_OP"), given) << mode;
  }
}

// What fails is told, and the rest is done.
TEST_F(Performance, SettingsFailOneByOne) {
  // With 14 bytes to be had the set leaves over-provisioning at 0 and doesn't count this as a
  // failure.
  setenv("PLAYED_OP_ROOM", "14", 1);
  Json::Value state = Set(kFullPerformance, kLowPower)["POMODE"];
  EXPECT_EQ(state["op_failReason"], 0) << "too little room";
  EXPECT_STREQ(getenv("PLAYED_OP"), "0");

  setenv("PLAYED_OP_ROOM", "70", 1);
  host_.power.lowPower = true;
  // The power setting now fails with 2, but over-provisioning is still done. Low power with 70
  // bytes given is what kPowerSaving means, so that is the mode read back, not the one asked for.
  host_.power.changed = 2;
  state = Set(kFullPerformance, kLowPower)["POMODE"];
  EXPECT_EQ(state["fpm_failReason"], 2);
  EXPECT_EQ(state["attr_FullPowerMode"], 2);
  EXPECT_EQ(state["attr_OP"], 3);
  EXPECT_EQ(state["poMode"], kPowerSaving);

  host_.power.changed = 1;
  // The other way round: full power succeeds, and clearing over-provisioning fails with the
  // library's own code. The played disk keeps its 70 bytes, so attr_OP stays 3.
  setenv("PLAYED_OP_RESULT", "-17", 1);
  state = Set(kCustom, kLowPower, R"({"attr_FullPowerMode":1,"attr_OP":2})")["POMODE"];
  EXPECT_EQ(state["fpm_failReason"], 0);
  EXPECT_EQ(state["attr_FullPowerMode"], 6);
  EXPECT_EQ(state["op_failReason"], -17);
  EXPECT_EQ(state["attr_OP"], 3);

  setenv("PLAYED_OP_RESULT", "1", 1);
  // With the drive gone, over-provisioning isn't tried at all: no failure is told, and the 70
  // bytes remain.
  host_.power.isThere = false;
  state = Set(kCustom, kLowPower, R"({"attr_OP":2})")["POMODE"];
  EXPECT_EQ(state["op_failReason"], 0) << "its disk number may be another's by now";
  EXPECT_EQ(state["attr_OP"], 1);
  EXPECT_STREQ(getenv("PLAYED_OP"), "70");

  host_.power.answer = 2;
  EXPECT_EQ(Mode(kLowPower)["attr_FullPowerMode"], 0) << "it doesn't even say";
}

TEST_F(Performance, LockedPartitionsAreLeftAlone) {
  // disk1s6 is the volume that the played library reports on the disk.
  Macctl("volume disk1s6 encrypted=1 locked=1");
  // Both modes are tried from both starting values, so the refusal covers giving space, taking it
  // back, and the two cases where nothing would change.
  for (const char* given : {"0", "70"}) {
    setenv("PLAYED_OP", given, 1);
    for (const int mode : {kFullPerformance, kStandard}) {
      EXPECT_EQ(Set(mode, kLowPower)["POMODE"]["op_failReason"], -12);
      EXPECT_STREQ(getenv("PLAYED_OP"), given) << mode;
    }
  }
}

TEST_F(Performance, AcceleratedDriveWaitsForTheServiceToBeSwitchedOn) {
  // Switching on takes two steps. The set answers with a request to the service that names the
  // drive by its serial number, and command 17 finishes it.
  const Json::Value request = Set(kFullPerformance, kAccelerated);
  EXPECT_EQ(request["cmd"], "checkAndUpdateVarden");
  EXPECT_EQ(request["sn"], "S1");
  // Over-provisioning is done already, while the acceleration still waits for command 17.
  EXPECT_EQ(Mode(kAccelerated)["poMode"], kPowerSaving);
  // The index sent with command 17 has no effect: the answer is about the drive that waits.
  const Json::Value answer = Ask(17, 0);
  EXPECT_EQ(answer["DEVICE_INDEX"], kAccelerated);
  // The answer tells 6, just switched on, and with it kCustom. Reading the mode afterwards gives
  // kFullPerformance.
  EXPECT_EQ(answer["POMODE"]["attr_varden"], 6);
  EXPECT_EQ(answer["POMODE"]["poMode"], kCustom);
  EXPECT_EQ(Mode(kAccelerated)["poMode"], kFullPerformance);
  EXPECT_EQ(Mode(kSecondAccelerated)["attr_varden"], 5) << "on for another one";

  // The acceleration refuses, the rest is done.
  Macctl("fault varden disable status=7");
  // Switching off fails once with 7, so the acceleration stays on, which is 3, yet
  // over-provisioning is cleared. The same set again succeeds and reads back as kStandard.
  Json::Value state = Set(kStandard, kAccelerated)["POMODE"];
  EXPECT_EQ(state["varden_failReason"]["VARDEN_ECODE"], 7);
  EXPECT_EQ(state["attr_varden"], 3);
  EXPECT_EQ(state["attr_OP"], 2);
  state = Set(kStandard, kAccelerated)["POMODE"];
  EXPECT_EQ(state["attr_varden"], 7);
  EXPECT_EQ(Mode(kAccelerated)["poMode"], kStandard);
  Macctl("fault varden enable status=21");
  // The failure of switching on shows in the answer to command 17, since the set itself just asks
  // the service.
  Set(kCustom, kAccelerated, R"({"attr_varden":1})");
  state = Ask(17, 0)["POMODE"];
  EXPECT_EQ(state["attr_varden"], 4);
  EXPECT_EQ(state["varden_failReason"]["VARDEN_ECODE"], 21);
}

TEST_F(Performance, EachWaitingSetGetsItsAnswerAndTheLaterOneHolds) {
  // The third set is for the same drive as the first and cancels its acceleration. The first drive
  // keeps its place in the queue, so the answers come in the order kAccelerated,
  // kSecondAccelerated.
  Set(kFullPerformance, kAccelerated);
  Set(kFullPerformance, kSecondAccelerated);
  Set(kStandard, kAccelerated);
  Json::Value first = Ask(17, 0), second = Ask(17, 0);
  EXPECT_EQ(first["DEVICE_INDEX"], kAccelerated);
  EXPECT_EQ(first["POMODE"]["attr_varden"], 2) << "taken back";
  EXPECT_EQ(second["DEVICE_INDEX"], kSecondAccelerated);
  EXPECT_EQ(second["POMODE"]["attr_varden"], 6);
  EXPECT_TRUE(Send(R"({"PO_CMD_TYPE":17})").empty()) << "nothing waits any more";

  Ask(9, 0);
  Set(kFullPerformance, kAccelerated);
  Set(kFullPerformance, kSecondAccelerated);
  // A refusal uses up the waiting set it answers: it names kAccelerated, and the next command 17
  // goes on to the second drive instead of repeating the first.
  host_.allows = false;
  Json::Value refused = Ask(17, 0);
  EXPECT_EQ(refused["ERR_TYPE"], 1);
  EXPECT_EQ(refused["DEVICE_INDEX"], kAccelerated);
  host_.allows = true;
  EXPECT_EQ(Ask(17, 0)["DEVICE_INDEX"], kSecondAccelerated) << "each has one answer";

  Ask(9, 0);
  Set(kFullPerformance, kAccelerated);
  // The drive vanishes between the set and command 17. Switching on fails with 4, and the
  // acceleration is off afterwards.
  host_.power.isThere = false;
  EXPECT_EQ(Ask(17, 0)["POMODE"]["attr_varden"], 4) << "pulled meanwhile";
  EXPECT_EQ(Mode(kAccelerated)["attr_varden"], 2);
}

// Whoever switches it off hears that it is off, and it stays so.
TEST_F(Performance, ALaterOrderAboutTheAccelerationHolds) {
  // Each order comes between a set and its command 17. The waiting set still gets its answer, but
  // with the state that the order left behind. The last order goes to drive 0 and still switches
  // off what was asked for drive 1.
  const struct {
    const char* order;
    int accelerated;  // 2 off, 3 on, 5 on for another drive
  } cases[] = {
      {R"({"PO_CMD_TYPE":9})", 2},
      {R"({"PO_CMD_TYPE":8,"PO_DISK_INDEX":3})", 5},
      {R"({"PO_CMD_TYPE":15,"PO_DISK_INDEX":0,"MODE":4,"CUSTOM":{"forceDisableVarden":1}})", 2},
  };
  for (const auto& [order, accelerated] : cases) {
    Set(kFullPerformance, kAccelerated);
    Send(order);
    const Json::Value answer = Ask(17, 0);
    EXPECT_EQ(answer["DEVICE_INDEX"], kAccelerated) << order;
    EXPECT_EQ(answer["POMODE"]["attr_varden"], accelerated) << order;
    EXPECT_EQ(Mode(kAccelerated)["attr_varden"], accelerated) << order;
    // Switched off again, so that the next row doesn't start with the acceleration on for some
    // drive.
    Ask(9, 0);
  }
}

// The update of a module takes its object away.
TEST_F(Performance, WaitingSetsAreAnsweredBeforeTheFeatureEnds) {
  Set(kFullPerformance, kAccelerated);
  Set(kStandard, kAccelerated);
  Set(kFullPerformance, kSecondAccelerated);
  // Ending the feature has to push the answers that command 17 would have given. Three sets leave
  // two of them, as both sets for kAccelerated share one, and that one says off because the later
  // set holds.
  feature_.reset();
  std::vector<std::pair<int, int>> answers;
  for (const auto& message : host_.Heard()) {
    const Json::Value answer = *ParseJson(message.json);
    answers.emplace_back(answer["DEVICE_INDEX"].asInt(), answer["POMODE"]["attr_varden"].asInt());
  }
  EXPECT_THAT(answers,
              testing::ElementsAre(std::pair(kAccelerated, 2), std::pair(kSecondAccelerated, 6)));
}

// A scan forgets what drives can do, and finds it out again.
TEST_F(Performance, SetWaitsUntilDrivesAreKnown) {
  // A reference to the flag that the feature reads, so the thread below can play a scan that
  // forgets it for a while.
  bool& accelerated = host_.drives.drives[kAccelerated].accelerated;
  std::promise<void> scanning;
  std::thread scan([&] {
    const std::lock_guard<IMutex> lock(*host_.GetScanLock());
    accelerated = false;
    scanning.set_value();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    accelerated = true;
  });
  // The set is sent once the lock is held and the flag cleared. If it read the flag without
  // waiting for the lock, it would find a drive that can't be accelerated and wouldn't ask the
  // service.
  scanning.get_future().wait();
  EXPECT_EQ(Set(kFullPerformance, kAccelerated)["cmd"], "checkAndUpdateVarden");
  scan.join();
}

// It would come to nothing, and all other commands wait for it.
TEST_F(Performance, SetIsRefusedWhileDrivesAreLookedForWithoutEnd) {
  Set(kFullPerformance, kAccelerated);
  // The thread ends with the lock still taken, so this scan never finishes and the set has to give
  // up by itself.
  std::thread([&] { host_.GetScanLock()->lock(); }).join();
  control::SetClockSpeed(20);
  EXPECT_EQ(Set(kStandard, kAccelerated)["ERR_TYPE"], 1);
  // The earlier set still waits and is carried out, even while the lock is held: the refused
  // kStandard must not have cancelled it.
  EXPECT_EQ(Ask(17, 0)["POMODE"]["attr_varden"], 6) << "a refused order overtakes nobody";
}

TEST_F(Performance, PortableDriveHasBetterPerformanceOnly) {
  EXPECT_EQ(Set(kFullPerformance, kPortable)["POMODE"]["poMode"], kNoPowerMode);
  // Wish 1 switches on and 2 switches off, which read back as 3 and 2. `others` is reset each
  // round and counts relinks: one for an ordinary drive, none when the drive holds the system.
  for (const int wish : {1, 2}) {
    host_.power.others = 0;
    host_.drives.drives[kPortable].osDisk = wish == 2;
    const std::string custom = "{\"attr_betterPerformance\":" + std::to_string(wish) + "}";
    EXPECT_EQ(Set(kCustom, kPortable, custom)["POMODE"]["betterPerf_FailReason"], 0);
    EXPECT_EQ(Mode(kPortable)["attr_betterPerformance"], wish == 1 ? 3 : 2);
    EXPECT_EQ(host_.power.others, wish == 1 ? 1 : 0) << "the system's own drive is never relinked";
  }
  // The loop left the setting off, so a refused change must still read back as 2 and tell its
  // reason.
  host_.platform.keeps = false;
  const Json::Value state = Set(kCustom, kPortable, R"({"attr_betterPerformance":1})")["POMODE"];
  EXPECT_EQ(state["betterPerf_FailReason"], 2);
  EXPECT_EQ(state["attr_betterPerformance"], 2);
  EXPECT_STREQ(getenv("PLAYED_OP"), "0");
}

TEST_F(Performance, TellsWhatIsLocked) {
  IDIComm::VOLUME_INFO locked, open, container;
  locked.encryptionState = CPLVOL_LOCKED;
  // The volumes lie one level deeper, so the feature has to look into containers: one locked of
  // two is "any" but not "all".
  container.containedVolumes = {locked, open};
  auto& drive = host_.drives.drives[kLowPower];
  const auto told = [&] {
    const Json::Value answer = Ask(14, kLowPower);
    return std::vector<bool>{answer["IS_DRIVE_LOCKED"].asBool(),
                             answer["IS_ANY_ONE_VOLUME_LOCKED"].asBool(),
                             answer["IS_ALL_VOLUMES_LOCKED"].asBool()};
  };
  EXPECT_THAT(told(), testing::ElementsAre(false, false, false));
  drive.volumes = {container};
  EXPECT_THAT(told(), testing::ElementsAre(false, true, false));
  drive.volumes = {locked, locked};
  drive.locked = true;
  EXPECT_THAT(told(), testing::ElementsAre(true, true, true));
  // A drive without volumes that is in mode 4 counts as locked itself, while "all volumes" must
  // stay false for an empty list.
  drive = {};
  drive.mode = 4;
  EXPECT_THAT(told(), testing::ElementsAre(true, false, false));
}

}  // namespace
