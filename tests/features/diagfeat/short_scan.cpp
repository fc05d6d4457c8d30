// A short scan writes a gigabyte, and must not take another drive's volume for its own.

#include <gtest/gtest.h>

#include <future>
#include <thread>

#include "Dev/CPL/manager.h"
#include "Dev/Foun/json.h"
#include "mac/disks.h"
#include "tests/support/feature_host.h"
#include "tests/support/machine.h"

namespace {

// One drive, which has come back as disk99.
struct Host : PlayedHost, ISILDevIndexList, ISILDevIndex {
  void Release() override {}
  ISILDevIndexList* GetDevIndexList() override { return this; }
  const ICPLManager* GetCPLManager() override { return platform.get(); }

  unsigned GetCount() const override { return 1; }
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned) const override {
    return *index = this, ZOR_OK;
  }

  eIntfType IntfType() const override { return USB_SATA; }
  const char* DevPath() const override { return "entry_id:1,"; }
  const char* Detail() const override { return ""; }
  uint32_t PhyDrvNo() const override { return 99; }

  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
};

// Until all drives have been asked, its record still has the volumes of the disk that it was. By
// now another drive has this number.
TEST(ShortScan, LeavesAVolumeAloneThatHasBecomeAnotherDrives) {
  const ServiceOn mac({"usb-sata"});
  Host host;
  IDIComm::VOLUME_INFO volume;
  for (const mac::StatFs& mounted : mac::getmntinfo()) {
    const std::string name = mounted.f_mntfromname.substr(std::string("/dev/").size());
    if (name.rfind(DiskOf("usb-sata") + "s", 0) != 0) continue;
    volume.volumeLetter = std::wstring(name.begin(), name.end());
    volume.fileSystem = L"exfat";
  }
  ASSERT_FALSE(volume.volumeLetter.empty());
  host.drives.drives.resize(1);
  host.drives.drives[0].volumes = {volume};

  const auto feature = HandedOut<IFeatCommonObj>(CreateNewObject);
  host.Wire(*feature);
  feature->ProcessCmd(R"({"CMD_TYPE":5,"DISK_INDEX":0})");
  std::vector<PlayedHost::Message> heard;
  while (heard.size() < 2) {
    for (auto& message : host.Heard()) heard.push_back(std::move(message));
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  constexpr int kStarted = 8, kFailed = 1;
  EXPECT_EQ(ParseJson(heard[0].json).value()["RESP_TYPE"], kStarted);
  EXPECT_EQ(ParseJson(heard[1].json).value()["ERR_TYPE"], kFailed) << heard[1].json;
}

// Its record is asked for several times, and a refresh may forget it after any of them.
TEST(ShortScan, IsRefusedForADriveThatLeavesAtThatMoment) {
  struct Drives : PlayedDrives {
    IDIComm* GetNewDiskInfo_Common(uint64_t index) const override {
      return left-- > 0 ? PlayedDrives::GetNewDiskInfo_Common(index) : nullptr;
    }
    mutable int left = 0;
  };
  struct Forgetful : Host {
    IDIM* GetDIM() override { return &disks; }
    Drives disks;
  };
  const ServiceOn mac({"usb-sata"});
  Forgetful host;
  host.disks.drives.resize(1);
  const auto feature = HandedOut<IFeatCommonObj>(CreateNewObject);
  host.Wire(*feature);
  for (const int looks : {0, 1}) {
    host.disks.left = looks;
    feature->ProcessCmd(R"({"CMD_TYPE":5,"DISK_INDEX":0})");
    const auto heard = host.Heard();
    ASSERT_EQ(heard.size(), 1);
    constexpr int kRefused = 10;
    EXPECT_EQ(ParseJson(heard[0].json).value()["RESP_TYPE"], kRefused) << looks;
  }
}

// Else an update of the module would end one that has run for hours.
TEST(FullScan, KeepsItsPlugInUntilItsEnd) {
  struct Slow : Host {
    IDIM* GetDIM() override {
      if (std::this_thread::get_id() != commands) asked.get_future().wait();
      commands = std::this_thread::get_id();
      return Host::GetDIM();
    }
    std::atomic<std::thread::id> commands = std::this_thread::get_id();
    std::promise<void> asked;
  };
  const ServiceOn mac({"usb-sata"});
  Slow host;
  const auto feature = HandedOut<IFeatCommonObj>(CreateNewObject);
  host.Wire(*feature);
  feature->ProcessCmd(R"({"CMD_TYPE":1,"DISK_INDEX":0})");
  EXPECT_EQ(feature->RequestToCompleteJobToFEATPOLICY(), 2);
  host.asked.set_value();
  while (feature->RequestToCompleteJobToFEATPOLICY() != 1) std::this_thread::yield();
}

}  // namespace
