// Rescans with the real neighbours, while everything else goes on: drives come and go, updates
// start, subscriptions change, features push.

#include <gmock/gmock.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/UIMGR/uimgr.h"
#include "outside/include/featmodules.h"
#include "tests/support/machine.h"

std::shared_ptr<IVM> LoadVersionManager() {
  return Share(LoadObject<CreateVersionManagerFunction>("VERMGR", "CreateNew_VM"));
}

namespace {

constexpr char kBenchmark[] = "{91114E24-AF7D-4A28-BEAC-4476DBED2275}";

std::atomic<int> starts, ends, messages, results;

void Hear(const char*, const char*, bool) { ++messages; }

// One, or as many as RESCANS says.
int Rescans() {
  const char* count = std::getenv("RESCANS");
  return count ? std::atoi(count) : 1;
}

// The process's memory, in MiB.
long Memory() {
  std::ifstream status("/proc/self/statm");
  long all = 0, resident = 0;
  status >> all >> resident;
  return resident * sysconf(_SC_PAGESIZE) >> 20;
}

class Rescanning : public testing::Test {
 protected:
  Rescanning() {
    StartDesktopApplication();
    manager->SetHOSTOPS(platform.get());
    manager->RegNotiBlkStartCbFunc([](unsigned) { ++starts; });
    manager->RegNotiBlkCompCbFunc([](unsigned) { ++ends; });
    manager->RegisterFeatureUpdateCbFunc([](bool, const std::string&) { ++results; });
    manager->RegisterFirmwareUpdateCbFunc([](std::list<unsigned>&) { ++results; });
    manager->Init("Eng", nullptr);
    Await(1);
  }

  void Await(int scans) {
    while (ends < scans) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  // Goes on as long as there are rescans.
  void Beside(std::function<void()> work) {
    threads.emplace_back([this, work] {
      while (!over) {
        work();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
      }
    });
  }

  const ServiceOn mac{{"system", "sata", "usb-nvme"}};
  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
  const Owned<UIMgr> manager{new UIMgr};
  std::atomic<bool> over = false;
  std::vector<std::thread> threads;
};

}  // namespace

TEST_F(Rescanning, WhileEverythingElseGoesOn) {
  FEATMODULES& modules = *manager->state.featModules.get();
  ASSERT_EQ(modules.LoadModule(5, "PBF"), 1);

  Beside([] {
    Macctl("detach usb-nvme");
    Macctl("attach usb-nvme");
  });
  int updates = 0;
  Beside([&] {
    manager->UpdateFeature("DIS");
    manager->UpdateFirmware({0, 1});
    manager->UpdateRIRA(2);
    manager->OnRequest_SAreaDownload(2, "", false, false, "", "", "", "");
    updates += 3;
    while (results < updates) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  });
  const std::string push =
      std::string("{\"push\":[\"") + kBenchmark + "\",\"x\",true],\"times\":100,\"threads\":4}";
  int pushed = 0;
  Beside([&] {
    manager->RegisterMessageCallbackFunc(kBenchmark, Hear);
    modules.SendP2FMessage(kBenchmark, push.c_str());
    pushed += 400;
    while (messages < pushed) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  });
  Beside([&] {
    std::vector<AdditionalFeatureForOneDrive> drives;
    manager->GetAdditionalFeatureList(drives);
    for (const auto& drive : drives) manager->PingDevice(drive.index);
    manager->Dispatch();
  });

  const int rescans = Rescans();
  for (int i = 1; i <= rescans; ++i) {
    manager->Refresh();
    if (i % 3 != 0) Await(i + 1);  // the others follow each other
    if (i % 10 == 0) std::cout << i << " rescans: " << Memory() << " MiB" << std::endl;
  }
  Await(rescans + 1);
  over = true;
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(starts, rescans);
  EXPECT_EQ(ends, rescans + 1);
  EXPECT_EQ(messages, pushed);
  EXPECT_EQ(results, updates);
  EXPECT_TRUE(manager->PrepareExit(false));

  manager->Refresh();
  Await(rescans + 2);
  std::vector<AdditionalFeatureForOneDrive> drives;
  manager->GetAdditionalFeatureList(drives);
  EXPECT_EQ(drives.size(), 3u);
  for (const auto& drive : drives) EXPECT_TRUE(drive.isOrvendaGenuine) << drive.index;
}
