#include <gmock/gmock.h>

#include "Dev/Foun/texts.h"
#include "tests/service/uimgr/neighbours.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

namespace {

IVM::AddFeatInfo Offer(const std::string& code, const std::string& version = "1.0") {
  IVM::AddFeatInfo offer;
  offer.name = code;
  offer.seVersion = version;
  return offer;
}

IVM::AddFeatsForSSD Makers(int policy, std::vector<IVM::AddFeatInfo> feats = {}) {
  IVM::AddFeatsForSSD record;
  record.isOrvenda = true;
  record.authPolicy = policy;
  record.feats = std::move(feats);
  return record;
}

PlayedDrive Ssd(const std::string& serial, eDIM_IntfType type = DIM_NVME) {
  PlayedDrive drive;
  drive.serial = serial;
  drive.ssd = true;
  drive.type = type;
  drive.interface = type;
  return drive;
}

PlayedDrive Portable(const std::string& serial, eDIM_IntfType type = DIM_USB_NVME) {
  PlayedDrive drive = Ssd(serial, type);
  drive.portable = drive.removable = true;
  return drive;
}

// Without spaces between them; the basic ones come first.
std::string Codes(const AdditionalFeatureForOneDrive& drive) {
  std::string codes;
  for (const UIM_FuncInfo& feature : drive.funcList) codes += feature.info.name + " ";
  return codes;
}

struct FeatureLists : testing::Test {
  FeatureLists() { at.server.basic = {Offer("PB"), Offer("XZ"), Offer("BR"), Offer("HOME")}; }

  std::vector<AdditionalFeatureForOneDrive> Gather() {
    at.manager->featList.GatherFeatureListFromVM();
    return Drives();
  }
  std::vector<AdditionalFeatureForOneDrive> Drives() {
    std::vector<AdditionalFeatureForOneDrive> drives;
    at.manager->GetAdditionalFeatureList(drives);
    return drives;
  }
  AdditionalFeatureForOneDrive GatherOne(const PlayedDrive& drive) {
    at.modules.drives.drives = {drive};
    return Gather().at(0);
  }
  FeatureMap Features() {
    FeatureMap features;
    at.manager->GetFeatureList(features);
    return features;
  }

  Neighbourhood at;
};

}  // namespace

TEST_F(FeatureLists, NumbersStayWithTheirFeature) {
  Gather();
  EXPECT_EQ(Features().at(3).info.name, "HOME");
  EXPECT_EQ(Features().at(3).featFileName, "DASHFEAT.dylib");
  EXPECT_EQ(Features().at(5).featFileName, "PBF.dylib");
  EXPECT_EQ(Features().at(21).info.name, "BR");
  EXPECT_EQ(Features().at(22).presFileName, "XZP.dylib");

  at.server.basic = {Offer("AA"), Offer("XZ")};
  Gather();
  EXPECT_EQ(Features().at(22).info.name, "XZ");
  EXPECT_EQ(Features().at(23).info.name, "AA");
}

TEST_F(FeatureLists, OnlyAPlainCodeNamesAPlugIn) {
  for (const char* code : {"", "../DIS", "D S", "DIS.dylib", "D\xC3\xA4"}) {
    at.server.basic = {Offer(code)};
    Gather();
    EXPECT_EQ(Features().begin()->second.featFileName, "") << code;
  }
}

// What each kind of drive is and can do, while the server offers the model feature "SE" to all.
TEST_F(FeatureLists, FollowTheKindOfTheDrive) {
  PlayedDrive hardDisk = Ssd("1", DIM_SATA);
  hardDisk.ssd = false;
  PlayedDrive usbDisk = hardDisk;
  usbDisk.removable = true;
  PlayedDrive bridgedDisk = Ssd("1", DIM_USB_SATA);
  bridgedDisk.ssd = false;
  PlayedDrive flashDrive;
  flashDrive.serial = "1";
  flashDrive.cid = "card 5";
  flashDrive.flashDrive = true;
  PlayedDrive card = flashDrive;
  card.flashDrive = false;
  card.card = true;
  PlayedDrive nvmeCard;
  nvmeCard.serial = "1";
  nvmeCard.nvmeCard = true;
  PlayedDrive bridgedNvme = nvmeCard;
  bridgedNvme.nvmeCard = false;
  bridgedNvme.interface = 9;

  const std::string all = "HOME PB BR XZ ", withoutBenchmark = "HOME BR XZ ";
  const struct {
    const char* name;
    PlayedDrive drive;
    std::string genuineFeatures, othersFeatures;
    int kind, othersKind;
    const char* markOfGenuine;  // what the disk information manager is told, less "SetIsOrvenda"
    const char* markOfOthers;
  } cases[] = {
      {"internal SSD", Ssd("1"), all + "SE ", all, 1, 1, "SSD 0 1", "SSD 0 0"},
      {"SSD in an enclosure", Ssd("1", DIM_USB_SATA), all + "SE ", all, 2, 2,
       "SSDWithEnclosure 0 1", "SSDWithEnclosure 0 0"},
      {"portable drive", Portable("1", DIM_USB_SATA), withoutBenchmark + "SE ", withoutBenchmark, 1,
       1, "SSD 0 1", "SSD 0 0"},
      {"flash drive", flashDrive, withoutBenchmark + "SE ", withoutBenchmark, 2, 2, "", "UFD 0 0"},
      {"card", card, withoutBenchmark + "SE ", withoutBenchmark, 2, 2, "", "SDC 0 0"},
      {"NVMe card", nvmeCard, withoutBenchmark + "SE ", withoutBenchmark, 2, 2, "", "SDXCNVMe 0 0"},
      {"drive behind an NVMe bridge", bridgedNvme, all + "SE ", all, 2, 0, "SSDWithEnclosure 0 1",
       ""},
      {"hard disk", hardDisk, all, all, 0, 0, "", ""},
      {"removable disk", usbDisk, withoutBenchmark, withoutBenchmark, 2, 2, "", ""},
      {"disk behind a SATA bridge", bridgedDisk, withoutBenchmark, withoutBenchmark, 2, 2, "", ""},
  };
  for (const auto& expected : cases) {
    for (const bool genuine : {true, false}) {
      SCOPED_TRACE(std::string(expected.name) + (genuine ? ", genuine" : ""));
      const size_t before = at.modules.Calls().size();
      IVM::AddFeatsForSSD record = Makers(DIM_AUTH_REQUIRED, {Offer("SE")});
      record.exceptFeats = {Offer("PB")};  // matters to the maker's portable drives alone
      at.server.drives["1"] = record;
      at.server.genuine.clear();
      if (genuine) at.server.genuine.insert("1");

      const AdditionalFeatureForOneDrive drive = GatherOne(expected.drive);
      EXPECT_EQ(Codes(drive), genuine ? expected.genuineFeatures : expected.othersFeatures);
      EXPECT_EQ(drive.isOrvendaGenuine,
                genuine && expected.genuineFeatures != expected.othersFeatures);
      EXPECT_EQ(drive.driveKind, genuine ? expected.kind : expected.othersKind);
      EXPECT_EQ(drive.cid, tp_strutils::UTF8ToWide(expected.drive.cid));

      std::string marks;
      const auto calls = at.modules.Calls();
      for (size_t i = before; i < calls.size(); ++i)
        if (calls[i].rfind("SetIsOrvenda", 0) == 0) marks += calls[i].substr(12);
      EXPECT_EQ(marks, genuine ? expected.markOfGenuine : expected.markOfOthers);
    }
  }
}

TEST_F(FeatureLists, OnlyAProofOrTrustMakesADriveGenuine) {
  const struct {
    IVM::AddFeatsForSSD server;
    bool proved, genuine;
  } cases[] = {
      {{}, true, false},
      {Makers(DIM_AUTH_NONE), true, false},
      {Makers(DIM_AUTH_REQUIRED), true, true},
      {Makers(DIM_AUTH_REQUIRED), false, false},
      {Makers(DIM_AUTH_TRUSTED), false, true},
  };
  for (const auto& [server, proved, genuine] : cases) {
    at.server.drives["1"] = server;
    at.server.genuine = proved ? std::set<std::string>{"1"} : std::set<std::string>{};
    EXPECT_EQ(GatherOne(Ssd("1")).isOrvendaGenuine, genuine)
        << "policy " << server.authPolicy << (proved ? ", proved" : "");
  }
}

TEST_F(FeatureLists, ModelFeaturesJoinThoseOfTheSystem) {
  at.server.basic = {Offer("SE", "1.9"), Offer("PR", "2.0")};
  at.server.drives["1"] = Makers(DIM_AUTH_TRUSTED, {Offer("SE", "1.10"), Offer("NEW")});
  at.server.drives["2"] = Makers(DIM_AUTH_TRUSTED, {Offer("PR", "1.0"), Offer("NEW", "3")});
  at.modules.drives.drives = {Ssd("1"), Ssd("2"), Ssd("stranger")};
  const auto drives = Gather();
  EXPECT_EQ(Codes(drives[0]), "SE PR NEW SE ");
  EXPECT_EQ(Codes(drives[1]), "SE PR NEW PR ");
  EXPECT_EQ(Codes(drives[2]), "SE PR ");
  EXPECT_EQ(Features().at(9).info.seVersion, "1.10");
  EXPECT_EQ(Features().at(10).info.seVersion, "2.0");
  EXPECT_EQ(Features().at(21).info.seVersion, "3");
}

TEST_F(FeatureLists, UpdatesOfPortableDrivesAreNoFeatures) {
  at.server.basic = {};
  at.server.drives["1"] =
      Makers(DIM_AUTH_TRUSTED, {Offer("SAREA", "00000000_0000012a"), Offer("FWUP"), Offer("BB")});
  PlayedDrive portable = Portable("1");
  portable.bridge = "0102";
  portable.secureArea = 298;
  portable.mode = 3;
  const AdditionalFeatureForOneDrive drive = GatherOne(portable);
  EXPECT_EQ(Codes(drive), "BB FWUP SAREA ");
  EXPECT_EQ(drive.funcList[0].featFileName, "");
  EXPECT_EQ(drive.bbVersion, "0102");
  EXPECT_EQ(drive.sAreaVersion, 298u);
  EXPECT_EQ(drive.riraMode, 3);
  EXPECT_THAT(Features(), IsEmpty());
  // An internal drive's firmware update is one of them.
  EXPECT_EQ(GatherOne(Ssd("1")).riraMode, 255);
  EXPECT_EQ(Features().size(), 3u);
}

TEST_F(FeatureLists, SettingsReachTheDrivesRecord) {
  IVM::AddFeatsForSSD record = Makers(DIM_AUTH_REQUIRED, {Offer("VARDEN")});
  record.benchProfile = {128, 32, 1, 128, 32, 1, 4, 32, 16, 4, 32, 16, 3, 5000};
  record.warnTemp = 60;
  record.critTemp = 70;
  at.server.drives["1"] = record;
  at.modules.drives.drives = {Ssd("1"), Ssd("unknown")};
  Gather();
  EXPECT_THAT(at.modules.Calls("SetBenchProfile"),
              ElementsAre("0 131072 32 1 131072 32 1 4096 32 16 4096 32 16 3 2147483647",
                          "1 0 0 0 0 0 0 0 0 0 0 0 0 0 0"));
  EXPECT_THAT(at.modules.Calls("SetTempCriteria"), ElementsAre("0 60 70", "1 0 0"));
  EXPECT_THAT(at.modules.Calls("SetAuthMode"), ElementsAre("0 1", "1 0"));
  EXPECT_THAT(at.modules.Calls("SetVardenSupported"), ElementsAre("0 1"));
}

TEST_F(FeatureLists, ADriveWithoutARecordIsLeftOut) {
  PlayedDrive silent = Ssd("1");
  silent.hasRecord = false;
  at.modules.drives.drives = {silent, Ssd("2")};
  const auto drives = Gather();
  ASSERT_EQ(drives.size(), 1u);
  EXPECT_EQ(drives[0].index, 1u);
}

namespace {

// A drive as the disk information manager marks it once it is known.
PlayedDrive MakersSsd(eDIM_IntfType type, bool osDisk = false) {
  PlayedDrive drive = Ssd("", type);
  drive.makersSsd = true;
  drive.osDisk = osDisk;
  return drive;
}

}  // namespace

TEST_F(FeatureLists, TheOrderToShow) {
  PlayedDrive oem = Ssd("");
  oem.oem = true;
  PlayedDrive flashDrive;
  flashDrive.flashDrive = true;
  flashDrive.serial = "same";
  PlayedDrive card;
  card.card = true;

  const std::vector<std::pair<PlayedDrive, bool>> shown = {
      {MakersSsd(DIM_SATA, true), true},
      {MakersSsd(DIM_NVME, true), true},  // a second one has the same system
      {MakersSsd(DIM_NVME), true},
      {Portable("late 1"), true},
      {Portable("late 2"), true},
      {MakersSsd(DIM_SATA), true},
      {Portable("", DIM_USB_SATA), true},
      {flashDrive, true},  // two drives with one serial number
      {flashDrive, true},
      {card, true},
      {Portable("stranger"), false},
      {oem, false},
      {Ssd(""), false},
      {Ssd("", DIM_SATA), false},
      {PlayedDrive(), false},
  };
  // They are found in another order.
  const std::vector<size_t> found = {14, 4, 12, 0, 10, 7, 6, 1, 13, 5, 11, 2, 8, 9, 3};
  std::vector<size_t> expected(shown.size());
  for (size_t i = 0; i < found.size(); ++i) {
    const auto& [played, genuine] = shown[found[i]];
    at.modules.drives.drives.push_back(played);
    AdditionalFeatureForOneDrive drive;
    drive.index = i;
    drive.sn = tp_strutils::UTF8ToWide(played.serial);
    drive.isOrvendaGenuine = genuine;
    drive.isOsDisk = played.osDisk;
    at.manager->state.drives.push_back(drive);
    expected[found[i]] = i;
  }
  for (const char* serial : {"late 2", "gone", "late 1", "same"}) at.manager->AddDeviceSeq(serial);

  at.manager->featList.ArrangeFeatureList();
  std::vector<size_t> order;
  std::vector<std::string> published;
  for (const AdditionalFeatureForOneDrive& drive : Drives()) {
    order.push_back(drive.index);
    published.push_back(std::to_string(drive.index));
  }
  EXPECT_THAT(order, ElementsAreArray(expected));
  EXPECT_THAT(at.modules.Calls("SetArrangedDiskIndex"), ElementsAreArray(published));
}

TEST_F(FeatureLists, DrivesThatCameLaterFollowTheirKind) {
  const auto order = [&] {
    at.modules.drives.drives = {Portable("b"), Portable("a"), Portable("c")};
    Gather();
    at.manager->featList.ArrangeFeatureList();
    std::wstring serials;
    for (const AdditionalFeatureForOneDrive& drive : Drives()) serials += drive.sn;
    return serials;
  };
  EXPECT_EQ(order(), L"bac");
  at.manager->AddDeviceSeq("b");
  at.manager->AddDeviceSeq("b");
  EXPECT_EQ(order(), L"acb");
  at.manager->AddDeviceSeq("a");
  EXPECT_EQ(order(), L"cab");
  at.manager->RemoveDeviceSeq("b");
  at.manager->RemoveDeviceSeq("A");
  EXPECT_EQ(order(), L"bca");
}

TEST_F(FeatureLists, PlugInsAreLoadedByTheirNumber) {
  IVM::AddFeatInfo logic = Offer("LOGIC");
  logic.isBLOnly = true;
  at.server.basic = {Offer("DIS"), Offer("PB"), Offer("NOTINSTALLED"), logic};
  Gather();
  at.manager->featList.LoadAllInstalledComponents();
  EXPECT_THAT(at.modules.Calls("LoadModule"), ElementsAre("5 PBF.dylib", "6 DIAGFEAT.dylib"));

  EXPECT_EQ(at.manager->LoadFeature(99), 4u);
  for (const auto& [answer, result] : {std::pair(1, 1u), {6, 1u}, {2, 6u}}) {
    at.modules.loadResult = answer;
    EXPECT_EQ(at.manager->LoadFeature(6), result) << answer;
  }
}
