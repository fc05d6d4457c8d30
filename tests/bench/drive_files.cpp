// How fast files are classified, beside `find` that prints their sizes.
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <condition_variable>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <optional>

#include "Dev/Foun/loaded_library.h"
#include "bench.h"
#include "mac/disks.h"
#include "outside/include/drivelogic.h"

namespace bench {
namespace {

// Fills a mounted volume with small files, then times two walks over it: a spawned `find` and a
// classify scan. Both go through FullVolume, which writes the files on first use only, so neither
// figure includes the writing. The scan answers through a callback, which hands its count to the
// waiting caller by way of the mutex, the condition variable and the optional.
constexpr char kDevice[] = "disk3s1";
constexpr int kFileCount = 50000;

// The mount point of a volume with that many files.
const std::string& FullVolume() {
  static const std::string mountPoint = [] {
    std::string path;
    for (const mac::StatFs& volume : mac::getmntinfo()) {
      if (volume.f_mntfromname == std::string("/dev/") + kDevice) path = volume.f_mntonname;
    }
    if (path.empty()) std::abort();
    for (int i = 0; i < kFileCount; ++i) {
      // File 250 goes to files/2; a folder is made just before its first file, at each multiple of
      // 100.
      const std::string folder = path + "/files/" + std::to_string(i / 100);
      if (i % 100 == 0) std::filesystem::create_directories(folder);
      std::ofstream(folder + "/Picture " + std::to_string(i) + ".jpeg") << i;
    }
    return path;
  }();
  return mountPoint;
}

std::function<void()> Find() {
  return [path = FullVolume()] {
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    std::string words[] = {"find", path, "-type", "f", "-printf", "%s\n"};
    // One slot more than there are words: it stays null and ends the list for posix_spawn.
    char* arguments[std::size(words) + 1] = {};
    for (std::size_t i = 0; i < std::size(words); ++i) arguments[i] = words[i].data();
    pid_t child;
    int status = -1;
    if (posix_spawn(&child, "/usr/bin/find", &actions, nullptr, arguments, environ) != 0 ||
        waitpid(child, &status, 0) != child || status != 0) {
      std::abort();
    }
    posix_spawn_file_actions_destroy(&actions);
  };
}

std::mutex mutex;
std::condition_variable changed;
std::optional<uint64_t> classified;

std::function<void()> Classify() {
  FullVolume();
  const std::shared_ptr<IDRIVELOGIC> logic =
      Share(LoadObject<CreateDriveLogicFunction>("DRIVELOGIC", "CreateNew_DRIVELOGIC"));
  logic->SetClassifyScanCallback([](CLASSIFY_SCAN_RESULT result) {
    const std::lock_guard lock(mutex);
    classified = result.files;
    changed.notify_all();
  });
  return [logic] {
    // Must come before the start: a count left from the previous call would end the wait at once.
    classified.reset();
    logic->StartClassifyScan(kDevice, 0, 0);
    std::unique_lock lock(mutex);
    // The condition is tested before sleeping, so a result that came early isn't missed.
    changed.wait(lock, [] { return classified.has_value(); });
    // More is accepted, as the volume may hold other files too.
    if (*classified < kFileCount) std::abort();
  };
}

const Measurements kFiles = {
    {"find, 50,000 files", "", Find},
    {"classification of 50,000 files", "find, 50,000 files", Classify},
};

}  // namespace
}  // namespace bench
