// The logs that drives keep for their maker. The storage layer that hands them out is played.

#include "Dev/BL/TELEMETRY/drive_logs.h"

#include <algorithm>
#include <map>

#include "Dev/BL/MODELLIST/model_list.h"
#include "Dev/Foun/encoding.h"
#include "tests/logic/telemetry/reporting.h"
#include "tests/support/played_drives.h"

namespace {

constexpr char kPlain[] = "{4AAAA849-00D7-401F-9211-67B1F8E67BD0}",
               kEnhanced[] = "{83E6C153-175E-41BB-A3D2-7384D6F0D9CA}",
               kExtended[] = "{2EF40376-C8B6-45C1-B11D-ADC092FC4736}",
               kMakers[] = "{E10A5912-0F75-46D7-9018-756C4CD2EFF9}",
               kClient[] = "{B59E0DFE-7B61-44C4-8859-BD5ED69F3DA6}";

// Pages of one letter each.
class PlayedLog : public ISILDevTelemetryLog {
 public:
  PlayedLog(int32_t size, int32_t failsAt) : size_(size), failsAt_(failsAt) {}
  void Release() override { delete this; }
  int ReadPage(int32_t offset) override {
    page_ = offset / kPageSize;
    return offset == failsAt_ ? 2 : 1;
  }
  std::string GetVersion() override { return "V" + std::to_string(page_); }
  int32_t GetSize() override { return size_; }
  std::vector<uint8_t> GetData() override { return {static_cast<uint8_t>('a' + page_)}; }

 private:
  const int32_t size_, failsAt_;
  int page_ = 0;
};

struct PlayedStorage : ISILManager, ISILDevIndexList {
  void Release() override {}
  eZOR_Err Init() override { return ZOR_OK; }
  eZOR_Err UnloadAll() override { return ZOR_OK; }
  eZOR_Err Scan(ISILDevIndexList**) override { return ZOR_FAILED; }
  eZOR_Err ScanWithPath(ISILDevIndexList**, const char*) override { return ZOR_FAILED; }
  eZOR_Err ScanCardReaders(ISILDevIndexList**) override { return ZOR_FAILED; }
  unsigned GetCount() const override { return 1; }
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned) const override {
    *index = nullptr;
    return ZOR_OK;
  }
  eZOR_Err CreateObj(void** object, const ISILDevIndex*, const char* id) const override {
    const auto log = logs.find(id);
    if (log == logs.end()) return ZOR_FAILED;
    *object =
        static_cast<ISILDevTelemetryLog*>(new PlayedLog(log->second.first, log->second.second));
    return ZOR_OK;
  }

  std::map<std::string, std::pair<int32_t, int32_t>> logs;  // size, and the offset that fails
};

class DriveLogs : control::TestMachine, Installed, public testing::Test {
 protected:
  DriveLogs() : TestMachine({"system"}) {}

  using ModelsOf = void (IMODELLIST::*)(std::vector<TelemetryModelInfo>&);

  // A drive that this list means.
  static PlayedDrive Listed(ModelsOf models) {
    const auto list = LoadObject<CreateModelListFunction>("MODELLIST", "CreateNew_ModelList");
    std::vector<TelemetryModelInfo> rows;
    ((*list).*models)(rows);
    std::string revision = rows.at(0).firmware;
    std::replace(revision.begin(), revision.end(), '*', '7');
    return {rows[0].model, "S1", revision};
  }

  // What the server would get of this one drive: version and content of each log.
  std::string Logs(const PlayedDrive& drive) const {
    PlayedDrives drives;
    drives.drives = {drive};
    std::string logs;
    for (const std::string& text :
         FITTelemetryInfo(drives, {&storage_, &storage_}, "8.3.0").GetAllTelemetryData()) {
      const Json::Value record = *ParseJson(text);
      EXPECT_EQ(record.size(), 10u);
      EXPECT_EQ(record["SN"], "S1");
      EXPECT_EQ(record["TalVer"], "8.3.0");
      Bytes content;
      tp_encoder::Base64Decode(content, record["Data"].asString());
      logs += record["FwTelemVer"].asString() + std::string(content.begin(), content.end()) + " ";
    }
    return logs;
  }

  PlayedStorage storage_;
};

}  // namespace

TEST_F(DriveLogs, EachModelHasItsOwn) {
  storage_.logs = {{kPlain, {513, -1}},
                   {kEnhanced, {0, -1}},
                   {kExtended, {1536, 1024}},  // its last page can't be read
                   {kMakers, {1536, -1}},
                   {kClient, {1536, -1}}};
  const PlayedDrive plain = Listed(&IMODELLIST::GetTelemetryTargetModel);
  EXPECT_EQ(Logs(plain), "V0ab ");
  EXPECT_EQ(Logs(Listed(&IMODELLIST::GetTelemetryQLS30TargetModel)), "V0a V0abc ");
  EXPECT_EQ(Logs(Listed(&IMODELLIST::GetTelemetryQLS40TargetModel)), "V0a ");

  const std::string& model = plain.model;
  const std::string& revision = plain.revision;
  for (const PlayedDrive& other : std::vector<PlayedDrive>{{model, "S1", revision + "7"},
                                                           {model, "S1", revision.substr(1)},
                                                           {model, "S1", ""},
                                                           {model.substr(0, 5), "S1", revision}})
    EXPECT_EQ(Logs(other), "") << other.model << " " << other.revision;
}

TEST_F(DriveLogs, LongOnesTravelInPieces) {
  // Four characters for each three bytes.
  const size_t longest = 0xF0000 / 4 * 3;
  const auto pieces = [](size_t length) {
    return FITTelemetryInfo::Base64EncodeAndSplitData({}, Bytes(length));
  };
  EXPECT_EQ(pieces(0).size(), 0u);
  EXPECT_EQ(pieces(longest).size(), 1u);
  const auto two = pieces(longest + 1);
  ASSERT_EQ(two.size(), 2u);
  const Json::Value last = *ParseJson(two[1]);
  EXPECT_EQ(last["CurrentIndex"].asString() + last["TotalIndex"].asString(), "22");
  EXPECT_EQ(last["Data"], "AA==");
}
