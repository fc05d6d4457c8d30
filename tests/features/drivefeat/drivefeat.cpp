// The plug-in of drive details without the rest of the service.

#include <deque>
#include <thread>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"
#include "tests/support/feature_host.h"
#include "tests/support/freed_memory.h"
#include "tests/support/patience.h"
#include "tests/support/portable_drive.h"
#include "tests/support/service.h"

namespace {

// The same text is given to the drive, encrypted into the command and searched for in freed
// memory, so the three can't drift apart.
constexpr char kPassword[] = "a password in the clear";

class DriveFeature : public testing::Test {
 protected:
  // Drives and their list come from a running service that has one USB NVMe drive; the rest is as
  // PlayedHost plays it.
  struct Host : PlayedHost {
    ISILManager* GetZORManager() override { return &service.Manager(); }
    ISILDevIndexList* GetDevIndexList() override { return &service.List(); }
    Service service{{"usb-nvme"}};
  };

  // Each call makes another object of the plug-in and wires it to the same host, so answers of
  // several objects arrive in one place.
  Loaded<IFeatCommonObj> Load() {
    auto feature = LoadObject<int (*)(IFeatCommonObj**)>("DRIVEFEAT", "CreateNewObject");
    host_.Wire(*feature);
    return feature;
  }
  // What is said next.
  Json::Value Heard() {
    // Several messages may arrive in one look. They are queued in heard_, and each call of Heard
    // gives out one, in the order of their arrival.
    const auto hears = [&] {
      for (const auto& message : host_.Heard()) heard_.push_back(message.json);
      return !heard_.empty();
    };
    // If nothing comes in time, the word itself is returned, so a comparison with an expected
    // answer fails instead of hanging.
    if (!Await(hears)) return "nothing";
    const std::string json = heard_.front();
    heard_.pop_front();
    return ParseJson(json).value_or(json);
  }
  Json::Value Ask(const std::string& command) {
    feature_->ProcessCmd(command.c_str());
    return Heard();
  }
  // The password is encrypted first and then encoded as Base64, because the cipher's bytes
  // couldn't stand in a JSON string.
  static std::string RenameOf(unsigned drive) {
    const std::string password = kPassword;
    std::string encoded;
    tp_encoder::Base64Encode(encoded, tp_cipher::Encryption({password.begin(), password.end()}));
    return R"({"DD_CMD_TYPE":8,"name":"Ada","usePassword":true,"DD_DISK_INDEX":)" +
           std::to_string(drive) + R"(,"d":")" + encoded + "\"}";
  }

  // host_ has to be declared before feature_: Load uses it while feature_ is being initialised,
  // and it must still be there when the plug-in goes.
  Host host_;
  std::deque<std::string> heard_;
  Loaded<IFeatCommonObj> feature_ = Load();
};

TEST_F(DriveFeature, RenamesADriveWithItsPassword) {
  control::Run({"drive", "usb-nvme", "mode=3", "password=" + std::string(kPassword)});
  EXPECT_EQ(Ask(RenameOf(host_.service.PlaceOf("usb-nvme")))["ERR_TYPE"], 0);
  // The name is read back from the drive through a new object, so the test doesn't rely on the
  // plug-in's own word.
  const Portable drive = Ready(host_.service.Make<ISIL_PortableSSD>("usb-nvme"));
  EXPECT_STREQ(drive->GetMasterUserName(), "Ada");
}

#ifdef WATCHES_FREED_MEMORY
// There is no such drive: drives of the modelled Mac would keep the password.
TEST_F(DriveFeature, KeepsNoPasswordInMemory) {
  // The command is made before the watch begins, since RenameOf itself frees copies of the
  // password in the clear.
  const std::string command = RenameOf(99);
  const FreedMemory freed(kPassword);
  EXPECT_EQ(Ask(command)["ERR_TYPE"], 1);
  EXPECT_EQ(freed.Traces(), 0);
}
#endif

// The texts fail in different ways: no JSON, no type, a type that is a string or unknown, and
// commands that lack a usable drive or a password. The answer is the same for each, and none may
// leave a mark.
TEST_F(DriveFeature, RefusesWhatIsNoCommand) {
  for (const char* command :
       {"", "{}", R"({"DD_CMD_TYPE":"1"})", R"({"DD_CMD_TYPE":9})", R"({"DD_CMD_TYPE":3})",
        R"({"DD_CMD_TYPE":3,"DD_DISK_INDEX":255})", R"({"DD_CMD_TYPE":8,"name":"Ada"})"}) {
    EXPECT_EQ(Ask(command), ParseJson(R"({"IS_NEED_UPDATE":false,"RESP_TYPE":9})")) << command;
    EXPECT_EQ(host_.marks, 0);
  }
}

TEST_F(DriveFeature, ADriveWithoutRecordsIsAnsweredAllTheSame) {
  // Values that aren't known have their own numbers here, 3 and 65535, so a temperature of 0 can't
  // be mistaken for a reading.
  const Json::Value details = Ask(R"({"DD_CMD_TYPE":1,"DD_DISK_INDEX":258})")["BASIC_DISKINFO"];
  EXPECT_EQ(details["HEALTH_STATUS"], 3);
  EXPECT_EQ(details["TEMPERATURE"], 65535);
  EXPECT_EQ(details["MODEL"], "");
  EXPECT_EQ(details["PARTITION_VOLUME_MAP"], Json::Value());
}

// The object that was made last hears of all scans, also of the other one's.
TEST_F(DriveFeature, AScanEndsForTheObjectThatIsThere) {
  const char kScan[] = R"({"DD_CMD_TYPE":5,"DD_DRIVE_LETTER":"disk1s6"})";
  // Both objects are wired to the same host. The scan is ordered from the first one while the
  // second is there, and its start (5) and end (6) must both be heard.
  auto second = Load();
  EXPECT_EQ(Ask(kScan)["RESP_TYPE"], 5);
  EXPECT_EQ(Heard()["RESP_TYPE"], 6);
  second = {};
  EXPECT_EQ(Ask(kScan)["RESP_TYPE"], 5);
  // The object goes right after its scan has started. The host is then asked directly, without
  // waiting, and must have no message of the scan's end.
  feature_ = {};
  EXPECT_TRUE(host_.Heard().empty());
}

}  // namespace
