// Every fault of these drives, switched on once.

#include "host.h"

using namespace host;
using namespace drives::tcg;

namespace {

const std::string kDrive = "usb-nvme-finger", kBolt = "thunderbolt", kInternal = "system";

std::string Health() {
  Bytes log(512);
  const std::string status = Nvme(kInternal, {0x02, 2}, log, 2);
  return status + (log[3] ? " with data" : "");
}
std::string Inquiry() { return In(kDrive, "120000006000"_b, 96).outcome; }

int StartStatus() {
  Tcg tcg(kDrive);
  const int status = tcg.Start(kLockingSp);
  SecurityOut(kDrive, 2, 0x1001, "1001000000000002"_b);
  return status;
}

std::string Readable(Id object, std::uint64_t column) {
  Tcg tcg(kDrive);
  tcg.Start(kAdminSp);
  const bool readable = tcg.Get(object, column).has_value();
  tcg.End();
  return readable ? "readable" : "hidden";
}

std::string FingerStatus() {
  SecurityOut(kDrive, 0xF0, 1, Bytes(4));
  SecurityIn(kDrive, 0xF0, 3, 4);
  SecurityIn(kDrive, 0xF0, 3, 4);
  return std::to_string(SecurityIn(kDrive, 0xF0, 3, 4).data[0]);
}

std::string WindowBusy() {
  drives::PciWrite(kBolt, drives::Pci::Controller, 0xC20, 0x82);
  std::uint32_t left = 0;
  for (int i = 0; i < 5; ++i) left = drives::PciRead(kBolt, drives::Pci::Controller, 0xC20);
  return left ? "busy" : "done";
}

}  // namespace

TEST(Faults, HitOnceAndAreGone) {
  control::TestMachine mac({kInternal, kDrive, kBolt});
  const struct {
    std::vector<std::string> words;
    std::function<std::string()> look;
    std::string spoiled, sound;
  } kFaults[] = {
      {{"drive.scsi", "key=3", "asc=0x11"}, Inquiry, "3/11/00", "good"},
      {{"drive.nvme", "type=2", "code=0x81"}, Health, "2/81", "0/00 with data"},
      {{"drive.nvme", "type=2", "code=0x81", "done=1", "match=02"},
       Health,
       "2/81 with data",
       "0/00 with data"},
      {{"drive.tcg", "code=0x3F"}, [] { return std::to_string(StartStatus()); }, "63", "0"},
      {{"drive.tcg", "answer=none"}, [] { return std::to_string(StartStatus()); }, "-1", "0"},
      {{"drive.tcg", "answer=cut"}, [] { return std::to_string(StartStatus()); }, "-1", "0"},
      {{"drive.tcg", "answer=long"}, [] { return std::to_string(StartStatus()); }, "-1", "0"},
      {{"drive.tcg", "answer=nostatus"}, [] { return std::to_string(StartStatus()); }, "-1", "0"},
      {{"drive.hide", "what=msid"},
       [] { return Readable(kMsidPassword, kPassword); },
       "hidden",
       "readable"},
      {{"drive.hide", "what=lifecycle"},
       [] { return Readable(kLockingSp, kLifeCycle); },
       "hidden",
       "readable"},
      {{"drive.hide", "what=opal"},
       [] { return std::to_string(SecurityIn(kDrive, 1, 1, 512).data[3]); },
       "60",
       "80"},
      {{"drive.finger", "values=6,7,10"}, FingerStatus, "10", "8"},
      {{"drive.thunderbolt", "stuck=1"}, WindowBusy, "busy", "done"},
  };
  for (const auto& fault : kFaults) {
    std::vector<std::string> command = {"fault"};
    command.insert(command.end(), fault.words.begin(), fault.words.end());
    control::Run(command);
    EXPECT_EQ(fault.look(), fault.spoiled) << fault.words[0] << ' ' << fault.words[1];
    EXPECT_EQ(fault.look(), fault.sound) << fault.words[0] << ' ' << fault.words[1];
  }
}

// The marks of sessions and transactions are answered without values and status.
TEST(Faults, AnswersAreSpoiledOnlyInWhatTheyHave) {
  control::TestMachine mac({kDrive});
  for (const std::string spoiled : {"answer=cut", "answer=nostatus"}) {
    Tcg tcg(kDrive);
    ASSERT_EQ(tcg.Start(kLockingSp), 0);
    Macctl("fault drive.tcg " + spoiled);
    EXPECT_TRUE(tcg.End());
    EXPECT_EQ(tcg.Start(kLockingSp), Tcg::kSilent) << spoiled;
    EXPECT_EQ(tcg.Start(kLockingSp), 0) << spoiled;
    EXPECT_TRUE(tcg.End());
  }
}
