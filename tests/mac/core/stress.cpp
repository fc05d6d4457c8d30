// Many processes on one machine, killed at any moment; and machines beside each other.
#include <gmock/gmock.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <fstream>
#include <random>

#include "mac/control/control.h"
#include "mac/disks/layout.h"
#include "mac/drives/drive.h"
#include "mac/machine/agenda.h"
#include "mac/notifications.h"
#include "tests/support/child_process.h"
#include "tests/support/macctl.h"

using mac::Value;
using namespace std::chrono_literals;
namespace machine = mac::machine;

namespace {

// A setting not yet written counts as 0, so a hundred steps end at 100.
std::int64_t Count(const std::string& key) { return machine::Setting(key).asInt(); }
// Reads and writes in two calls, so it is exact only where no other process can write in between,
// as inside the Change of Step.
void Increase(const std::string& key) { machine::Set(key, Count(key) + 1); }

// The name has to match the one that Step gives to Later.
const machine::Work kFollow("test: follow", [](const Value&) { Increase("followed"); });

// One change: a number, its event, and what must follow it.
void Step() {
  // One Change holds all three parts. With steps at 6, it writes 7, announces event 7 and plans
  // one follow; a kill must leave all of that or nothing.
  machine::Change([](machine::Database&) {
    Increase("steps");
    machine::Announce({"step", std::to_string(Count("steps")), {}});
    machine::Later(0ms, "test: follow", {});
  });
}

// Four writers take turns: the first four rounds only fill the slots, and from the fifth on each
// round kills the oldest writer and starts another. With 200 rounds, 196 die in the loop and the
// last four after it. At least four rounds are needed, so that each slot holds a process at the
// end.
void KillWriters(int kills) {
  std::mt19937 random(std::random_device{}());
  std::vector<pid_t> writers(4);
  for (int i = 0; i < kills; ++i) {
    pid_t& writer = writers[i % writers.size()];
    if (writer) {
      kill(writer, SIGKILL);
      StatusOf(writer);
    }
    writer = Child([] {
      for (;;) Step();
    });
    // A pause of 0 to 5999 microseconds lets the kills hit the writers at varying points of a
    // step.
    usleep(random() % 6000);
  }
  for (pid_t writer : writers) {
    kill(writer, SIGKILL);
    StatusOf(writer);
  }
}

}  // namespace

TEST(Stress, KillsLeaveTheMachineWhole) {
  mac::control::TestMachine mac;
  pid_t killer = Child([] { KillWriters(200); });  // before there are threads
  std::vector<std::string> heard;
  std::atomic<std::int64_t> latest{0};
  auto listening = machine::Listen([&](const std::vector<machine::News>& news) {
    for (const machine::News& one : news) {
      if (one.kind == "step") heard.push_back(one.subject);
    }
    if (!heard.empty()) latest = std::stoll(heard.back());
  });
  // Read after the listening began, so every later step must be heard. If 12 is read here, the
  // first number heard may be 13 or lower, but not 14.
  std::int64_t missed = Count("steps");
  EXPECT_EQ(StatusOf(killer), 0);
  // The killer has ended and its writers with it, so the number stands still from here on.
  std::int64_t steps = Count("steps");
  EXPECT_GT(steps, 0);
  // Equal only if each step's follow ran exactly once, also where the process that planned it was
  // killed.
  EXPECT_EQ(Count("followed"), steps);
  EXPECT_TRUE(
      machine::Await([&] { return !heard.empty() && heard.back() == std::to_string(steps); }, 1h));
  listening = nullptr;
  std::int64_t first = std::stoll(heard.front());
  EXPECT_LE(first, missed + 1);
  // No gap, no repeat and no change of order: after a first 5 come 6, 7, 8.
  for (std::size_t i = 0; i < heard.size(); ++i) {
    ASSERT_EQ(heard[i], std::to_string(first + static_cast<std::int64_t>(i)));
  }
  machine::Read([](machine::Database& database) {
    EXPECT_EQ(database.Run("PRAGMA integrity_check")[0][0], "ok");
  });
}

namespace {

// What a process has heard, against the rows of the table that it should have heard.
class Ear {
 public:
  Ear() {
    // The last id and the start of listening are taken inside one Read, so that no event falls
    // between them; the first one heard has to be first_ + 1.
    machine::Read([&](machine::Database& database) {
      first_ = database.Run("SELECT max(id) FROM event")[0][0].asInt();
      listening_ = machine::Listen([&](const std::vector<machine::News>& news) {
        std::lock_guard lock(mutex_);
        for (const machine::News& one : news) heard_.push_back(one.kind + " " + one.subject);
      });
    });
  }

  // Once nothing happens any more.
  void ExpectAll() {
    std::vector<std::string> all;
    std::int64_t last = 0;
    machine::Read([&](machine::Database& database) {
      last = database.Run("SELECT max(id) FROM event")[0][0].asInt();
      for (const machine::Row& row : database.Run(
               "SELECT kind || ' ' || subject FROM event WHERE id > ? ORDER BY id", {first_})) {
        all.push_back(row[0].asString());
      }
    });
    // The wait gives late news time to arrive; the check after it repeats the comparison to show
    // the difference if the time runs out.
    machine::Await([&] { return LastHeard(all.size()) == all; }, 1h);
    EXPECT_EQ(LastHeard(all.size()), all);
    std::lock_guard lock(mutex_);
    // Ids rise by one, so the difference also counts events that the table has dropped. From 10 to
    // 510, 500 must have been heard, even if only the last 200 rows could be compared.
    EXPECT_EQ(heard_.size(), static_cast<std::size_t>(last - first_));
  }

 private:
  std::vector<std::string> LastHeard(std::size_t count) {  // the table only keeps the last ones
    std::lock_guard lock(mutex_);
    // With less heard than asked for, the range starts at the beginning instead of before it.
    auto from = heard_.end() - static_cast<std::ptrdiff_t>(std::min(count, heard_.size()));
    return {from, heard_.end()};
  }

  std::int64_t first_ = 0;
  std::mutex mutex_;
  std::vector<std::string> heard_;
  // Declared last and so destroyed first: the callback's hold on the listening ends before the
  // mutex and the list it uses are gone.
  std::shared_ptr<void> listening_;
};

// Gives the first mounted volume of the drive. Disks without a mount point are passed over, and an
// absent drive gives an empty text.
std::string MountOf(const std::string& drive) {
  for (const Value& disk : Macctl("show disks").items()) {
    if (disk["drive"] == drive && disk["mount"].size()) return disk["mount"].asString();
  }
  return "";
}

// A drive of one's own comes, is mounted anew, answers and goes.
void PlugAndUnplug(const std::string& drive, int round) {
  Macctl("attach " + drive + " like=flash");
  const std::string disk = mac::disks::Find(MountOf(drive))->name;
  mac::disks::Unmount(disk);
  mac::disks::Mount(disk);
  // The mount point is asked for again, as the volume has been mounted anew since.
  std::string file = MountOf(drive) + "/" + drive;  // the volume keeps it while the drive is away
  // Only the first round writes the file; the later ones prove that it outlasted the detaching.
  if (round == 0) std::ofstream(file) << drive;
  EXPECT_EQ(access(file.c_str(), F_OK), 0) << file;
  std::uint8_t answer[36] = {};
  mac::drives::ScsiTask inquiry;
  // The fifth byte is the allocation length and has to agree with the buffer, here 36.
  inquiry.cdb = {0x12, 0, 0, 0, sizeof answer, 0};
  inquiry.direction = 2;
  inquiry.data = answer;
  inquiry.length = sizeof answer;
  EXPECT_TRUE(mac::drives::Scsi(drive, inquiry));
  mac::NSDistributedNotificationCenter::defaultCenter().postNotificationName("round",
                                                                             std::to_string(round));
  Macctl("detach " + drive);
  EXPECT_NE(access(file.c_str(), F_OK), 0) << file;
}

}  // namespace

TEST(Stress, EightProcessesShareOneMachine) {
  mac::control::TestMachine mac({"sata"});
  int done[2], end[2];  // each says that it has finished, and all wait for the last
  ASSERT_EQ(pipe(done) + pipe(end), 0);
  std::vector<pid_t> processes;
  for (int number = 0; number < 8; ++number) {
    processes.push_back(Child([&] {
      // A child that kept its copy of the writing end would never see the pipe end, and its read
      // below would block for good.
      close(end[1]);
      Ear ear;
      for (int round = 0; round < 5; ++round) {
        PlugAndUnplug("stress" + std::to_string(number), round);
      }
      char byte = 0;
      EXPECT_EQ(write(done[1], &byte, 1), 1);
      // Returns 0 once the parent closes the last writing end, which it does after all eight have
      // reported. Only then do events stop, as ExpectAll requires.
      EXPECT_EQ(read(end[0], &byte, 1), 0);
      ear.ExpectAll();
    }));
  }
  char byte;
  for (std::size_t i = 0; i < processes.size(); ++i) ASSERT_EQ(read(done[0], &byte, 1), 1);
  close(end[1]);
  for (pid_t process : processes) EXPECT_EQ(StatusOf(process), 0);
  EXPECT_EQ(MountOf("stress0"), "");
}

TEST(Stress, MachinesDoNotSeeEachOther) {
  auto own = [] {
    mac::control::TestMachine mac;
    for (int i = 0; i < 100; ++i) Step();
    EXPECT_EQ(Count("steps"), 100);
    EXPECT_EQ(Macctl("show events").items().back()["subject"], "100");
  };
  std::vector<pid_t> others;
  for (int i = 0; i < 3; ++i) others.push_back(Child(own));
  // Runs beside the three children. On a shared machine the steps would add up, to as many as 400,
  // and miss the exact 100.
  own();
  for (pid_t other : others) EXPECT_EQ(StatusOf(other), 0);
}
