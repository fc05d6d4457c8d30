/*
 * Puts updates through the manager and checks their order, how equal requests are joined, how
 * downloads are stopped and when drives may be written. The tests set the onUpdate hook, which is
 * called with a text such as "portable 3" when an update begins. HeldUpdates uses it to hold a
 * worker at that point, so a test can look at the queue behind it. The hook refers to objects of
 * the test, so these must live for as long as an update can begin. Scopes register a running
 * download with its version manager, and GiveUp tells that manager to stop retrying.
 */
#include <gmock/gmock.h>

#include <condition_variable>
#include <future>

#include "tests/service/uimgr/neighbours.h"
#include "tests/support/machine.h"

using testing::ElementsAre;

namespace {

// Update workers that stop where they begin, until the test lets one go on.
class HeldUpdates {
 public:
  HeldUpdates() {
    // Updates run one at a time, so the size of the list is the number of this run: the third one
    // waits until three have been allowed. The wait gives up the mutex, so the test can read the
    // list meanwhile.
    onUpdate = [this](const std::string& run) {
      std::unique_lock lock(mutex_);
      runs_.push_back(run);
      changed_.notify_all();
      changed_.wait(lock, [&] { return allowed_ >= runs_.size(); });
    };
  }

  // Waits until so many have begun.
  std::vector<std::string> Begun(size_t count) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return runs_.size() >= count; });
    // A copy, taken under the lock. It can hold more than `count` entries if others have begun by
    // then.
    return runs_;
  }
  void LetGo(size_t count = 1) {
    std::lock_guard lock(mutex_);
    // Permits add up and aren't lost. LetGo(4) while one run waits lets the next three pass
    // without a stop.
    allowed_ += count;
    changed_.notify_all();
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::string> runs_;
  size_t allowed_ = 0;
};

}  // namespace

TEST(Updates, FollowEachOtherWithoutKeepingTheCaller) {
  // Declared before the manager and so destroyed after it: a worker that is still in the hook
  // needs this mutex.
  HeldUpdates updates;
  Neighbourhood at;
  at.manager->UpdateTalveron();
  // An empty list is still queued as a run of its own, told as "firmware 0".
  at.manager->UpdateFirmware({});
  at.manager->UpdateFeature("DIS");
  at.manager->UpdateRIRA(3);
  EXPECT_THAT(updates.Begun(1), ElementsAre("application"));
  // No scan may begin while an update runs.
  EXPECT_FALSE(at.manager->state.updateGate.try_lock());

  updates.LetGo(4);
  EXPECT_THAT(updates.Begun(4),
              ElementsAre("application", "firmware 0", "feature DIS", "portable 3"));
}

TEST(Updates, OneRunServesAllWhoAskForIt) {
  HeldUpdates updates;
  Neighbourhood at;
  at.manager->UpdateFeature("DIS");
  updates.Begun(1);
  // The first run for DIS has begun but not ended, so this request joins it. The two for portable
  // drive 3 share one waiting run, while drive 4 gets its own: five requests, three runs.
  at.manager->UpdateFeature("DIS");
  for (int i = 0; i < 2; ++i) at.manager->UpdateRIRA(3);
  at.manager->UpdateRIRA(4);

  at.manager->updates.OnResult();
  // Three permits are for the runs so far, the fourth for the request below.
  updates.LetGo(4);
  EXPECT_THAT(updates.Begun(3), ElementsAre("feature DIS", "portable 3", "portable 4"));
  at.manager->UpdateFeature("DIS");
  EXPECT_THAT(updates.Begun(4).back(), "feature DIS") << "that was another one";
}

TEST(Updates, TheEndFinishesTheOneThatRuns) {
  HeldUpdates updates;
  // Declared outside the block because the future of std::async waits in its destructor. Inside,
  // it would end before the manager and let the update go on too early.
  std::future<void> later;
  {
    Neighbourhood at;
    at.manager->UpdateTalveron();
    at.manager->UpdateRIRA(3);
    updates.Begun(1);
    // The end of the block waits for the update that runs, so another thread must release it.
    // There are two permits for one run: if the queued portable update were started after all, it
    // would show in the list instead of hanging the test.
    later = std::async(std::launch::async, [&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      updates.LetGo(2);
    });
  }
  EXPECT_THAT(updates.Begun(1), ElementsAre("application"));
}

TEST(Updates, AStopReachesTheVersionManagerThatDownloads) {
  PlayedServer next;
  Neighbourhood at;
  onUpdate = [&](const std::string&) {
    at.manager->SetStageUpdateStatus(
        R"({"stage":"TalveronUpdateOpr_Stage_1_Download_Installer","progress":40})",
        "TalveronUpdateOpr");
    EXPECT_EQ(at.manager->state.talveronUpdateState, 1);
    // The version manager is exchanged while a download runs. The stop has to reach the one that
    // was registered at its start, so `next` must hear nothing.
    at.manager->state.verMgr.Set(std::shared_ptr<IVM>(&next, [](IVM*) {}));
    at.manager->updates.downloads().GiveUp(kImageDownload);
    EXPECT_THAT(at.server.retryFlags, ElementsAre(false));
  };
  at.manager->OnRequest_SAreaDownload(0, "", false, false, "", "", "", "");
  // The end of the download allows retries again, so a stop doesn't last beyond the download it
  // was meant for.
  EXPECT_THAT(at.server.retryFlags, ElementsAre(false, true));
  EXPECT_THAT(next.retryFlags, ElementsAre());
  at.manager->updates.downloads().GiveUp(
      kImageDownload);  // nothing downloads: the next one may be tried again
  EXPECT_THAT(at.server.retryFlags, ElementsAre(false, true));
}

TEST(Updates, AStopAtTheEndOfADownloadIsNotForTheNextOne) {
  struct Server : PlayedServer {
    void SetDownloadRetryFlag(bool retry, GivenUp download) override {
      // Another thread tries to end the download just while the stop is being told. That end has
      // to wait until this call returns, so the wait here is limited: without a limit, each would
      // wait for the other.
      if (!retry) {
        end = std::async(std::launch::async, [this] { scope.reset(); });
        end.wait_for(std::chrono::milliseconds(100));
      }
      PlayedServer::SetDownloadRetryFlag(retry, download);
    }
    std::optional<Downloads::Scope> scope;
    std::future<void> end;
  } server;
  Downloads downloads;
  server.scope.emplace(downloads, std::shared_ptr<IVM>(&server, [](IVM*) {}), kImageDownload);
  downloads.GiveUp(kImageDownload);
  // The other thread adds the last flag, so it must have finished before the list is read. The
  // reverse order, true then false, would leave the next download stopped.
  server.end.wait();
  EXPECT_THAT(server.retryFlags, ElementsAre(false, true));
}

TEST(Updates, AnEndedOneDownloadsNoLonger) {
  Neighbourhood at;
  std::promise<void> ended;
  onUpdate = [&](const std::string& run) {
    if (run == "feature DIS") return ended.set_value();
    // The state says that a download runs, and then the update fails with an exception. The worker
    // must survive that, reset the state and take the next update.
    at.manager->state.talveronUpdateState = 1;
    throw std::runtime_error("no server");
  };
  at.manager->UpdateTalveron();
  at.manager->UpdateFeature("DIS");
  // The second update begins after the first has ended, so the state read below is the one left by
  // the failure.
  ended.get_future().wait();
  EXPECT_EQ(at.manager->state.talveronUpdateState, 0);
}

// A drive that loses its power while its firmware is written may be lost.
TEST(Updates, NothingIsWrittenWhileTheMacGoesDown) {
  using namespace std::chrono_literals;
  control::TestMachine machine;
  Neighbourhood at;
  UIMgr& manager = *at.manager;
  // The temporary asks for leave to write and gives it back at once, so asking leaves no write
  // open.
  const auto mayWrite = [&] { return bool(DriveWrite(manager.state.driveWrites)); };
  {
    const DriveWrite writing(manager.state.driveWrites);
    EXPECT_TRUE(writing && mayWrite()) << "two at once";
    EXPECT_FALSE(manager.AcceptPowerOff());
  }
  // Being in the middle of a revert also forbids the power to go, even with no write registered.
  // Merely preparing one doesn't.
  manager.state.psidRevertState = PsidRevert::kReverting;
  EXPECT_FALSE(manager.AcceptPowerOff());
  manager.state.psidRevertState = PsidRevert::kPreparing;

  EXPECT_TRUE(manager.AcceptPowerOff());
  EXPECT_FALSE(manager.AcceptPowerOff()) << "the system still owes its answer";
  EXPECT_FALSE(mayWrite());
  // The system won't go down, so writing is allowed again at once.
  manager.OnPowerOffAnswered(false);
  EXPECT_TRUE(mayWrite());

  EXPECT_TRUE(manager.AcceptPowerOff());
  // Without an answer the ban has no time limit, even after an hour. Once the answer is yes it
  // runs out: still in force after 110 s, over after 120 s.
  control::AdvanceClock(1h);
  EXPECT_FALSE(mayWrite());
  manager.OnPowerOffAnswered(true);
  control::AdvanceClock(110s);
  EXPECT_FALSE(mayWrite());
  control::AdvanceClock(10s);
  EXPECT_TRUE(mayWrite()) << "somebody kept the Mac from it";

  EXPECT_TRUE(manager.PrepareExit(false));
  EXPECT_FALSE(mayWrite());
}

// The service has 200 s to end.
TEST(Updates, NothingNewIsWrittenWhileTheServiceEnds) {
  Neighbourhood at;
  DriveWrites& writes = at.manager->state.driveWrites;
  // It stands outside the block because its destructor waits. Inside, it would be destroyed before
  // `writing` and wait for that write for ever.
  std::future<void> ceased;
  {
    // New writes are refused while this one is still open, which is what the loop waits for.
    // CeaseWriting itself can return when the block ends and the write with it.
    const DriveWrite writing(writes);
    ceased = std::async(std::launch::async, [&] { at.manager->CeaseWriting(); });
    while (DriveWrite(writes)) std::this_thread::yield();
  }
  ceased.get();
}

TEST(Updates, StagesTellWhatIsInTheWay) {
  Neighbourhood at;
  UIMgr& manager = *at.manager;
  const struct {
    const char* stage;
    bool reverting, blocking;
  } stages[] = {
      {"PSIDRevertOpr_Stage_1_Validate_PSID", false, false},
      {"PSIDRevertOpr_Stage_2_RIRA_Download_SArea", true, false},
      {"PSIDRevertOpr_Stage_3_RIRA_Prepare_For_PSID_Revert", true, false},
      {"PSIDRevertOpr_Stage_4_RIRA_Execute_Recover_Update_SArea", true, true},
      {"PSIDRevertOpr_Stage_4_RIRA_Execute_Revert_And_Update_SArea", true, true},
      {"PSIDRevertOpr_Stage_5_RIRA_Revert_Completed", false, false},
  };
  for (const auto& [stage, reverting, blocking] : stages) {
    manager.SetStageUpdateStatus(stage, "PSIDRevertOpr");
    // A stage of another operation must not overwrite what is known of the revert.
    manager.SetStageUpdateStatus("any", "SSDFWUpdateOpr");
    EXPECT_EQ(manager.CheckPSIDRevertInprogress(), reverting) << stage;
    EXPECT_EQ(manager.CheckOperationInprogress(), blocking) << stage;
  }

  // The order of the rows matters: the two unreadable texts have to keep the 1 that the first row
  // set, and only the second stage takes it back to 0.
  const struct {
    const char* stage;
    int state;
  } installer[] = {
      {R"({"stage":"TalveronUpdateOpr_Stage_1_Download_Installer","progress":40})", 1},
      {"no JSON", 1},
      {"[1]", 1},
      {R"({"stage":"TalveronUpdateOpr_Stage_2_Confirming_Download","progress":99})", 0},
  };
  for (const auto& [stage, state] : installer) {
    manager.SetStageUpdateStatus(stage, "TalveronUpdateOpr");
    EXPECT_EQ(manager.state.talveronUpdateState, state) << stage;
  }
}

TEST(Updates, TheApplicationsOffer) {
  Neighbourhood at;
  // They start as true so that the false below must have been written by the call.
  bool available = true, alarm = true;
  std::string next, current;
  std::wstring notice;
  at.manager->GetTalveronUpdateInfo(available, next, notice, alarm, current);
  EXPECT_FALSE(available);
  EXPECT_EQ(current, "8.3.0");
  // The offer is asked for on each call, so a new version shows without a restart.
  at.server.offeredVersion = "8.4.0";
  at.manager->GetTalveronUpdateInfo(available, next, notice, alarm, current);
  EXPECT_TRUE(available);
  EXPECT_EQ(next, "8.4.0");
}
