// A backup of 20,000 small files and 20 of 64 MiB, from its command to its final answer, and how
// long it takes to find out that none of them has changed.
#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <fstream>
#include <mutex>
#include <stdexcept>

#include "Dev/App/BR/BRC/br_common.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/json.h"
#include "Dev/Pres/UIMGR/recursive_mutex.h"
#include "bench.h"
#include "mac/process.h"
#include "outside/include/featmodules.h"
#include "tests/support/service.h"

namespace bench {
namespace {

namespace fs = ghc::filesystem;

// The feature on its manager, as the service has it.
class BackupFeature {
 public:
  // The order counts: the receiver is set before any module loads, and the scan comes before
  // PlaceOf, which looks for the drive in the list of devices.
  BackupFeature() {
    BecomeTheService();
    StartDesktopApplication();
    modules_->Init(platform_.get(), &scanLock_);
    modules_->SetMessageReceiver([this](const char*, const char* text, bool) {
      // Only the latest answer is kept. The lock pairs with the wait in Ask, as answers may come
      // on another thread. Text that doesn't parse becomes null, which matches no awaited type.
      const std::lock_guard lock(mutex_);
      answer_ = ParseJson(text).value_or(Json::Value());
      changed_.notify_all();
    });
    modules_->LoadZOR();
    {
      const std::lock_guard lock(scanLock_);
      modules_->ScanDevices(false);
    }
    if (modules_->LoadModule(22, "BACKUPFEAT") != 1) throw std::runtime_error("no backup feature");
    drive_ = PlaceOf(*modules_->GetDevIndexList(), "sata");
    const auto disk = Make<ICPLDisk>(*platform_);
    // The backup goes to this volume, and Measured puts the copies of cp on it too, so both write
    // to the same place.
    store_.path = DeviceOfVolume("Store");
    disk->GetVolumeGUIDFromDriveLetter(store_.path, store_.volGuid);
    target_ = disk->GetMountPointFromVolString(store_.path);
  }

  // Seconds until the answer of this type.
  double Ask(int command, Json::Value members, int answerType) {
    members["BR_CMD_TYPE"] = command;
    members["BR_DISK_INDEX"] = drive_;
    {
      // Clears the last answer, since one of the same type would end the next wait at once. The
      // lock is released before sending because the receiver takes it too.
      const std::lock_guard lock(mutex_);
      answer_ = {};
    }
    const auto start = std::chrono::steady_clock::now();
    modules_->SendP2FMessage(product::FeatureId("BR"), JsonText(members).c_str());
    std::unique_lock lock(mutex_);
    // Answers of other types wake this but don't end it. There is no time limit.
    changed_.wait(lock, [&] { return answer_["RESP_TYPE"].asInt() == answerType; });
    if (answer_["ERR_TYPE"].asInt() != 0) throw std::runtime_error(JsonText(answer_));
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  }
  double BackUp(const fs::path& folder) {
    BRCommon::BACKUP_PREF pref;
    pref.method = BACKUP_METHOD_AUTO;
    pref.backupInfo = {{{MIME_ALL}, {{folder, "", ""}}}, store_};
    return Ask(4, pref.MakeJson(), 5);
  }
  // Command 1, which tells what a backup of the chosen folder would copy.
  double Measure() {
    // Names no folder itself, so it depends on the BackUp that came before.
    Json::Value command;
    command["BR_OPR_TYPE"] = 0;
    return Ask(1, command, 1);
  }

  const fs::path& target() const { return target_; }

 private:
  const Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  RecursiveMutex scanLock_;
  std::mutex mutex_;
  std::condition_variable changed_;
  Json::Value answer_;
  // Declared after the platform, the locks and the answer, and so destroyed before them: it and
  // its receiver use them up to the end.
  Owned<FEATMODULES> modules_ = HandedOut<FEATMODULES>(GetNewFEATMODULES);
  unsigned drive_ = 0;
  PATH_INFO store_;
  fs::path target_;
};

double Run(const std::string& command) {
  const auto start = std::chrono::steady_clock::now();
  if (std::system(command.c_str()) != 0) throw std::runtime_error(command);
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The small files lie in 100 folders of 200 and have 1000 to 5999 bytes: file 5001 is in folder 25
// and has 1001.
void MakeTree(const fs::path& tree) {
  for (int i = 0; i < 20000; ++i) {
    const fs::path folder = tree / std::to_string(i / 200);
    if (i % 200 == 0) fs::create_directories(folder);
    std::ofstream(folder / std::to_string(i)) << std::string(1000 + i % 5000, 's');
  }
  for (int i = 0; i < 20; ++i) {
    std::ofstream(tree / ("large" + std::to_string(i))) << std::string(64 << 20, 'l');
  }
}

struct Ratios {
  double copy, search;
};

// Both in one run, on the same tree.
const Ratios& Measured() {
  // The static makes both figures share one run; whichever is asked for first pays for it.
  static const Ratios ratios = [] {
    BackupFeature feature;
    const fs::path home = std::getenv("MAC_MACHINE"), tree = home / "tree", empty = home / "empty";
    const std::string other = (feature.target() / "copy").string();
    fs::create_directories(empty);
    MakeTree(tree);
    // Writes the tree out first, so that this work doesn't fall into the time of cp. The second
    // sync does the same for the backup.
    Run("sync");
    const double cp = Run("cp -a '" + tree.string() + "' '" + other + "'");
    // With -u and nothing changed, cp only compares. The "/." makes it meet the files of the first
    // copy instead of putting a new folder inside it.
    const double again = Run("cp -au '" + tree.string() + "/.' '" + other + "'");
    fs::remove_all(other);
    Run("sync");
    const double copy = feature.BackUp(tree), unchanged = feature.Measure();
    // The same question about an empty folder shows the fixed cost of asking, which gets
    // subtracted. With 3 s for the tree, 1 s for the empty folder and 0.5 s for cp, the figure is
    // 4.
    feature.BackUp(empty);
    return Ratios{copy / cp, (unchanged - feature.Measure()) / again};
  }();
  return ratios;
}

const Figures kBackup = {
    {"first backup, times cp -a", [] { return Measured().copy; }},
    {"backup without changes found, times cp -au", [] { return Measured().search; }},
};

}  // namespace
}  // namespace bench
