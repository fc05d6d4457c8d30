// What the objects say and do on the modelled NVMe drives, memory cards and flash drives.

#include "Dev/Foun/ProductData/drives.h"

#include <algorithm>
#include <functional>
#include <future>
#include <map>
#include <sstream>
#include <thread>

#include "mac/disks.h"
#include "tests/support/firmware_image.h"
#include "tests/support/service.h"

namespace {

using testing::Each;
using testing::HasSubstr;

const std::vector<std::string> kNvme = {"system", "thunderbolt", "usb-nvme", "sd-express"};

std::string Text(const char* text) { return text ? text : "null"; }

// ---- Who a drive is ----

TEST(NvmeDrives, Identity) {
  const Service service(kNvme);
  for (const auto& drive : kNvme) {
    SCOPED_TRACE(drive);
    const bool isCard = drive == "sd-express", isPortable = drive == "usb-nvme";
    control::Run({"drive", drive, "model=Orvenda Test 9", "firmware=REV00042", "rbuf=12345678",
                  "orText=Further", "bridge=18052a", "sectorSize=4096", "hmb=1"});
    const auto info = service.Make<ISILDevInfo>(drive);
    EXPECT_EQ(Text(info->GetMN()), isPortable ? "" : "null");
    EXPECT_EQ(info->GetSectorSize(), isPortable ? 1 : 0);
    ASSERT_EQ(info->Execute(), DEV_OK);
    EXPECT_STREQ(info->GetMN(), "Orvenda Test 9");
    EXPECT_STREQ(info->GetFR(), "REV00042");
    EXPECT_STREQ(info->GetManufacturer(), "Orvenda");
    EXPECT_STREQ(info->GetORV(), "Further");
    EXPECT_EQ(Text(info->GetRB()), isPortable ? "12345678" : "null");
    EXPECT_EQ(info->GetSN(), Macctl("drive " + drive)["options"]["serial"].asString());
    EXPECT_EQ(info->GetSectorSize(), 4096);
    const auto sectors = Macctl("drive " + drive)["options"]["sectors"].asString();
    EXPECT_EQ(info->GetMaxLba(), std::stoull(sectors) / 8);
    EXPECT_NE(info->IsTypeSSD(), isCard);
    EXPECT_NE(info->IsTrimSupported(), isCard);
    EXPECT_EQ(info->IsHMBSupported(), !isCard && !isPortable);
    EXPECT_EQ(info->GetNvmeStd(), isCard || isPortable ? 0 : 1.3);
    EXPECT_STREQ(info->GetBBVersion(), isPortable ? "18052a" : "");
  }
  Macctl("fault drive.scsi usb-nvme match=e407 key=5 asc=32");
  EXPECT_STREQ(service.Make<ISILDevInfo>("usb-nvme")->GetBBVersion(), "");
}

TEST(Cards, Identity) {
  const Service service({"sd-card", "flash"});
  const auto option = [](const std::string& drive, const char* key) {
    return Macctl("drive " + drive)["options"][key].asString();
  };
  Macctl("drive sd-card serial=ABCDEFGHIJKLMNOP");
  const struct {
    std::string drive;
    const char *model, *firmware;
    std::string serial;
  } cases[] = {
      {"sd-card", product::IdentityOf("sd-card").model, "Patch_03",
       "504F4E4A 4C4B4A49 33474645 44434241"},
      {"flash", product::IdentityOf("flash").model, "N/A", option("flash", "serial")},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.drive);
    const auto info = service.Make<ISILDevInfo>(c.drive);
    EXPECT_STREQ(info->GetManufacturer(), "");
    ASSERT_EQ(info->Execute(), DEV_OK);
    EXPECT_STREQ(info->GetManufacturer(), "orvenda");
    EXPECT_STREQ(info->GetMN(), c.model);
    EXPECT_STREQ(info->GetFR(), c.firmware);
    EXPECT_EQ(info->GetSN(), c.serial);
    EXPECT_EQ(info->GetMaxLba(), std::stoull(option(c.drive, "sectors")));
    EXPECT_EQ(info->GetSectorSize(), 512);
    EXPECT_FALSE(Macctl("drive " + c.drive)["health"].asBool());
  }
}

// ---- How it is ----

TEST(NvmeDrives, Health) {
  const Service service(kNvme);
  for (const auto& drive : kNvme) {
    SCOPED_TRACE(drive);
    Macctl("drive " + drive + " temperature=51 written=2500 cycles=7 smart.3=19");
    const auto smart = service.Make<ISILDevSMARTInfo>(drive);
    for (int run = 1; run <= 3; ++run) {
      ASSERT_EQ(smart->Execute(), DEV_OK);
      EXPECT_EQ(smart->GetTemperatureCelsius(), 51);
      EXPECT_EQ(smart->GetTBW(), 3 * 512'000);
      EXPECT_EQ(smart->GetPOC(), 7);
      EXPECT_EQ(smart->GetHealthStatus(), ISILDevSMARTInfo::FAIR);
      EXPECT_TRUE(smart->IsHealthFair());
      EXPECT_EQ(smart->GetSmartCount(), 25);
      const std::string text = smart->GetSmartDataBuf();
      const int makersRows = drive == "usb-nvme" ? 3 : 0;
      EXPECT_EQ(std::count(text.begin(), text.end(), '{'), 1 + 25 + makersRows) << "run " << run;
    }
    char cell[32] = "";
    smart->GetSmartStr(2, 3, cell, sizeof cell);
    EXPECT_STREQ(cell, "FAIR");
    EXPECT_THAT(smart->GetSmartDataBuf(),
                HasSubstr(R"j({"Byte":"2:1","Critical Param":"false",)j"
                          R"j("Description":"Temperature (K)","Raw Data":"144","Status":"OK"})j"));

    // What a drive no longer says is gone.
    Macctl("drive " + drive + " smart.3=100");
    ASSERT_EQ(smart->Execute(), DEV_OK);
    EXPECT_FALSE(smart->IsHealthFair());
    EXPECT_EQ(smart->GetHealthStatus(), ISILDevSMARTInfo::GOOD);
  }
}

// Bridges take a command in three phases: another one must not come between them.
TEST(NvmeDrives, TwoAskAtOnce) {
  const Service service({"usb-nvme", "sd-express"});
  for (const auto& [drive, second] :
       std::map<std::string, std::string>{{"usb-nvme", "eb5a81"}, {"sd-express", "e4"}}) {
    SCOPED_TRACE(drive);
    Macctl("drive " + drive + " temperature=51");
    const auto temperature = [&service, name = drive] {
      const auto smart = service.Make<ISILDevSMARTInfo>(name);
      return smart->Execute() == DEV_OK ? smart->GetTemperatureCelsius() : 0;
    };
    Macctl("fault drive.slow " + drive + " seconds=0.3 match=" + second);
    auto other = std::async(std::launch::async, temperature);
    while (Macctl("show faults").size() != 0) std::this_thread::yield();
    EXPECT_EQ(temperature(), 51);
    EXPECT_EQ(other.get(), 51);
  }
}

// ---- Proof of being genuine ----

TEST(AllFamilies, GenuineOnesGiveTheSameAnswer) {
  const Service service(
      {"system", "thunderbolt", "usb-nvme", "sd-express", "sd-card", "flash", "system2"});
  const auto answer = [&](const std::string& drive, unsigned char seed) {
    Bytes payload(512, seed);
    EXPECT_EQ(Prove(service, drive, payload) == DEV_OK, drive != "system2") << drive;
    payload.resize(32);
    return payload;
  };
  const Bytes genuine = answer("system", 1);
  EXPECT_NE(answer("system", 2), genuine);
  for (const char* drive : {"thunderbolt", "usb-nvme", "sd-express", "sd-card", "flash"}) {
    EXPECT_EQ(answer(drive, 1), genuine) << drive;
  }
  EXPECT_NE(answer("system2", 1), genuine);
  EXPECT_FALSE(Macctl("drive sd-card")["health"].asBool());
}

// Wherever a read fails: a genuine card is not a foreign one, and its owner's files are back.
TEST(Cards, AFailedReadIsNoAnswer) {
  const Service service({"sd-card"});
  const std::string node = "/dev/r" + DiskOf("sd-card");
  Bytes genuine(512, 1);
  ASSERT_EQ(Prove(service, "sd-card", genuine), DEV_OK);
  int failures = 0;
  for (int at = 0;; ++at) {
    SCOPED_TRACE(at);
    Macctl("fault raw.read " + node + " short=100 skip=" + std::to_string(at));
    Bytes payload(512, 1);
    const int result = Prove(service, "sd-card", payload);
    EXPECT_FALSE(Macctl("drive sd-card")["health"].asBool());
    if (result == DEV_OK) {
      EXPECT_EQ(payload, genuine);
    } else {
      EXPECT_EQ(result, DEV_NO_DATA);
      ++failures;
    }
    if (Macctl("show faults").size() != 0) break;
  }
  EXPECT_EQ(failures, 18) << "the question for the controller, and the command's 17 reads";
}

// ---- Firmware ----

TEST(NvmeDrives, FirmwareUpdate) {
  const Service service({"system", "sd-express"});
  const Bytes firmware = FirmwareImage("NEW00001", 10000);  // two whole pieces and a part of one
  for (const std::string drive : {"system", "sd-express"}) {
    SCOPED_TRACE(drive);
    const auto revision = [&] {
      control::Reboot();
      return Macctl("drive " + drive)["options"]["firmware"].asString();
    };
    const std::string old = revision();
    for (const char* step : {"match=11", "match=11 skip=1", "match=11 skip=2", "match=10"}) {
      std::vector<std::string> fault = {"fault", "drive.nvme", drive, "type=1", "code=7"};
      std::istringstream words(step);
      for (std::string word; words >> word;) fault.push_back(word);
      control::Run(fault);
      EXPECT_NE(Update(service, drive, firmware), DEV_OK) << step;
      EXPECT_EQ(revision(), old) << step;
    }
    EXPECT_EQ(Update(service, drive, firmware), DEV_OK);
    EXPECT_EQ(revision(), "NEW00001");
    const Bytes received = ReceivedFirmware(drive);
    ASSERT_GE(received.size(), firmware.size());
    const auto end = received.begin() + static_cast<long>(firmware.size());
    EXPECT_EQ(Bytes(received.begin(), end), firmware);
    EXPECT_THAT(Bytes(end, received.end()), Each(0));
  }
}

// ---- Drives that leave ----

// Each operation loses the drive after its first command.
TEST(AllFamilies, DriveThatLeaves) {
  using Drive = std::string;
  const std::vector<Drive> portable = {"thunderbolt", "usb-nvme", "sd-express"};
  const std::vector<Drive> all = {"thunderbolt", "usb-nvme", "sd-express", "sd-card", "flash"};
  Service service(all);
  control::SetClockSpeed(8);
  const struct {
    std::vector<Drive> drives;
    std::function<int(const Drive&)> run;
  } operations[] = {
      {all, [&](const Drive& drive) { return service.Make<ISILDevInfo>(drive)->Execute(); }},
      {portable,
       [&](const Drive& drive) { return service.Make<ISILDevSMARTInfo>(drive)->Execute(); }},
      {all,
       [&](const Drive& drive) {
         Bytes payload(512);
         return Prove(service, drive, payload);
       }},
      {{"thunderbolt", "sd-express"}, [&](const Drive& drive) {
         return Update(service, drive, FirmwareImage("NEW00001", 8192));
       }}};
  for (const auto& operation : operations) {
    for (const Drive& drive : operation.drives) {
      Macctl("fault drive.gone " + drive + " skip=1");
      EXPECT_NE(operation.run(drive), DEV_OK) << drive << ", operation " << &operation - operations;
      EXPECT_FALSE(Macctl("drive " + drive)["attached"].asBool()) << drive;
    }
    for (const Drive& drive : operation.drives) Macctl("attach " + drive);
    service.Scan();
  }
}

// ---- Which object serves which pass-through kind ----

TEST(NvmeDrives, PassThroughKinds) {
  constexpr int kNobody = -1;
  const struct {
    const char* id;
    int results[4];  // of `Execute`, by kind
  } cases[] = {
      // Native commands are answered by nobody here: success and zeros.
      {kInterfaceDevInfo, {DEV_FAILED, DEV_OK, DEV_OK, DEV_OK}},
      {kInterfaceDevSmartInfo, {kNobody, DEV_OK, DEV_OK, DEV_OK}},
      {kInterfaceDevFwUpdate, {kNobody, DEV_STATUS_NOT_GOOD, DEV_FAILED, DEV_STATUS_NOT_GOOD}},
      {kInterfaceDevSmartSelfTest, {kNobody, kNobody, kNobody, kNobody}},
  };
  const Service service({"system"});
  const ISILDevIndex& drive = service.Index("system");
  for (const auto& c : cases) {
    for (int kind = 0; kind < 4; ++kind) {
      // The same drive, said to be reached in another way.
      std::string detail = drive.Detail();
      const std::string key = "\"PT\":";
      detail.replace(detail.find(key) + key.size(), 1, std::to_string(kind));
      const Request request(DeviceInterface::NVME, detail, drive.DevPath());
      const auto object = service.MakeById(request, c.id);
      EXPECT_EQ(object ? object->Execute() : kNobody, c.results[kind]) << c.id << " " << kind;
    }
  }
}

// That may take long, and nobody could eject the card.
TEST(Card, IsNotKeptWhileTheDiskUtilityTellsItsSize) {
  const Service service({"sd-card"});
  control::SetClockSpeed(20);
  const auto info = service.Make<ISILDevInfo>("sd-card");
  const size_t before = control::Records("start").size();
  Macctl("fault program diskutil seconds=20");
  auto asked = std::async(std::launch::async, [&] { return info->Execute(); });
  while (control::Records("start").size() == before) std::this_thread::yield();
  EXPECT_EQ(mac::raw::OpenCount(), 0);
  EXPECT_EQ(asked.get(), DEV_OK);
}

}  // namespace
