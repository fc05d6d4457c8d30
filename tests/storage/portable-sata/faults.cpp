// Whatever goes wrong, and at whichever command: a password is set or removed, with the answer
// "done", or the drive is as it was, with a failure.

#include "portable.h"

namespace {

constexpr char kPassword[] = "a password";

struct Trouble {
  std::vector<std::string> fault;
  bool done = false;  // the command is carried out all the same: nobody can tell
};
const Trouble kTroubles[] = {
    {{"drive.ata", "error=4"}},
    {{"drive.ata", "error=0x10"}},
    {{"drive.ata", "error=4", "done=1"}, true},
    {{"drive.scsi", "key=5"}},
    {{"drive.scsi", "sense=none"}},
    {{"drive.scsi", "key=1"}},
    {{"drive.scsi", "status=8"}},
    {{"drive.slow", "seconds=1000000"}},
    {{"drive.gone"}, true},
    {{"drive.gone", "before=1"}},
};

// As the next power-up finds it.
bool HasPassword(const std::string& drive) {
  Macctl("fault off");
  if (!DiskOf(drive).empty()) Macctl("detach " + drive);
  Macctl("attach " + drive);
  return ModeOf(drive) == ISIL_PortableSSD::eMode_Locked;
}

class Faults : public testing::TestWithParam<std::string> {};

TEST_P(Faults, ChangeThePasswordOrLeaveItAsItIs) {
  const std::string drive = GetParam();
  const ServiceOn mac({drive});
  control::SetClockSpeed(1000);  // for time-outs
  for (const Trouble& trouble : kTroubles) {
    for (const bool before : {false, true}) {
      // The command that makes the change; in the log protocol a removal asks for salts first, and
      // once more where it gets none.
      const int deciding = before && Opened(drive)->GetChunkSize() == 32768 ? 1 : 0;
      for (int at = 0; at < 3; ++at) {
        SCOPED_TRACE(trouble.fault[0] + " " + trouble.fault.back() + " at " + std::to_string(at) +
                     (before ? " of removal" : ""));
        control::Run(
            {"drive", drive, before ? "mode=3" : "mode=2", "password=" + std::string(kPassword)});
        const Portable portable = Opened(drive);
        Fault({trouble.fault[0], drive, "skip=" + std::to_string(at)},
              {trouble.fault.begin() + 1, trouble.fault.end()});
        const int result =
            before ? portable->DeletePassword(kPassword) : portable->SetPassword(kPassword);
        if (at >= deciding) {
          EXPECT_EQ(result == 1, at > deciding);
        }
        EXPECT_EQ(HasPassword(drive) != before, result == 1 || (at == deciding && trouble.done));
      }
    }
  }
}

// The code selects the firmware that the drive gets.
TEST_P(Faults, ALostAnswerIsNoRbufCode) {
  const ServiceOn mac({GetParam()});
  Macctl("drive " + GetParam() + " rbuf=12345678");
  const Portable portable = Found(GetParam());
  Macctl("fault drive.scsi " + GetParam() + " sense=none skip=2");
  EXPECT_NE(portable->CheckStatus(), 1);
  EXPECT_EQ(portable->CheckStatus(), 1);
  unsigned code = 0;
  EXPECT_EQ(portable->GetRbuf(code), 1);
  EXPECT_EQ(code, 0x12345678);
}

INSTANTIATE_TEST_SUITE_P(Of, Faults, kFamilies, DriveName);

}  // namespace
