// The over-provisioning feature on the real feature module manager, with a logic that a test plays.

#include <thread>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"
#include "tests/support/feature_modules.h"
#include "tests/support/service.h"

namespace {

// Checks the over-provisioning feature against a played logic whose partitions and results are
// known. The fixture puts a link to that logic where the real library would be, scans the drives
// and only then loads the feature. Commands carry a number and a body that is itself JSON in a
// string; Next waits for the answers one by one and reads their bodies the same way. The tests
// cover the figures shown, refusals, and runs on two drives at once.
class OverProvisioning : public Modules {
 protected:
  OverProvisioning() : Modules({"sata", "usb-sata"}) {
    const fs::path logic = folder / "libPROVLOGIC.dylib";
    fs::remove(logic);
    // Found from the test program's own place, so it does not depend on the working directory. An
    // existing file has to be removed first, as create_symlink does not replace one.
    fs::create_symlink(
        fs::read_symlink("/proc/self/exe").parent_path() / "../played/libplayed-provlogic.dylib",
        logic);
    StartDesktopApplication();
    EXPECT_EQ(modules->LoadZOR(), 1);
    modules->ScanDevices(false);
    drive = IndexOf("usb-sata");
    other = IndexOf("sata");
    EXPECT_EQ(modules->LoadModule(kNumber, "PROVFEAT"), 1);
  }

  int IndexOf(const std::string& name) const {
    return static_cast<int>(PlaceOf(*modules->GetDevIndexList(), name));
  }
  void Send(const std::string& command) {
    EXPECT_EQ(modules->SendP2FMessage(kId, command.c_str()), 1);
  }
  void Send(int command, const std::string& body) {
    Json::Value message;
    message["OVGP_MSG_ID"] = command;
    // The body goes in as text, not as a nested object; an object in its place is refused, as a
    // test below shows.
    message["OVGP_BODY"] = body;
    Send(JsonText(message));
  }

  void Send(int command, int index, int size = 0) {
    Json::Value body;
    body["DISKINDEX"] = index;
    body["OVG_SIZE"] = size;
    Send(command, JsonText(body));
  }

  // The next answer, with its body read.
  Json::Value Next() {
    // The place moves on with each call, even when no answer comes, so answers are read in the
    // order of arrival and never twice.
    const size_t place = heard++;
    // A text equals none of the expected answers, so a missing one fails the comparison.
    if (!Await([&] { return received[kId].size() > place; })) return "nothing";
    const std::lock_guard lock(mutex);
    Json::Value answer = *ParseJson(received[kId][place]);
    answer["OVGF_BODY"] = *ParseJson(answer["OVGF_BODY"].asString());
    return answer;
  }

  static constexpr const char* kId = product::FeatureId("OVG");
  static constexpr int kNumber = product::FindFeature("OVG")->number;
  int drive = 0, other = 0;  // indexes
  size_t heard = 0;
};

// What a refused command gets: index 255, physical number -1 and message id 1, whatever was asked.
const char kDefault[] = R"({
  "OVGF_BODY": {"CUR_OVG_PERC": 0, "CUR_OVG_SIZE": 0, "DISK_SIZE": 0, "EXCEPT_TARGET_SIZE": 0,
                "MAX_OVG_PERC": 0, "MIN_OVG_PERC": 0, "MODE": 0, "PART": null, "RESULT": 0},
  "OVGF_DEVICE_INDEX": 255, "OVGF_IS_ANY_ONE_VOLUME_LOCKED": false, "OVGF_IS_DRIVE_LOCKED": false,
  "OVGF_MSG_ID": 1, "OVGF_PHYSICAL_NUMBER": -1})";

}  // namespace

TEST_F(OverProvisioning, ShowsHowADriveIsDivided) {
  Send(1, drive);
  // The figures follow from the played partitions: 500 unallocated and 500 free make 1000 of 3000,
  // or 33 percent. Texts are lists of UTF-8 byte values, so the label of three Cyrillic letters
  // takes six, and an empty label is null.
  Json::Value expected = *ParseJson(R"({
    "OVGF_BODY": {
      "DISK_SIZE": 3000, "CUR_OVG_SIZE": 1000, "EXCEPT_TARGET_SIZE": 500,
      "CUR_OVG_PERC": 33, "MIN_OVG_PERC": 18, "MAX_OVG_PERC": 50, "RESULT": 1, "MODE": 50,
      "PART": [
        {"PART_INDEX": 0, "START_OFFSET": 0, "PART_LENGTH": 2000, "PART_TYPE": [78,84,70,83],
         "DRIVE_PATH": null, "DRIVE_LABEL": [208,148,208,190,208,188], "IS_EXTENDED": 0,
         "IS_TARGET": 0},
        {"PART_INDEX": 1, "START_OFFSET": 2000, "PART_LENGTH": 500,
         "PART_TYPE": [85,110,97,108,108,111,99,97,116,101,100], "DRIVE_PATH": null,
         "DRIVE_LABEL": null, "IS_EXTENDED": 0, "IS_TARGET": 0},
        {"PART_INDEX": 2, "START_OFFSET": 2500, "PART_LENGTH": 500, "PART_TYPE": [70,114,101,101],
         "DRIVE_PATH": null, "DRIVE_LABEL": null, "IS_EXTENDED": 0, "IS_TARGET": 1}]},
    "OVGF_IS_ANY_ONE_VOLUME_LOCKED": false, "OVGF_IS_DRIVE_LOCKED": false, "OVGF_MSG_ID": 1,
    "OVGF_PHYSICAL_NUMBER": 3})");
  // The index depends on the scan, so it is filled in here.
  expected["OVGF_DEVICE_INDEX"] = drive;
  EXPECT_EQ(Next(), expected);
}

// No user interface waits for ever.
TEST_F(OverProvisioning, AnswersWhateverHappens) {
  const Json::Value refused = *ParseJson(kDefault);
  for (const char* command : {"no JSON", "[]", "{}", R"({"OVGP_MSG_ID":1,"OVGP_BODY":"no JSON"})",
                              R"({"OVGP_MSG_ID":1,"OVGP_BODY":{"DISKINDEX":1}})",
                              R"({"OVGP_MSG_ID":9,"OVGP_BODY":""})", R"({"OVGP_MSG_ID":4})"}) {
    Send(command);
    EXPECT_EQ(Next(), refused) << command;
  }
  // What would change another drive.
  for (int command : {2, 3}) {
    // Cut to eight bits, 256 would be drive 0 and -1 would be 255. Commands that change a drive
    // must refuse such numbers, while command 1 accepts them, as the run with 256 + drive shows.
    for (const char* body : {"{}", R"({"DISKINDEX":255})", R"({"DISKINDEX":256})",
                             R"({"DISKINDEX":-1})", R"({"DISKINDEX":"1"})"}) {
      Send(command, body);
      EXPECT_EQ(Next(), refused) << command << " " << body;
    }
  }

  // `asked` is the index sent and `index` the one answered. Even a run that throws or finds no
  // drive is answered, with result 0 and the mode of its command.
  const struct {
    int command;
    int asked, index;
    int mode, result;
  } kRuns[] = {{5, drive, drive, 200, 0},       // throws
               {1, 77, 77, 50, 0},              // no such drive
               {1, 256 + drive, drive, 50, 1},  // whoever only asks may do so
               {3, drive, drive, 150, -17}};    // what the logic says
  for (const auto& row : kRuns) {
    Send(row.command, row.asked);
    const Json::Value answer = Next();
    EXPECT_EQ(answer["OVGF_DEVICE_INDEX"], row.index) << answer;
    EXPECT_EQ(answer["OVGF_BODY"]["MODE"], row.mode) << answer;
    EXPECT_EQ(answer["OVGF_BODY"]["RESULT"], row.result) << answer;
  }

  Macctl("detach usb-sata");  // its record stays, and its number is free for another one
  for (int command : {1, 2}) {
    // The played logic would grant a change of size 1 at once, so the 0 can only come from the
    // missing drive.
    Send(command, drive, 1);
    EXPECT_EQ(Next()["OVGF_BODY"]["RESULT"], 0) << command;
  }
}

// And nothing is freed under a run, neither by a command nor at the end.
TEST_F(OverProvisioning, RunsDrivesSideBySideAndKeepsNobodyWaiting) {
  const Json::Value refused = *ParseJson(kDefault);
  // A change of size 2 waits in the logic until two are under way, so this run stays open and
  // keeps the drive busy.
  Send(2, drive, 2);
  for (int command : {1, 2, 3, 4}) {
    Send(command, drive, 2);
    // Refused at once rather than queued behind the open run.
    EXPECT_EQ(Next(), refused) << command;
  }
  // The second change lets both succeed. Were drives served one after the other, the first would
  // wait in vain and fail.
  Send(2, other, 2);
  // Either run may finish first, so only what both answers share is compared.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Next()["OVGF_BODY"]["RESULT"], 1);

  for (int index : {drive, other}) Send(3, index);
  // Clearing takes 300 ms in the played logic, so after 100 ms both runs should have started and
  // neither be done when the module is unloaded.
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_EQ(modules->UnloadModule(kNumber), 1);
  // Both answers must still arrive, though the module was told to unload in the middle of the
  // runs.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Next()["OVGF_BODY"]["MODE"], 150);
}
