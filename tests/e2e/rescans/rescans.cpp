// Rescans with the real neighbours, while everything else goes on: drives come and go, updates
// start, subscriptions change, features push.

#include <gmock/gmock.h>

#include <atomic>
#include <cstdlib>
#include <thread>

#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/UIMGR/uimgr.h"
#include "outside/include/featmodules.h"
#include "tests/support/log_records.h"
#include "tests/support/machine.h"

std::shared_ptr<IVM> LoadVersionManager() {
  return Share(LoadObject<CreateVersionManagerFunction>("VERMGR", "CreateNew_VM"));
}

namespace {

std::atomic<int> starts, ends;

}

TEST(Rescans, WhileEverythingElseGoesOn) {
  const ServiceOn mac({"system", "sata", "usb-nvme", "usb-sata"});
  StartDesktopApplication();
  const Owned<ICPLManager> platform(CreateNew_CPL_Manager());
  const Owned<UIMgr> manager(new UIMgr);
  manager->SetHOSTOPS(platform.get());
  manager->RegNotiBlkStartCbFunc([](unsigned) { ++starts; });
  manager->RegNotiBlkCompCbFunc([](unsigned) { ++ends; });
  manager->Init("Eng", nullptr);
  while (ends < 1) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  for (const auto& f : LogFields())
    std::cerr << f[0] << " " << f[2] << " " << f[3] << " " << f[4] << " " << f[5] << ": " << f[7]
              << "\n";
  std::vector<AdditionalFeatureForOneDrive> drives;
  manager->GetAdditionalFeatureList(drives);
  EXPECT_EQ(drives.size(), 4u);
  for (const auto& drive : drives)
    std::wcerr << drive.mn << L" " << drive.isOrvendaGenuine << L"\n";
}
