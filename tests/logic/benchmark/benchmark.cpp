// What a run measures and tells.

#include <sys/shm.h>

#include <thread>

#include "tests/logic/benchmark/runs.h"

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::IsSubsetOf;

// A path with these characters would lead fio to other files.
TEST_F(Benchmark, FiguresAreThoseOfFioAndFilesStayAsTheyWere) {
  // The victim's path is that of the volume up to the "#", so a path cut off there would hit it.
  // The process number keeps it apart from other files in /Volumes.
  const std::string victim = "Disk of " + std::to_string(getpid());
  control::Run({"volume", kVolume, "name=" + victim + "#1; 50:50"});
  // The mount point is asked for below, after the volume has been mounted again under its new
  // name.
  Diskutil({"unmount", kVolume});
  Diskutil({"mount", kVolume});
  const fs::path volume = MountPoint(), neighbour = MountPoint("disk2s3");
  std::ofstream("/Volumes/" + victim) << "foreign";
  std::ofstream(volume / "picture") << "own";
  std::ofstream(neighbour / "picture") << "neighbour's";
  const auto before = std::pair(FilesOf(volume), FilesOf(neighbour));
  const std::string log = product_.libraries / "printed";
  // tee passes the output on to the product and appends a copy to the log, which gathers the
  // figures of all four tests for comparison.
  Fio("/usr/bin/fio \"$@\" --runtime=1 | tee -a '" + log + "'");

  BenchmarkRun run;
  run.Start(16);
  EXPECT_EQ(run.End(), ePB_ERR_NONE);
  EXPECT_EQ(std::pair(FilesOf(volume), FilesOf(neighbour)), before);
  std::string foreign;
  std::ifstream("/Volumes/" + victim) >> foreign;
  fs::remove("/Volumes/" + victim);
  EXPECT_EQ(foreign, "foreign");

  std::vector<double> rates;
  std::ifstream lines(log);
  for (std::string line; std::getline(lines, line);) {
    const size_t at = line.find("IOPS=");
    if (at == std::string::npos) continue;
    // fio shortens large figures, as in "IOPS=12.3k,", so the character before the comma tells
    // whether to multiply by 1000.
    const bool thousands = line[line.find(',', at) - 1] == 'k';
    rates.push_back(std::stod(line.substr(at + 5)) * (thousands ? 1000 : 1));
  }
  ASSERT_EQ(rates.size(), 4u);
  // Sequential figures are told in MiB/s: with blocks of 64 KiB, 16 of them make one MiB, hence
  // the division by 16, rounded down.
  for (const size_t sequential : {0, 2}) rates[sequential] = std::floor(rates[sequential] / 16);
  EXPECT_THAT(run.Values(), testing::Pointwise(testing::DoubleNear(1), rates));
  EXPECT_GT(rates[1], 0);
}

TEST_F(Benchmark, TellsTheBestRunAfterTheFirst) {
  const std::string count = product_.libraries / "count";
  // Each start adds a line to the count, and the number of lines modulo 3 picks the answer: 90k
  // first, then 12.3k, then 987, and so on for the next test.
  Fio("echo >>'" + count + "'\n" + "case $(($(wc -l <'" + count +
      "') % 3)) in 1) echo 'IOPS=90k, BW=' ;; "
      "2) echo 'IOPS=12.3k, BW=' ;; *) echo 'IOPS=987, BW=' ;; esac");
  BenchmarkRun run;
  run.Start(1, 3);
  EXPECT_EQ(run.End(), ePB_ERR_NONE);
  // The 90k of the first run is left out, and 12300 beats 987. For the sequential tests 12300 / 16
  // = 768.75 becomes 768.
  EXPECT_THAT(run.Values(), ElementsAre(768, 12300, 768, 12300));
  EXPECT_THAT(run.statuses, ElementsAre(8, 8, 8, 8, 0));

  const auto starts = control::Records("start");
  // With three runs to a test, the tests begin at the starts 0, 3, 6 and 9. The file comes in
  // through standard input, so its path isn't among the arguments.
  const auto arguments = [&](size_t place) {
    std::string text;
    for (const mac::Value& argument : starts.at(place)["arguments"].items())
      text += argument.asString() + " ";
    return text;
  };
  const std::string begin = "--ioengine=posixaio --direct=1 --readwrite=",
                    end =
                        "--thread --bs=65536 --runtime=5 --time_based --iodepth=4 --numjobs=1 "
                        "--group --name=Talveron_Test --filename=/dev/stdin ";
  EXPECT_EQ(arguments(0), begin + "read --readonly " + end);
  EXPECT_EQ(arguments(3), begin + "randread --readonly " + end);
  EXPECT_EQ(arguments(6), begin + "write " + end);
  EXPECT_EQ(arguments(9), begin + "randwrite " + end);
}

TEST_F(Benchmark, ProgressReachesItsEndOnlyWithAWholeRun) {
  Fio("echo 'IOPS=100, BW='");
  BenchmarkRun whole;
  whole.Start();
  EXPECT_EQ(whole.End(), ePB_ERR_NONE);
  // Two steps for each of the four tests make eight of 12.5 percent, rounded down: 12.5 becomes 12
  // and 37.5 becomes 37. Other values may come in between.
  EXPECT_THAT((std::vector<int>{0, 12, 25, 37, 50, 62, 75, 87, 100}), IsSubsetOf(whole.percents));
  EXPECT_EQ(whole.percents.back(), 100);
  EXPECT_EQ(whole.seconds.back(), 0);

  Fio("exit 1");
  BenchmarkRun failed;
  failed.Start();
  EXPECT_EQ(failed.End(), ePB_ERR_FAILED);
  EXPECT_THAT(failed.percents, Each(testing::Lt(50)));
  EXPECT_THAT(failed.Values(), Each(-1));
}

TEST_F(Benchmark, NextRunStartsFromTheLastCallback) {
  Fio("echo 'IOPS=100, BW='");
  BenchmarkRun run;
  std::atomic<int> more = 2;
  run.onResult = [&](ePB_ERR_STATUS status) {
    // A single test's result doesn't use up `more`. The final ones see 2, 1 and 0, so two further
    // runs follow the first. Start calls Init inside the callback, which must not wait for the run
    // that is still in it.
    if (status != ePB_ERR_TEST_DONE && more-- > 0) run.Start();
  };
  run.Start();
  run.benchmark->Init();  // waits for them all
  EXPECT_THAT(run.statuses, ElementsAre(8, 8, 8, 8, 0, 8, 8, 8, 8, 0, 8, 8, 8, 8, 0));
}

TEST_F(Benchmark, RemovesTheSharedMemoryOfItsFioAlone) {
  const int foreign = shmget(IPC_PRIVATE, 4096, IPC_CREAT | 0600);
  const std::string log = product_.libraries / "segment";
  // With exec, ipcmk takes over the script's process, so the segment's creator is the very process
  // that the product started.
  Fio("exec /usr/bin/ipcmk -M 4096 >'" + log + "'");
  BenchmarkRun run;
  run.Start();
  EXPECT_EQ(run.End(), ePB_ERR_FAILED);
  std::string word;
  std::ifstream(log) >> word >> word >> word >> word;  // "Shared memory id: 7"
  shmid_ds state;
  // The segment must be gone, while the removal below succeeds only if the foreign one is still
  // there.
  EXPECT_NE(shmctl(std::stoi(word), IPC_STAT, &state), 0);
  EXPECT_EQ(shmctl(foreign, IPC_RMID, nullptr), 0);
}

}  // namespace
