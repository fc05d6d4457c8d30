// Runs that are stopped, or lose their drive or their room.

#include <unistd.h>

#include <thread>

#include "tests/logic/benchmark/runs.h"
#include "tests/support/file_faults.h"

namespace {

using std::chrono::milliseconds;
using testing::Each;
using testing::ElementsAre;

// Once the folder of a run lies on the volume.
void AwaitFolder(const fs::path& volume) {
  while (fs::is_empty(volume)) std::this_thread::sleep_for(milliseconds(1));
}

// Returns once fio is found running. A run must have been started before, as nothing else ends the
// loop.
void AwaitFio() {
  while (!mac::FindProgram("fio")) std::this_thread::sleep_for(milliseconds(1));
}

TEST_F(Benchmark, EndsWheneverItIsStopped) {
  // At the fixture's thousandfold speed the moments below would be over before they could be hit.
  control::SetClockSpeed(1);
  // Placed behind the product's own arguments, 600 seconds override the 5 it asks for. Thanks to
  // exec a signal reaches fio itself and not a shell in front of it.
  Fio("exec /usr/bin/fio \"$@\" --runtime=600");
  const fs::path volume = MountPoint();
  const struct {
    const char* moment;
    std::function<void()> await;
  } cases[] = {
      {"at its start", [] {}},
      {"while the file is filled", [&] { AwaitFolder(volume); }},
      {"as fio starts", AwaitFio},
      {"before fio hears signals",
       [] { AwaitFio(), std::this_thread::sleep_for(milliseconds(100)); }},
      {"while fio measures", [] { AwaitFio(), std::this_thread::sleep_for(milliseconds(600)); }},
  };
  for (const auto& [moment, await] : cases) {
    SCOPED_TRACE(moment);
    BenchmarkRun run;
    // Filling 700 MiB takes long enough for the stop to fall into it; the other moments need no
    // large file.
    run.Start(std::string(moment) == "while the file is filled" ? 700 : 1);
    await();
    const auto stop = steady_clock::now();
    run.benchmark->StopBenchmark(true);
    EXPECT_EQ(run.End(), ePB_ERR_STOPPED);
    EXPECT_LT(steady_clock::now() - stop, kPatience) << "fio goes on for 10 minutes";
    EXPECT_TRUE(fs::is_empty(volume));
    EXPECT_THAT(run.Values(), Each(-1));
  }
}

// With the clock at normal speed the pause after the first test is a real one, so the stop falls
// between two tests.
TEST_F(Benchmark, StopInAPauseKeepsWhatIsMeasured) {
  Fio("echo 'IOPS=100, BW='");
  control::SetClockSpeed(1);
  BenchmarkRun run;
  run.Start();
  while (run.benchmark->GetErrStatus() != ePB_ERR_TEST_DONE)
    std::this_thread::sleep_for(milliseconds(1));
  // Given false, the call must leave the status as it was; the next one, given true, ends the run.
  run.benchmark->StopBenchmark(false);
  EXPECT_EQ(run.benchmark->GetErrStatus(), ePB_ERR_TEST_DONE);
  run.benchmark->StopBenchmark(true);
  EXPECT_EQ(run.End(), ePB_ERR_STOPPED);
  // 100 blocks of 64 KiB a second are 6.25 MiB/s, told as 6. The tests that never ran keep their
  // -1.
  EXPECT_THAT(run.Values(), ElementsAre(6, -1, -1, -1));
}

// Whoever hears them starts the next run.
TEST_F(Benchmark, StoppedRunHasItsFinalResultsOnce) {
  const fs::path deaf = product_.libraries / "deaf";
  // The file is touched after the trap is set, so once it exists fio is sure to ignore the signal.
  // It then ends normally with a figure although the run is being stopped.
  Fio("trap '' TERM; touch '" + deaf.string() + "'; sleep 0.2; echo 'IOPS=100, BW='");
  BenchmarkRun asFioEnds;
  asFioEnds.Start();
  while (!fs::exists(deaf)) std::this_thread::sleep_for(milliseconds(1));
  asFioEnds.benchmark->StopBenchmark(true);
  asFioEnds.benchmark->Init();
  // The figure that came in after the stop is kept, but it gets no callback of its own: the final
  // one is all that is heard.
  EXPECT_THAT(asFioEnds.statuses, ElementsAre(ePB_ERR_STOPPED));
  EXPECT_THAT(asFioEnds.Values(), ElementsAre(6, -1, -1, -1));

  BenchmarkRun asAFigureIsTold;
  std::vector<ePB_ERR_STATUS> told;
  // This takes the place of the callback that BenchmarkRun has set, so `statuses` stays empty and
  // End would wait forever. Init does the waiting instead.
  asAFigureIsTold.benchmark->SetResultCallBackFunc([&](BENCHMARK_PROGRESS) {
    asAFigureIsTold.benchmark->StopBenchmark(true);
    told.push_back(asAFigureIsTold.benchmark->GetErrStatus());
  });
  asAFigureIsTold.Start();
  asAFigureIsTold.benchmark->Init();
  // Stopping inside the first callback doesn't change the status that it is telling. The second
  // stop comes within the final callback and must not bring about a third.
  EXPECT_THAT(told, ElementsAre(ePB_ERR_TEST_DONE, ePB_ERR_STOPPED));
}

TEST_F(Benchmark, PulledDriveGivesNoFigureAndIsCleanedUpLater) {
  const fs::path volume = MountPoint();
  Fio("exec /usr/bin/fio \"$@\" --runtime=1");
  // The drive is pulled once while 100 MiB are being written and once while fio measures. Each
  // time the folder stays behind, as it can't be removed from a drive that is away.
  const struct {
    uint64_t megabytes;
    std::function<void()> await;
  } cases[] = {{100, [&] { AwaitFolder(volume); }}, {1, AwaitFio}};
  for (const auto& [megabytes, await] : cases) {
    BenchmarkRun run;
    run.Start(megabytes);
    await();
    Macctl("detach sata");
    EXPECT_EQ(run.End(), ePB_ERR_FAILED);
    EXPECT_THAT(run.Values(), Each(-1));
    Macctl("attach sata");
    EXPECT_EQ(MountPoint(), volume);
  }
  Fio("echo 'IOPS=100, BW='");
  // These resemble the name of a run's folder without matching it, and the file below has a
  // matching name but is no folder. The clean-up has to spare all four.
  for (const char* foreign :
       {"TalveronPerformance-old", "TalveronPerf of 18c5f0a0000", "SummerPhotos18c5f0a0000"}) {
    fs::create_directory(volume / foreign);
  }
  std::ofstream(volume / "TalveronPerf18c5f0a0000") << "no folder";
  EXPECT_EQ(CountFiles(volume), 10) << "two folders with two files each, and foreign ones";
  // Only now are the two folders left behind old enough to be cleared away by the next run.
  control::AdvanceClock(std::chrono::hours(48));
  BenchmarkRun later;
  later.Start();
  EXPECT_EQ(later.End(), ePB_ERR_NONE);
  // Of the 10 entries, the two folders and their four files are gone, and the four foreign ones
  // remain.
  EXPECT_EQ(CountFiles(volume), 4);
}

TEST_F(Benchmark, FullVolumeGivesNoFigure) {
  Fio("echo 'IOPS=100, BW='");
  const fs::path volume = MountPoint();
  // The file, its way to the disk, and the first and the last result.
  const std::vector<double> none = {-1, -1, -1, -1}, three = {6, 100, 6, -1};
  // The fourth write is that of the first result and the seventh that of the last. A failure at 7
  // therefore leaves three figures, while one up to 4 leaves none.
  for (const int write : {1, 2, 3, 4, 7}) {
    SCOPED_TRACE(write);
    const auto run = [&] {
      BenchmarkRun run;
      run.Start(2);
      EXPECT_EQ(run.End(), ePB_ERR_FAILED);
      EXPECT_EQ(run.Values(), write < 7 ? none : three);
      EXPECT_TRUE(fs::is_empty(volume));
    };
    EXPECT_EQ(StatusWith("write", write, std::to_string(ENOSPC), volume, run), 0);
  }
}

// Whoever may write on the volume can put them in the files' places while fio pauses.
TEST_F(Benchmark, OverwritesNothingThatALinkLeadsTo) {
  const fs::path volume = MountPoint(), letter = MountPoint("disk2s3") / "letter";
  std::ofstream(letter) << "dear";
  BenchmarkRun run;
  run.onResult = [&](ePB_ERR_STATUS) {
    // The paths are gathered before anything is changed, because removing files during the walk
    // could upset the iterator.
    for (const auto& file : std::vector<fs::path>(fs::recursive_directory_iterator(volume), {})) {
      // symlink_status looks at the link itself, so links put there by an earlier callback are
      // passed over.
      if (!fs::is_regular_file(fs::symlink_status(file))) continue;
      fs::remove(file);
      fs::create_symlink(letter, file);
    }
  };
  Fio("exec /usr/bin/fio \"$@\" --runtime=1");
  run.Start();
  // The run may fail or succeed; what counts is that the letter keeps its content.
  run.End();
  EXPECT_EQ(fs::file_size(letter), 4);
  std::string text;
  std::ifstream(letter) >> text;
  EXPECT_EQ(text, "dear");
}

// The folder's name can be foretold, so a link may be there before the file.
TEST_F(Benchmark, WritesThroughNoLinkThatWasFaster) {
  Fio("echo 'IOPS=100, BW='");
  // The folder's name holds the second of the start. On the fast clock that second would be past
  // before the stranger had worked it out.
  control::SetClockSpeed(1);
  const fs::path volume = MountPoint(), letter = MountPoint("disk2s3") / "letter";
  std::ofstream(letter) << "dear";
  std::atomic<bool> isOver = false;
  std::thread stranger([&] {
    while (!isOver) {
      std::ostringstream folder;
      folder << "TalveronPerf" << std::hex
             << std::chrono::system_clock::to_time_t(mac::Now()) * 1000;
      const fs::path file = volume / folder.str() / "result.txt";
      // symlink fails as long as the folder doesn't exist, and succeeds if it comes between the
      // folder and the file. Hence the many tries whose failures are ignored.
      for (int i = 0; i < 1000; ++i) std::ignore = symlink(letter.c_str(), file.c_str());
    }
  });
  // Who wins the race is a matter of chance, so it is run 20 times.
  for (int i = 0; i < 20; ++i) {
    BenchmarkRun run;
    run.Start();
    // Once the status has changed, the first result has been dealt with or the run has failed, and
    // there is nothing left to race for.
    while (run.benchmark->GetErrStatus() == ePB_ERR_NONE)
      std::this_thread::sleep_for(milliseconds(1));
    run.benchmark->StopBenchmark(true);
    run.End();
  }
  isOver = true;
  stranger.join();
  std::string text;
  std::ifstream(letter) >> text;
  EXPECT_EQ(text, "dear");
}

TEST_F(Benchmark, VolumesThatDontFitAreLeftAlone) {
  const fs::path volume = MountPoint();
  const struct {
    const char* words;
    ePB_ERR_STATUS status;
  } cases[] = {{"volume disk2s1 free=1048575", ePB_ERR_NO_SPACE},
               {"volume disk2s1 free=1048576 readonly=1", ePB_ERR_FAILED},
               {"fault da.disk disk2s1", ePB_ERR_FAILED},
               {"detach sata", ePB_ERR_FAILED}};
  // Nothing is undone between the cases. The first lacks one byte for the file of 1 MiB, and the
  // second gives it back, so that being read-only is what makes it fail.
  for (const auto& [words, status] : cases) {
    Macctl(words);
    BenchmarkRun run;
    run.Start();
    EXPECT_EQ(run.End(), status) << words;
    EXPECT_THAT(run.Values(), Each(-1)) << words;
  }
  Macctl("attach sata");
  EXPECT_TRUE(fs::is_empty(volume));
}

// Two runs may start in the same second, and a link may lie in wait.
TEST_F(Benchmark, FolderIsNewWhateverNamesAreTaken) {
  Fio("echo 'IOPS=100, BW='");
  control::SetClockSpeed(1);
  const fs::path volume = MountPoint(), victim = MountPoint("disk2s3");
  const auto now = std::chrono::duration_cast<std::chrono::seconds>(mac::Now().time_since_epoch());
  // A link for each second of the coming minute takes every name that a run started within it
  // would try first.
  for (int second = 0; second < 60; ++second) {
    std::ostringstream name;
    name << "TalveronPerf" << std::hex << (now.count() + second) * 1000;
    fs::create_directory_symlink(victim, volume / name.str());
  }
  BenchmarkRun first, second;
  // Both are started before either is waited for, so they are likely to want the same name.
  for (BenchmarkRun* run : {&first, &second}) run->Start();
  for (BenchmarkRun* run : {&first, &second}) {
    while (run->benchmark->GetErrStatus() == ePB_ERR_NONE)
      std::this_thread::sleep_for(milliseconds(1));
  }
  // Each run has a folder with two files, which makes 6 besides the 60 links. The links are
  // counted but not followed.
  EXPECT_EQ(CountFiles(volume), 60 + 2 * 3);
  EXPECT_TRUE(fs::is_empty(victim));
  // The slow clock has kept both folders in place for the count; now the remaining pauses may pass
  // quickly.
  control::SetClockSpeed(1000);
  for (BenchmarkRun* run : {&first, &second}) EXPECT_EQ(run->End(), ePB_ERR_NONE);
  EXPECT_EQ(CountFiles(volume), 60);
}

}  // namespace
