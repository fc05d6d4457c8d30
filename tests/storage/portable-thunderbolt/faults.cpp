// Whatever goes wrong, and at whichever command: a password is set or removed, with the answer
// "done", or the drive is as it was, with a failure.

#include "portable.h"

namespace {

constexpr char kPassword[] = "a password";

struct Change {
  const char* name;
  const char* mode;  // of the drive before
  int (ISIL_PortableSSD::*run)(const std::string&);
};
const Change kChanges[] = {{"SetPassword", "mode=2", &ISIL_PortableSSD::SetPassword},
                           {"DeletePassword", "mode=3", &ISIL_PortableSSD::DeletePassword}};
void PrintTo(const Change& change, std::ostream* out) { *out << change.name; }

struct Trouble {
  const char* name;
  std::vector<std::string> fault;
  bool done = false;      // the command is carried out all the same: nobody can tell
  bool ofTheKey = false;  // strikes the first command only
};
const Trouble kTroubles[] = {
    {"Refused", {"drive.nvme", kDrive, "type=1", "code=0x82"}},
    {"RefusedButDone", {"drive.nvme", kDrive, "type=0", "code=6", "done=1"}, true},
    {"TooSlow", {"drive.slow", kDrive, "seconds=1000000"}, true},
    {"Stuck", {"drive.thunderbolt", kDrive, "stuck=1"}, true},
    {"Unplugged", {"drive.gone", kDrive}, true},
    {"UnpluggedBefore", {"drive.gone", kDrive, "before=1"}},
    {"ModulusZero", {"drive.thunderbolt", kDrive, "modulus=zero"}, false, true},
    {"ModulusEven", {"drive.thunderbolt", kDrive, "modulus=even"}, false, true},
};
void PrintTo(const Trouble& trouble, std::ostream* out) { *out << trouble.name; }

// As the next power-up finds it: whether there is a password, and the right one.
bool HasPassword(ThunderboltService& service) {
  Macctl("fault off");
  if (service.Object()) Macctl("detach " + kDrive);
  Macctl("attach " + kDrive);
  const Portable portable = service.Opened();
  if (portable->GetMode() == ISIL_PortableSSD::eMode_SecurityOff) return false;
  EXPECT_EQ(portable->ValidatePassword(kPassword), 1);
  return true;
}

class Faults : public testing::TestWithParam<std::tuple<Trouble, Change>> {};

TEST_P(Faults, ChangeThePasswordOrLeaveItAsItIs) {
  const auto& [trouble, change] = GetParam();
  ThunderboltService service;
  control::SetClockSpeed(1000);  // for time-outs
  // Two commands: the first asks for key and challenge, the second makes the change.
  for (int at = 0; at < 3; ++at) {
    SCOPED_TRACE("at " + std::to_string(at));
    Set({change.mode, "password=" + std::string(kPassword)});
    const Portable portable = service.Opened();
    const bool before = portable->GetMode() != ISIL_PortableSSD::eMode_SecurityOff;
    Fault(trouble.fault, {"skip=" + std::to_string(at)});
    const int result = (portable.get()->*change.run)(kPassword);
    const bool struck = Macctl("show faults").size() == 0;
    const bool changed = HasPassword(service) != before;
    EXPECT_EQ(struck, at == 0 || (at == 1 && !trouble.ofTheKey));
    EXPECT_EQ(result == 1, !struck);
    EXPECT_EQ(changed, !struck || (at == 1 && trouble.done));
  }
}
INSTANTIATE_TEST_SUITE_P(
    Of, Faults, testing::Combine(testing::ValuesIn(kTroubles), testing::ValuesIn(kChanges)),
    [](const auto& test) {
      return std::string(std::get<1>(test.param).name) + std::get<0>(test.param).name;
    });

// Whoever asked may then look whether the drive has taken the new password.
TEST(ChangePassword, TellsALostAnswerFromARefusal) {
  const struct {
    std::vector<std::string> fault;
    int result;
  } cases[] = {{{"drive.nvme", kDrive, "type=1", "code=0x82"}, ISIL_PortableSSD::eResult_Failed},
               {{"drive.gone", kDrive}, ISIL_PortableSSD::eResult_Unclear}};
  ThunderboltService service;
  Set({"mode=3", "password=" + std::string(kPassword)});
  for (const auto& c : cases) {
    const Portable portable = service.Opened();
    Fault(c.fault, {"skip=1"});
    EXPECT_EQ(portable->ChangePassword(kPassword, "another"), c.result) << c.fault[0];
  }
}

}  // namespace
