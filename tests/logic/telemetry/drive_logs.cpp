// The logs that drives keep for their maker. The storage layer that hands them out is played.

#include "Dev/BL/TELEMETRY/drive_logs.h"

#include <algorithm>
#include <map>

#include "Dev/BL/MODELLIST/model_list.h"
#include "Dev/BL/TELEMETRY/attached_drives.h"
#include "Dev/Foun/encoding.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"
#include "tests/logic/driveinfo/fake_drives.h"
#include "tests/logic/telemetry/reporting.h"

namespace {

// The storage layer is asked for each log by such an ID. They are the keys of logs_, and Listed
// enters them in the drive's table of further interfaces.
constexpr char kPlain[] = "{4AAAA849-00D7-401F-9211-67B1F8E67BD0}",
               kEnhanced[] = "{83E6C153-175E-41BB-A3D2-7384D6F0D9CA}",
               kExtended[] = "{2EF40376-C8B6-45C1-B11D-ADC092FC4736}",
               kMakers[] = "{E10A5912-0F75-46D7-9018-756C4CD2EFF9}",
               kClient[] = "{B59E0DFE-7B61-44C4-8859-BD5ED69F3DA6}";

// The size is in bytes. The page that starts at failsAt can't be read; -1 is no page's offset, so
// with it every read succeeds.
struct LogPlan {
  int32_t size, failsAt;  // offsets
};

// Pages of one letter each.
class PlayedLog : public ISILDevTelemetryLog {
 public:
  explicit PlayedLog(const LogPlan& plan) : plan_(plan) {}
  // The object deletes itself, so it has to come from new and may not be touched after this call.
  void Release() override { delete this; }
  // Remembers the page even when the read fails, because version and data are told of the page
  // asked for last. The result is 1 for success and 2 for failure.
  int ReadPage(int32_t offset) override {
    page_ = offset / kPageSize;
    return offset == plan_.failsAt ? 2 : 1;
  }
  std::string GetVersion() override { return "V" + std::to_string(page_); }
  int32_t GetSize() override { return plan_.size; }
  // One letter stands for a whole page, so the text "abc" shows that pages 0, 1 and 2 were read,
  // in that order.
  std::vector<uint8_t> GetData() override { return {static_cast<uint8_t>('a' + page_)}; }

 private:
  const LogPlan plan_;
  int page_ = 0;
};

class PlayedLevels : public ISILDevMaxPower {
 public:
  explicit PlayedLevels(int result, bool isSupported)
      : result_(result), isSupported_(isSupported) {}
  void Release() override { delete this; }
  // The flag is set whatever the result is, so a case can say "supported" in a call that failed.
  int IsPowerLevelingSupported(bool& supported) override {
    supported = isSupported_;
    return result_;
  }
  int GetMaxPower(uint8_t& level) override {
    level = 200;
    return 1;
  }
  int SetMaxPower(uint8_t) override { return 2; }

 private:
  const int result_;
  const bool isSupported_;
};

class DriveLogs : control::TestMachine, Installed, public testing::Test {
 protected:
  // Bases are built in the order of their list, so the modelled machine is there before Installed
  // is set up on it.
  DriveLogs() : TestMachine({"system"}) {}

  using ModelsOf = void (IMODELLIST::*)(std::vector<TelemetryModelInfo>&);

  // A drive that this list means.
  FakeDrive Listed(ModelsOf models) const {
    // Takes the first row of the real list, so the tests needn't repeat any model name. An empty
    // list makes at throw.
    const auto list = LoadObject<CreateModelListFunction>("MODELLIST", "CreateNew_ModelList");
    std::vector<TelemetryModelInfo> rows;
    ((*list).*models)(rows);
    FakeDrive drive(DeviceInterface::NVME, rows.at(0).model);
    std::string revision = rows[0].firmware;
    // A star in the listed revision stands for any character; a drive has a real one there, and 7
    // serves for it.
    std::replace(revision.begin(), revision.end(), '*', '7');
    drive.firmwareRevision = revision;
    // Each function keeps its own copy of the plan, since the drive is returned and copied, and
    // makes a new log for each request. A later change of logs_ doesn't reach a drive already
    // made.
    for (const auto& [id, log] : logs_)
      drive.others[id] = [log = log] { return static_cast<void*>(new PlayedLog(log)); };
    return drive;
  }

  // What the server would get of this one drive: version and content of each log.
  static std::string Logs(const FakeDrive& drive) {
    FakeDrives drives({drive});
    // The drives have to be read before the telemetry is collected from them.
    drives->UpdateDiskInfo();
    const FITTelemetryInfo info(*drives, {&drives.storage, &drives.storage}, "8.3.0");
    std::string logs;
    for (const std::string& text : info.GetAllTelemetryData()) {
      const Json::Value record = *ParseJson(text);
      EXPECT_EQ(record.size(), 10u);
      EXPECT_EQ(record["FR"].asString(), drive.firmwareRevision.data());
      EXPECT_EQ(record["TalVer"], "8.3.0");
      Bytes content;
      tp_encoder::Base64Decode(content, record["Data"].asString());
      // Two pages of one log give "V0ab ". The space closes each log, so that several can be told
      // apart.
      logs += record["FwTelemVer"].asString() + std::string(content.begin(), content.end()) + " ";
    }
    return logs;
  }

  std::map<std::string, LogPlan> logs_;
};

}  // namespace

TEST_F(DriveLogs, EachModelHasItsOwn) {
  // Pages have 512 bytes: 513 bytes need two of them and 1536 need three. A log of size 0 still
  // gives its first page, "V0a".
  logs_ = {{kPlain, {513, -1}},
           {kEnhanced, {0, -1}},
           {kExtended, {1536, 1024}},  // its last page can't be read
           {kMakers, {1536, -1}},
           {kClient, {1536, -1}}};
  const FakeDrive plain = Listed(&IMODELLIST::GetTelemetryTargetModel);
  EXPECT_EQ(Logs(plain), "V0ab ");
  // The version is that of the first page, V0, even when three pages were read. Neither this nor
  // the next result has "V0ab", the part of kExtended that comes before its failing page.
  EXPECT_EQ(Logs(Listed(&IMODELLIST::GetTelemetryQLS30TargetModel)), "V0a V0abc ");
  EXPECT_EQ(Logs(Listed(&IMODELLIST::GetTelemetryQLS40TargetModel)), "V0a ");

  const std::string revision = plain.firmwareRevision.data();
  // One character more, one fewer or none at all: the revision has to fit the listed one over its
  // whole length.
  for (const std::string& other : {revision + "7", revision.substr(1), std::string()}) {
    FakeDrive drive = plain;
    drive.firmwareRevision = other;
    EXPECT_EQ(Logs(drive), "") << other;
  }
  FakeDrive shorter = plain;
  shorter.modelNumber = std::string("Orvenda");
  EXPECT_EQ(Logs(shorter), "");
}

TEST_F(DriveLogs, ThePowerLevelIsTheDrivesOwn) {
  // The level of 200 is taken when the question succeeds with 1 and the answer is yes. A plain no
  // and the result 9 both give -2, even if the flag is set; the failure 2 gives -1.
  const struct {
    int result;
    bool isSupported;
    int level;
  } kCases[] = {{1, true, 200}, {1, false, -2}, {9, true, -2}, {2, true, -1}};
  for (const auto& given : kCases) {
    FakeDrive drive;
    drive.isSolidState = true;
    // The function holds a reference to this round's case, which is good because the drives are
    // gone before the round ends.
    drive.others[ISILDevMaxPower::kInterface] = [&] {
      return static_cast<void*>(new PlayedLevels(given.result, given.isSupported));
    };
    FakeDrives drives({drive});
    drives->UpdateDiskInfo();
    const auto attached = ReadAttachedDrives(*drives, {&drives.storage, &drives.storage}, 1);
    ASSERT_EQ(attached.all.size(), 1u);
    EXPECT_EQ(attached.all[0]["MaxPowerLeveling"], given.level);
  }
}

TEST_F(DriveLogs, LongOnesTravelInPieces) {
  // Four characters for each three bytes.
  const size_t longest = 0xF0000 / 4 * 3;
  const auto pieces = [](size_t length) {
    return FITTelemetryInfo::Base64EncodeAndSplitData({}, Bytes(length));
  };
  EXPECT_EQ(pieces(0).size(), 0u);
  // 0xF0000 characters are 983040, which hold 737280 bytes; that many just fill one piece.
  EXPECT_EQ(pieces(longest).size(), 1u);
  const auto two = pieces(longest + 1);
  ASSERT_EQ(two.size(), 2u);
  const Json::Value last = *ParseJson(two[1]);
  // Pieces are counted from 1, so this is the second of two. It carries the one byte left over, a
  // zero, which is "AA==" in Base64.
  EXPECT_EQ(last["CurrentIndex"].asString() + last["TotalIndex"].asString(), "22");
  EXPECT_EQ(last["Data"], "AA==");
}
