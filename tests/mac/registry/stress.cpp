// Several processes on one machine: some attach, use and detach drives, others listen.
#include <gtest/gtest.h>

#include <map>

#include "mac/disks.h"
#include "mac/disks/layout.h"
#include "mac/machine/machine.h"
#include "mac/registry.h"
#include "tests/support/child_process.h"
#include "tests/support/macctl.h"
#include "tests/support/run_loop.h"

namespace {

// Lets several writer processes attach, remount and detach drives on one shared machine while
// listener processes count the notices. The listeners register first and raise a counter in the
// machine's settings, and the writers wait for that counter, so no visit can happen unheard. Each
// listener then compares its totals with the number of visits. Results come back to the parent as
// exit codes.
constexpr int kWriters = 4, kListeners = 2, kRounds = 10;
// 4 writers with 10 rounds each make 40 visits, the number that each listener must hear.
constexpr int kVisits = kWriters * kRounds;

// Reading and raising the counter happen inside one Change, so two listeners cannot both read 0
// and both write 1.
void Ready() {
  mac::machine::Change([](mac::machine::Database&) {
    mac::machine::Set("ready", mac::machine::Setting("ready").asInt() + 1);
  });
}

void AwaitReady(int processes) {
  mac::machine::Await([&] { return mac::machine::Setting("ready").asInt() >= processes; },
                      std::chrono::seconds(10));
}

bool ComeAndGo(const std::string& drive) {
  // A drive attached before the listeners are registered would be missing from their counts.
  AwaitReady(kListeners);
  for (int round = 0; round < kRounds; ++round) {
    Macctl("attach " + drive + " like=flash");
    std::string disk;
    // From the second round on the volume already bears the drive's name, given by the rename
    // below, which finds it whatever number the disk got this time.
    for (const mac::disks::Disk& one : mac::disks::All()) {
      if (one.volume && one.volume->name == drive) disk = one.name;
    }
    if (disk.empty()) {  // its first visit
      // The volume has no name of its own yet, so the disk is found by its drive. There is no
      // break, so the last row of that drive is used.
      for (const mac::Value& row : Macctl("show disks").items()) {
        if (row["drive"].asString() == drive) disk = row["name"].asString();
      }
      mac::disks::Rename(disk, drive);
    }
    const std::string mount = mac::disks::Find(disk)->volume->mountPoint;
    mac::StatFs volume;
    // Other writers take and release disk numbers at the same time, so this makes sure that the
    // mount point belongs to this very disk.
    if (!mac::statfs(mount, volume) || volume.f_mntfromname != "/dev/" + disk) return false;
    // Unmounting and mounting again adds traffic that the listeners must not mistake for a disk
    // that vanished or appeared.
    mac::disks::Unmount(disk);
    mac::disks::Mount(disk);
    Macctl("detach " + drive);
  }
  return true;
}

// Hears of every device and every disk exactly once each way.
bool HearAll() {
  Loop loop;
  // Keyed by registry id, which is new on each arrival, so 40 visits of 4 drives make 40 keys with
  // a count of 1.
  std::map<std::uint64_t, int> published, terminated;
  int appeared = 0, vanished = 0;
  auto port = mac::IONotificationPortCreate();
  // Makes a callback bound to one of the maps. The map and the loop are held by reference and have
  // to outlive the port.
  auto count = [&](std::map<std::uint64_t, int>& seen) {
    return [&](mac::io_iterator_t& found) {
      while (auto entry = mac::IOIteratorNext(found)) {
        const std::uint64_t id = mac::IORegistryEntryGetRegistryEntryID(entry);
        loop.Note([&] { ++seen[id]; });
      }
    };
  };
  const mac::Value devices = mac::IOServiceMatching("IOUSBHostDevice");
  mac::io_iterator_t first, second;
  mac::IOServiceAddMatchingNotification(port, mac::kIOPublishNotification, devices,
                                        count(published), first);
  mac::IOServiceAddMatchingNotification(port, mac::kIOTerminatedNotification, devices,
                                        count(terminated), second);
  // Calling the callbacks by hand drains both iterators, which arms the notifications, and counts
  // whatever was there already.
  count(published)(first);
  count(terminated)(second);
  auto session = mac::DASessionCreate();
  const mac::Value volumes = mac::Value::dictionary({{"DAVolumeKind", "msdos"}});
  mac::DARegisterDiskAppearedCallback(
      session, volumes, [&](const mac::DADiskRef&) { loop.Note([&] { ++appeared; }); });
  mac::DARegisterDiskDisappearedCallback(
      session, volumes, [&](const mac::DADiskRef&) { loop.Note([&] { ++vanished; }); });
  mac::CFRunLoopAddSource(loop.Ref(), mac::IONotificationPortGetRunLoopSource(port));
  mac::DASessionScheduleWithRunLoop(session, loop.Ref());
  // Comes last, when both kinds of listening are set up, because it lets the writers start.
  Ready();

  auto visits = [](const std::map<std::uint64_t, int>& seen) {
    for (const auto& [id, times] : seen) {
      // An id heard twice gives -1, which can never equal the expected number, so a doubled notice
      // cannot make up for a lost one.
      if (times != 1) return -1;
    }
    return static_cast<int>(seen.size());
  };
  // The EFI volume of the start-up disk is there from the beginning.
  auto all = [&] {
    return visits(published) == kVisits && visits(terminated) == kVisits &&
           appeared == kVisits + 1 && vanished == kVisits;
  };
  const bool heard = loop.Until(all);
  if (!heard) {
    std::fprintf(stderr, "published %d, terminated %d, appeared %d, vanished %d of %d\n",
                 visits(published), visits(terminated), appeared, vanished, kVisits);
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(50));  // for what should not come
  bool still = false;
  // Checks the totals again after the pause: one notice too many would make 41 out of 40.
  loop.Note([&] { still = all(); });
  // The port and the session end before the maps and counters that their callbacks write to.
  port = {};
  session = {};
  return heard && still;
}

}  // namespace

TEST(Stress, ProcessesLoseNoEventAndHearNoneTwice) {
  mac::control::TestMachine machine({"system"});
  std::vector<pid_t> children;
  // The expectation fails inside the child process, so the parent learns of it through the exit
  // status checked below.
  for (int i = 0; i < kListeners; ++i) children.push_back(Child([] { EXPECT_TRUE(HearAll()); }));
  for (int i = 0; i < kWriters; ++i) {
    children.push_back(Child([i] { EXPECT_TRUE(ComeAndGo("flash" + std::to_string(i))); }));
  }
  for (pid_t child : children) EXPECT_EQ(StatusOf(child), 0);
  EXPECT_EQ(mac::getmntinfo().size(), 3u) << "what was there at first";
}
