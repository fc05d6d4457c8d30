// Updates on their whole way, from the maker's servers into the drive.

#include <gmock/gmock.h>

#include <atomic>
#include <future>
#include <thread>

#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/loaded_library.h"
#include "mac/bundle.h"
#include "outside/talpack/packages.h"
#include "tests/service/updates/heard.h"
#include "tests/support/installed_product.h"
#include "tests/support/server.h"

using testing::ElementsAre;
namespace fs = ghc::filesystem;

// The library has its own.
std::shared_ptr<IVM> LoadVersionManager() { return nullptr; }

namespace {

// All of the build but its tests.
std::vector<std::string> BuiltFiles() {
  std::vector<std::string> names;
  for (const auto& file : fs::directory_iterator(OSAL::SystemUtilsImplMac::GetCurrentExeDir())) {
    const std::string name = file.path().filename();
    if (name != "Tests" && name != "installation.json" && name != "libLogger.dylib")
      names.push_back(name);
  }
  return names;
}

class Roads : public testing::Test {
 protected:
  Json::Value Offer(const std::string& function, const std::string& drive,
                    PackageOptions options = {}) const {
    // The model of the named drive ties the package to it. Without a drive the package is for the
    // application or a feature.
    if (!drive.empty()) options["model"] = product::IdentityOf(drive).model;
    return MakePackage(servers_.catalogue, function, options);
  }

  static std::string NameOf(const Json::Value& offer) {
    // The file name alone is what a fault on the server is set for.
    const std::string url = offer["URL"].asString();
    return url.substr(url.rfind('/') + 1);
  }

  // Finds the drives, and what there is for them.
  void Start() {
    StartDesktopApplication();
    control::SetClockSpeed(20);
    // The manager needs the platform before Init starts the first scan. Tests make their offers
    // before Start, so that this scan finds them.
    manager_->SetHOSTOPS(platform_.get());
    // It is static so that a lambda without captures can reach it. A promise can be kept only
    // once, so Start may run once in a process, and later scans need another callback, as in
    // Refresh.
    static std::promise<void> scanned;
    manager_->RegNotiBlkCompCbFunc([](unsigned) { scanned.set_value(); });
    manager_->Init("Eng", nullptr);
    scanned.get_future().wait();
    heard_.Stages();
  }

  // Returns when it has ended.
  void Refresh() {
    static std::atomic<int> ended = 0;
    manager_->RegNotiBlkCompCbFunc([](unsigned) { ++ended; });
    // Read before the refresh starts, or a scan that ends quickly would be missed and the loop
    // would never finish.
    const int before = ended;
    manager_->Refresh();
    while (ended == before) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  std::vector<AdditionalFeatureForOneDrive> Drives() const {
    std::vector<AdditionalFeatureForOneDrive> drives;
    manager_->GetAdditionalFeatureList(drives);
    return drives;
  }
  // The manager counts drives by its own index, which is found here through the disk number that
  // the system gave. A drive that is detached has none, hence the exception.
  unsigned IndexOf(const std::string& drive) const {
    for (const auto& row : Drives())
      if ("disk" + std::to_string(row.phyNumber) == DiskOf(drive)) return row.index;
    throw std::runtime_error("not found: " + drive);
  }
  static std::string Option(const std::string& drive, const char* name) {
    // This asks the simulated machine and not the manager, so it shows what really reached the
    // drive.
    return control::Run({"drive", drive})["options"][name].asString();
  }
  // The failures that the server has heard of since the last question.
  std::vector<int> Reports() {
    std::vector<int> results;
    const auto reports = servers_.Requests("T3");
    // The server returns its whole history each time. reported_ remembers how much of it was seen,
    // so each call yields just the new part.
    for (size_t i = reported_; i < reports.size(); ++i)
      results.push_back(static_cast<int>(reports[i]["RESULT"].asInt()));
    reported_ = reports.size();
    return results;
  }

  // The order matters: the machine, the installed files and the servers must exist before the
  // libraries load. The manager is declared after the platform so that it ends first, as it holds
  // a pointer to it.
  const ServiceOn mac_{{"system", "sata", "usb-nvme"}};
  const InstalledProduct product_{BuiltFiles()};
  const Servers servers_;
  const Loaded<ICPLManager> platform_ =
      LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
  Loaded<IUIManager> manager_ =
      LoadObject<CreateUIManagerFunction>("uimgr", "CreateNew_UI_Manager");
  Heard heard_{*manager_};

 private:
  size_t reported_ = 0;
};

}  // namespace

TEST_F(Roads, InternalDrivesTakeTheirFirmware) {
  const Json::Value first = Offer("FWUP", "system"), second = Offer("FWUP", "sata");
  Start();
  // There is no drive 99. It yields a 3 in its place among the results and doesn't keep the drive
  // behind it from being updated.
  manager_->UpdateFirmware({IndexOf("system"), 99, IndexOf("sata")});
  EXPECT_EQ(heard_.Result(), "1 3 1");
  EXPECT_THAT(heard_.Stages(),
              ElementsAre("1_Download_FW Orvenda SSD 901", "2_Update_FW Orvenda SSD 901",
                          "1_Download_FW Orvenda SSD 101 2GB", "2_Update_FW Orvenda SSD 101 2GB"));
  EXPECT_THAT(Reports(), ElementsAre(353));
  Refresh();
  manager_->UpdateFirmware({IndexOf("system"), IndexOf("sata")});
  EXPECT_EQ(heard_.Result(), "3 3") << "they have it, or will have it when the Mac restarts";
  // The new firmware takes effect with the restart, so it can't be read from the drives before.
  control::Reboot();
  EXPECT_EQ(Option("system", "firmware"), first["LATESTVER"].asString());
  EXPECT_EQ(Option("sata", "firmware"), second["LATESTVER"].asString());
}

// Beside refreshes, while drives come and go.
TEST_F(Roads, AnUpdateReachesTheDriveThatItWasAskedFor) {
  const Json::Value offer = Offer("FWUP", "sata");
  Start();
  static std::atomic<int> ended = 0;
  manager_->RegNotiBlkCompCbFunc([](unsigned) { ++ended; });
  int refreshes = 0;
  const auto refresh = [&] {
    manager_->Refresh();
    ++refreshes;
  };
  // The index is taken once and kept. It has to go on meaning the same drive while others leave
  // and the list is rebuilt.
  const auto update = [&, sata = IndexOf("sata")] {
    manager_->UpdateFirmware({sata});
    return heard_.Result();
  };
  const std::string old = Option("system", "firmware");

  Macctl("detach sata");
  refresh();
  EXPECT_NE(update(), "1");
  Macctl("attach sata");
  // Both refreshes have to end first, or the drive that came back wouldn't be known yet.
  refresh();
  while (ended < refreshes) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  Macctl("detach usb-nvme");
  // This refresh isn't waited for, so the update runs beside it while the list of drives changes.
  refresh();
  EXPECT_EQ(update(), "1");
  while (ended < refreshes) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  control::Reboot();
  EXPECT_EQ(Option("sata", "firmware"), offer["LATESTVER"].asString());
  // If the index had come to mean another drive, the firmware would have ended up here.
  EXPECT_EQ(Option("system", "firmware"), old);
}

TEST_F(Roads, InternalDriveKeepsItsFirmware) {
  const std::string package = NameOf(Offer("FWUP", "system"));
  Start();
  const std::string old = Option("system", "firmware");
  // Each row has a fault, the result, the reports to the server and the number of stages told. A
  // server that refuses or sends a bad file ends the run in the first stage. A drive that refuses
  // the firmware ends it in the second.
  const struct {
    std::vector<std::string> fault;
    std::string result;
    std::vector<int> reports;
    size_t stages;
  } cases[] = {
      {{"server", "U1", "status=500", "times=5"}, "22", {}, 1},
      {{"server", "U1", "avail=1"}, "23", {}, 1},
      {{"server", "U1", "avail=2"}, "24", {}, 1},
      {{"server", package, "status=404", "times=7"}, "7", {304}, 1},
      {{"server", package, "wrong"}, "7", {305}, 1},
      {{"drive.nvme", "system", "type=1", "code=7", "match=11"}, "10", {360}, 2},
  };
  const auto update = [&] {
    manager_->UpdateFirmware({IndexOf("system")});
    return heard_.Result();
  };
  for (const auto& [fault, result, reports, stages] : cases) {
    SCOPED_TRACE(testing::PrintToString(fault));
    Fault(fault);
    EXPECT_EQ(update(), result);
    EXPECT_EQ(Reports(), reports);
    EXPECT_EQ(heard_.Stages().size(), stages);
  }
  // This package downloads well but has a bad key, so it must be refused before it reaches the
  // drive.
  Offer("FWUP", "system", {{"bad", "key"}});
  EXPECT_EQ(update(), "5");
  EXPECT_THAT(Reports(), ElementsAre(355));
  // Each fault was used up by its own row, so none can have caused the result of a later one.
  EXPECT_THAT(control::Run({"show", "faults"}).size(), 0u);
  // Firmware that had been written would start to work now, so the old version afterwards proves
  // that none was.
  control::Reboot();
  EXPECT_EQ(Option("system", "firmware"), old);
}

TEST_F(Roads, PortableDriveTakesAllThree) {
  const Json::Value firmware = Offer("FWUP", "usb-nvme");
  Offer("BB", "usb-nvme", {{"version", "020304"}});
  Offer("SAREA", "usb-nvme", {{"version", "00010203"}});
  Start();
  const unsigned drive = IndexOf("usb-nvme");
  // Each of the three parts has a download and an update stage, and the fraction tells which part
  // it is.
  const std::vector<std::string> stages = {"1_Download_FW 1/3",    "2_Update_FW 1/3",
                                           "3_Download_BBFW 2/3",  "4_Update_BBFW 2/3",
                                           "5_Download_SArea 3/3", "6_Update_SArea 3/3"};
  // The last number says how many of the stages above are told before the run fails. With "skip=1"
  // the first question to the server is answered, so firmware passes and the bridge's download
  // fails: three stages. The last row fails in the drive itself, after all six.
  const struct {
    std::vector<std::string> fault;
    std::string result;
    int report;
    size_t stages;
  } cases[] = {
      {{"server", "U1", "avail=2"}, "24", 374, 1},
      {{"server", NameOf(firmware), "wrong"}, "7", 305, 1},
      {{"server", "U1", "avail=1", "skip=1"}, "23", 373, 3},
      {{"server", "U1", "status=500", "times=5", "skip=2"}, "22", 372, 5},
      {{"drive.scsi", "usb-nvme", "key=5", "asc=0x24", "match=B5FD0004", "skip=9"}, "4", 354, 6},
  };
  const auto update = [&] {
    manager_->UpdateRIRA(drive);
    return heard_.Result();
  };
  for (const auto& [fault, result, report, count] : cases) {
    SCOPED_TRACE(testing::PrintToString(fault));
    Fault(fault);
    EXPECT_EQ(update(), result);
    EXPECT_THAT(Reports(), ElementsAre(report));
    EXPECT_EQ(heard_.Stages(), std::vector(stages.begin(), stages.begin() + count));
  }
  // Stage 4 was told in the last two rows, yet the bridge has its old version: a run that fails in
  // its third part leaves nothing of the second.
  EXPECT_EQ(Option("usb-nvme", "bridge"), "010000");

  const fs::path folder = product_.product / "B0ED1BB6-0C9B-467B-AA1A-D27AE44DCEBA";
  fs::create_directory(folder);
  // A plain file takes a name in the working folder. The next run must cope with it, and must
  // remove the folder when it is done.
  ReplaceFile(folder / "output", "left by a killed run, and in the way");
  EXPECT_EQ(update(), "1");
  EXPECT_EQ(heard_.Stages(), stages);
  EXPECT_THAT(Reports(), ElementsAre());
  EXPECT_EQ(Option("usb-nvme", "firmware"), firmware["LATESTVER"].asString());
  EXPECT_EQ(Option("usb-nvme", "bridge"), "020304");
  EXPECT_FALSE(fs::exists(folder));
  EXPECT_EQ(update(), "3") << "it has all that was offered";
}

// It keeps its old firmware until it leaves, and its path.
TEST_F(Roads, APortableDriveInUseIsUpdatedOnce) {
  const Json::Value firmware = Offer("FWUP", "usb-nvme");
  Offer("BB", "usb-nvme", {{"version", "020304"}});
  Start();
  const auto update = [&] {
    manager_->UpdateRIRA(IndexOf("usb-nvme"));
    return heard_.Result();
  };
  // Collects what would be offered for this drive: new firmware, and a bridge version after a
  // space. An empty text means that it needs nothing.
  const auto offered = [&] {
    std::string offers;
    for (const auto& drive : Drives()) {
      if (drive.index != IndexOf("usb-nvme")) continue;
      for (const UIM_FuncInfo& feature : drive.funcList)
        if (feature.info.name == "FWUP") offers += drive.newFwName;
      std::string bridge;
      if (manager_->CheckRIRAUpdatable_BB(drive, bridge)) offers += " " + bridge;
    }
    return offers;
  };
  const std::string old = Option("usb-nvme", "firmware");
  EXPECT_NE(offered(), "");
  // The volume is in use, so the drive can't be let go and go on with its new firmware. The update
  // still counts as done.
  Macctl("volume " + DeviceOfVolume("Work") + " busy=1");
  EXPECT_EQ(update(), "1");
  // The manager must remember the pending update both from the run itself and after a new scan,
  // which still reads the old version. Otherwise it would write the same firmware again.
  for (const bool isScannedAnew : {false, true}) {
    if (isScannedAnew) Refresh();
    EXPECT_EQ(offered(), "");
    EXPECT_EQ(update(), "3");
    EXPECT_EQ(Option("usb-nvme", "firmware"), old) << "it is in use";
  }

  // Leaving and coming back makes the drive start with its new firmware.
  Macctl("detach usb-nvme");
  Macctl("attach usb-nvme");
  const Json::Value newer = Offer("FWUP", "usb-nvme", {{"version", "NEWER001"}});
  Refresh();
  EXPECT_EQ(Option("usb-nvme", "firmware"), firmware["LATESTVER"].asString());
  // The exact text also shows that the bridge was updated, since an offer for it would follow
  // after a space.
  EXPECT_EQ(offered(), newer["LATESTVER"].asString());
}

TEST_F(Roads, InstallerOfTheApplicationIsOpened) {
  Offer("INSTALLER", "", {{"version", "99.0.0"}});
  Start();
  manager_->UpdateTalveron();
  EXPECT_EQ(heard_.Result(), "1");
  // The number of download stages depends on the speed, so those in front are dropped and the two
  // fixed ones compared.
  std::vector<std::string> stages = heard_.Stages();
  // A download that takes its time also tells how far it is.
  while (!stages.empty() && stages.front()[0] == '1') stages.erase(stages.begin());
  EXPECT_THAT(stages, ElementsAre("2_Confirming_Download 99", "3_Executing_Installer 100"));
  EXPECT_EQ(control::Records("open").size(), 1u);
  // Success is reported as well, here as 400.
  EXPECT_THAT(Reports(), ElementsAre(400));

  Fault({"server", "U1", "avail=1"});
  manager_->UpdateTalveron();
  EXPECT_EQ(heard_.Result(), "10");
}

TEST_F(Roads, LoadedModuleIsReplaced) {
  const std::string file = product_.libraries / "libPBF.dylib";
  // Pairs of drive and feature, such as "0PB", to compare the lists before and after the exchange.
  const auto features = [this] {
    std::vector<std::string> names;
    for (const auto& drive : Drives())
      for (const UIM_FuncInfo& feature : drive.funcList)
        names.push_back(std::to_string(drive.index) + feature.info.name);
    return names;
  };
  const auto runs = [&] {
    const std::string maps = ReadWholeFile("/proc/self/maps").value();
    // The line break makes the path match to its end. A file that was replaced while loaded is
    // listed with an addition after its path, and so isn't found.
    return maps.find(file + "\n") != maps.npos &&
           manager_->SendP2FMessage(product::FeatureId("PB"), "{}") == 1;
  };
  Offer("PB", "", {{"version", "99.0.0"}, {"bad", "changed"}});
  Start();
  const std::vector<std::string> before = features();
  manager_->UpdateFeature("PB");
  EXPECT_EQ(heard_.Result(), "PB failed");
  EXPECT_THAT(Reports(), ElementsAre(209));
  // After the failed update the old module must still answer, though it is no longer loaded from
  // its usual place.
  EXPECT_EQ(manager_->SendP2FMessage(product::FeatureId("PB"), "{}"), 1);
  EXPECT_FALSE(runs()) << "the old one lies elsewhere";

  Offer("PB", "", {{"version", "99.0.0"}});
  manager_->UpdateFeature("PB");
  EXPECT_EQ(heard_.Result(), "PB done");
  EXPECT_THAT(Reports(), ElementsAre(200));
  // The version is read from the file, while runs() shows that the process has loaded that same
  // file.
  EXPECT_EQ(mac::CodeVersion(file), "99.0.0");
  EXPECT_TRUE(runs());
  // The exchange must not lose or double a feature of a drive.
  EXPECT_EQ(features(), before);
}
