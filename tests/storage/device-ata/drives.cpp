// What the objects say and do on the modelled SATA drives, internal and behind USB bridges.

#include <functional>

#include "tests/support/firmware_image.h"
#include "tests/support/log_records.h"
#include "tests/support/service.h"

namespace {

using testing::Contains;
using testing::Each;
using testing::StartsWith;

const std::vector<std::string> kBothRoads = {"sata", "usb-sata"};

// ---- Who and how a drive is ----

TEST(SataDrives, Identity) {
  const Service service({"sata", "usb-sata"});
  for (const auto& drive : kBothRoads) {
    SCOPED_TRACE(drive);
    control::Run({"drive", drive, "model=Orvenda Test 9", "firmware=REV00042", "rbuf=12345678",
                  "serial=S3RIALNUMB3R01234567", "bridge=18052a", "trim=1"});
    const auto info = service.Make<ISILDevInfo>(drive);
    EXPECT_EQ(info->GetMN(), nullptr);
    ASSERT_EQ(info->Execute(), DEV_OK);
    EXPECT_STREQ(info->GetMN(), "Orvenda Test 9");
    EXPECT_STREQ(info->GetFR(), "REV00042");
    EXPECT_STREQ(info->GetManufacturer(), "Orvenda");
    EXPECT_STREQ(info->GetSN(), "S3RIALNUMB3R01234567");
    EXPECT_EQ(info->GetMaxLba(), drive == "sata" ? 4'194'304 : 16'777'216);
    EXPECT_EQ(info->GetSectorSize(), 512);
    EXPECT_EQ(info->GetWWID() >> 60, 3);
    EXPECT_TRUE(info->IsTypeSSD() && info->IsTrimSupported() && !info->IsSecurityLocked());
    EXPECT_EQ(info->GetHighestSataMode(), 3);
    EXPECT_EQ(info->GetCurrentSataMode(), 3);
    EXPECT_EQ(info->GetAtaStd(), 8);
    if (drive == "sata") {
      EXPECT_EQ(info->GetRB(), nullptr);
      EXPECT_STREQ(info->GetBBVersion(), "");
    } else {
      EXPECT_STREQ(info->GetRB(), "12345678");
      EXPECT_STREQ(info->GetBBVersion(), "18052a");
      Macctl("fault drive.scsi " + drive + " match=e407 key=5 asc=32");
      EXPECT_EQ(info->GetBBVersion(), nullptr);
    }

    // What a drive no longer says is gone.
    Macctl("drive " + drive + " trim=0 model=9");
    ASSERT_EQ(info->Execute(), DEV_OK);
    EXPECT_FALSE(info->IsTrimSupported());
    EXPECT_EQ(info->GetManufacturer(), nullptr);
  }
}

// Drives that answer nothing but SCSI. The modelled bridge knows no READ CAPACITY, so this ends
// with a failure; what came before stays.
TEST(SataDrives, NamesOverScsi) {
  const Service service({"usb-sata"});
  const std::string path = service.Index("usb-sata").DevPath();
  const struct {
    DeviceInterface::eIntfType type;
    const char *vendor, *model, *manufacturer;
  } cases[] = {{DeviceInterface::USB_SATA, "PIVRAx", "Pivra USB Drive", "pivrax  "},
               {DeviceInterface::USB_SATA, "Other", "Tovan Disk", "other   "},
               {DeviceInterface::SCSI, "PIVRAx", "Tovan Disk", "PIVRAx  "}};
  for (const auto& c : cases) {
    control::Run({"drive", "usb-sata", std::string("vendor=") + c.vendor, "product=Tovan Disk"});
    const auto info = service.Make<ISILDevInfo>(Request(c.type, "{}", path));
    ASSERT_TRUE(info);
    EXPECT_EQ(info->Execute(), DEV_FAILED);
    EXPECT_STREQ(info->GetMN(), c.model);
    EXPECT_STREQ(info->GetManufacturer(), c.manufacturer);
    EXPECT_STREQ(info->GetBBVersion(), "");
  }
}

TEST(SataDrives, Health) {
  const Service service({"sata", "usb-sata"});
  for (const auto& drive : kBothRoads) {
    SCOPED_TRACE(drive);
    Macctl("drive " + drive +
           " temperature=51 smart.241.raw=1000 smart.12.raw=7 smart.179=19 smart.241=23 "
           "smart.187.raw=1");
    const auto smart = service.Make<ISILDevSMARTInfo>(drive);
    std::string first;
    for (int run = 1; run <= 3; ++run) {
      ASSERT_EQ(smart->Execute(), DEV_OK);
      EXPECT_EQ(smart->GetTemperatureCelsius(), 51);
      EXPECT_EQ(smart->GetTBW(), 512'000);
      EXPECT_EQ(smart->GetPOC(), 7);
      EXPECT_EQ(smart->GetHealthStatus(), ISILDevSMARTInfo::FAIR);
      EXPECT_EQ(smart->GetTBWStatus(), ISILDevSMARTInfo::CRITICAL);
      EXPECT_EQ(smart->GetSmartCount(), 8);
      if (run == 1) first = smart->GetSmartDataBuf();
      EXPECT_EQ(smart->GetSmartDataBuf(), first) << "run " << run;
    }

    // A wrong checksum hides the table only.
    Macctl("fault drive.smart " + drive + " times=always");
    ASSERT_EQ(smart->Execute(), DEV_OK);
    EXPECT_FALSE(smart->IsCheckSumValidate());
    EXPECT_EQ(smart->GetSmartCount(), 0);
    EXPECT_STREQ(smart->GetSmartDataBuf(), "{}");
    EXPECT_EQ(smart->GetTemperatureCelsius(), 51);
  }
}

// A busy bridge may bring neither data nor the drive's registers.
TEST(SataDrives, NoAnswerIsNoIdentity) {
  const Service service({"usb-sata"});
  const auto info = service.Make<ISILDevInfo>("usb-sata");
  const auto smart = service.Make<ISILDevSMARTInfo>("usb-sata");
  Macctl("fault drive.scsi usb-sata sense=none times=2");
  EXPECT_EQ(info->Execute(), DEV_FAILED);
  EXPECT_EQ(smart->Execute(), DEV_FAILED);
  EXPECT_EQ(info->Execute(), DEV_OK);
}

// Neither does it start or end a test, nor is it an empty log.
TEST(SataDrives, NoAnswerIsNoSelfTest) {
  const Service service({"usb-sata"});
  const auto test = service.Make<ISILDevSmartSelfTest>("usb-sata");
  unsigned char status = 0;
  std::vector<ISILDevSmartSelfTest::ZOR_SelfTest_LogData> log;
  const std::function<int()> operations[] = {
      [&] { return test->Execute(ISILDevSmartSelfTest::SELF_TEST_SHORT); },
      [&] { return test->AbortTest(); },
      [&] { return test->GetLatestExeStatus(status); },
      [&] { return test->GetLogList(log); },
  };
  for (const auto& operation : operations) {
    SCOPED_TRACE(&operation - operations);
    Macctl("fault drive.scsi usb-sata sense=none");
    EXPECT_EQ(operation(), DEV_FAILED);
    EXPECT_EQ(operation(), DEV_OK);
  }
}

// ---- Self-tests ----

TEST(SataDrives, SelfTests) {
  const Service service({"sata", "usb-sata"});
  for (const auto& drive : kBothRoads) {
    SCOPED_TRACE(drive);
    const auto test = service.Make<ISILDevSmartSelfTest>(drive);
    unsigned char percent = 0, status = 77;
    unsigned shortTest = 0, extendedTest = 0;
    EXPECT_EQ(test->GetExpectedTime(shortTest, extendedTest), DEV_OK);
    EXPECT_EQ(shortTest, 120);
    EXPECT_EQ(extendedTest, 600);
    EXPECT_EQ(test->GetLatestExeStatus(status), DEV_OK);
    EXPECT_EQ(status, 77) << "the log is empty";

    ASSERT_EQ(test->Execute(ISILDevSmartSelfTest::SELF_TEST_SHORT), DEV_OK);
    EXPECT_TRUE(test->IsTestInProgress());
    control::AdvanceClock(std::chrono::milliseconds(4500));
    EXPECT_EQ(test->GetProgPercentage(percent), DEV_OK);
    EXPECT_EQ(percent, 50);
    control::AdvanceClock(std::chrono::seconds(10));
    EXPECT_FALSE(test->IsTestInProgress());

    ASSERT_EQ(test->Execute(ISILDevSmartSelfTest::SELF_TEST_EXTENDED), DEV_OK);
    EXPECT_EQ(test->AbortTest(), DEV_OK);
    EXPECT_FALSE(test->IsTestInProgress());
    EXPECT_EQ(test->GetLatestExeStatus(status), DEV_OK);
    EXPECT_EQ(status, 1);

    std::vector<ISILDevSmartSelfTest::ZOR_SelfTest_LogData> log(1);
    EXPECT_EQ(test->GetLogList(log), DEV_OK);
    ASSERT_EQ(log.size(), 3);
    EXPECT_EQ(log[1].testType, ISILDevSmartSelfTest::TYPE_EXTENDED);
    EXPECT_EQ(log[2].testType, ISILDevSmartSelfTest::TYPE_SHORT);
    EXPECT_EQ(log[2].status, 0);
    EXPECT_EQ(log[2].lifeTimestamp, 100);
  }
}

// A refusal is a result and a record, each plug-in's under its own word.
TEST(SataDrives, RefusalIsLogged) {
  const Service service({"sata", "usb-sata"});
  for (const auto& drive : kBothRoads) {
    Macctl("fault drive.ata " + drive + " match=b0d4 error=4");
    const auto test = service.Make<ISILDevSmartSelfTest>(drive);
    EXPECT_EQ(test->AbortTest(), DEV_FAILED);
    const std::string module = drive == "sata" ? "SILA10" : "SILU10";
    EXPECT_THAT(
        LogRecords(),
        Contains("4 " + module + " AbortTest: ZORCommands Exception, code: 10, system err: 0"));
  }
}

// ---- Proof of being genuine ----

TEST(SataDrives, GenuineOnesGiveTheSameAnswer) {
  const Service service({"sata", "usb-sata", "sata2"});
  const auto answer = [&](const std::string& drive, unsigned char seed) {
    Bytes payload(512, seed);
    EXPECT_EQ(Prove(service, drive, payload), DEV_OK) << drive;
    EXPECT_EQ(payload.size(), 512) << drive;
    return payload;
  };
  const Bytes genuine = answer("sata", 1);
  EXPECT_EQ(answer("usb-sata", 1), genuine);
  EXPECT_NE(answer("usb-sata", 2), genuine);
  EXPECT_THAT(answer("sata2", 1), Each(0)) << "no answer";
}

// ---- Firmware ----

TEST(SataDrives, FirmwareUpdate) {
  const Service service({"sata"});
  const auto revision = [&] {
    const auto info = service.Make<ISILDevInfo>("sata");
    EXPECT_EQ(info->Execute(), DEV_OK);
    return std::string(info->GetFR());
  };
  const std::string old = revision();
  const Bytes firmware = FirmwareImage("NEW00001", 8 * 512);
  for (int chunk : {0, 3, 7}) {
    Macctl("fault drive.ata sata match=92 skip=" + std::to_string(chunk));
    EXPECT_NE(Update(service, "sata", firmware), DEV_OK) << chunk;
    EXPECT_EQ(revision(), old) << chunk;
  }
  EXPECT_EQ(Update(service, "sata", firmware), DEV_OK);
  EXPECT_EQ(revision(), "NEW00001");
  EXPECT_EQ(ReceivedFirmware("sata"), firmware);
}

// ---- Orders ----

TEST(SataDrives, EachOrderIsItsOwnCommand) {
  const Service service({"sata"});
  const auto sent = [](const auto& order) {
    const size_t before = Macctl("trace sata").size();
    order->Execute();
    const mac::Value trace = Macctl("trace sata");
    return trace.size() > before ? trace.items()[before]["command"].asString() : "nothing";
  };
  // Command and features; those of vendor mode are keys.
  EXPECT_THAT(sent(service.Make<ISILDevVUEnable>("sata")), StartsWith("85"));
  EXPECT_THAT(sent(service.Make<ISILDevVUDisable>("sata")), StartsWith("83"));
  EXPECT_THAT(sent(service.Make<ISILDevSFRRead>("sata")), StartsWith("8805"));
  EXPECT_THAT(sent(service.Make<ISILDevSFRWrite>("sata")), StartsWith("8804"));
  EXPECT_THAT(sent(service.Make<ISILDevSTDBImm>("sata")), StartsWith("E000"));
  EXPECT_THAT(sent(service.Make<ISILDevSmartDisableOffline>("sata")), StartsWith("B0DB"));
}

// ---- Drives that leave, and requests that nobody serves ----

TEST(SataDrives, LeavingDuringAnyOperation) {
  Service service({"sata", "usb-sata"});
  control::SetClockSpeed(20);  // a scan waits a second
  const Bytes firmware = FirmwareImage("NEW00001", 8 * 512);
  const std::function<bool(const std::string&)> operations[] = {
      [&](const std::string& drive) {
        const auto info = service.Make<ISILDevInfo>(drive);
        // The system's service keeps a failure to itself.
        return info->Execute() == DEV_OK && info->GetSN() != nullptr;
      },
      [&](const std::string& drive) {
        return service.Make<ISILDevSMARTInfo>(drive)->Execute() == DEV_OK;
      },
      [&](const std::string& drive) {
        Bytes payload(512);
        return Prove(service, drive, payload) == DEV_OK;
      },
      [&](const std::string& drive) {
        const auto test = service.Make<ISILDevSmartSelfTest>(drive);
        return test->Execute(ISILDevSmartSelfTest::SELF_TEST_SHORT) == DEV_OK ||
               test->IsTestInProgress();
      },
      [&](const std::string& drive) { return Update(service, drive, firmware) == DEV_OK; },
  };
  for (const auto& drive : kBothRoads) {
    const size_t count = std::size(operations) - (drive == "sata" ? 0 : 1);  // has no update
    for (size_t i = 0; i < count; ++i) {
      Macctl("fault drive.gone " + drive);
      EXPECT_FALSE(operations[i](drive)) << drive << ", operation " << i;
      Macctl("fault off");
      Macctl("attach " + drive);
      service.Scan();
    }
  }
}

TEST(SataDrives, WhatIsServed) {
  const char* const kAta = R"({"DEV_TYPE":"USB_SATA","VER":1,"PT_TYPE":1})";
  const char* const kOther = R"({"DEV_TYPE":"USB_SATA","VER":1,"PT_TYPE":3})";
  const char* const kText = R"({"DEV_TYPE":"USB_SATA","VER":1,"PT_TYPE":"1"})";
  const struct {
    const char* id;
    DeviceInterface::eIntfType type;
    const char* detail;
    bool served;
  } cases[] = {
      {kInterfaceDevInfo, DeviceInterface::USB_SATA, kAta, true},
      {kInterfaceDevInfo, DeviceInterface::USB_SATA, kOther, true},
      {kInterfaceDevInfo, DeviceInterface::USB_SATA, kText, false},
      {kInterfaceDevInfo, DeviceInterface::USB_SATA, "no JSON", false},
      {kInterfaceDevInfo, DeviceInterface::SCSI, "{}", true},
      {kInterfaceDevInfo, DeviceInterface::UNKNOWN, kAta, false},
      {kInterfaceDevSmartInfo, DeviceInterface::USB_SATA, kOther, false},
      {kInterfaceDevSmartInfo, DeviceInterface::USB_SATA, kText, false},
      {kInterfaceDevSsdAuth, DeviceInterface::USB_SATA, kOther, false},
      {kInterfaceDevSsdAuth, DeviceInterface::SCSI, kAta, false},
      {kInterfaceDevFwUpdate, DeviceInterface::USB_SATA, kAta, false},
      {kInterfaceDevSmartSelfTest, DeviceInterface::USB_SATA, kAta, true},
      {"{C3C0DB89-D2BC-4747-9E0F-2C3E4355A43F}", DeviceInterface::USB_SATA, kAta, false},
      {kInterfaceDevVuEnable, DeviceInterface::SATA, kAta, true},
      {kInterfaceDevVuEnable, DeviceInterface::USB_SATA, kAta, false},
  };
  const Service service({"sata"});
  for (const auto& c : cases) {
    const auto object = service.MakeById(Request(c.type, c.detail), c.id);
    EXPECT_EQ(object != nullptr, c.served) << c.id << " " << c.type << " " << c.detail;
  }
}

}  // namespace
