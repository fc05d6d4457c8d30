// Whatever goes wrong, and at whichever command: a password is set or removed, and the drive
// locked, as a whole, with the answer "done", or not at all, with a failure.

#include "mac/drives/usb_nvme_security.h"
#include "portable.h"

namespace {

const std::string kDrive = "usb-nvme";
constexpr char kPassword[] = "a password";

// One operation under test, with the mode the drive must be in beforehand. The three methods share
// a signature, so one test can call each of them through the pointer.
struct Change {
  const char* name;
  const char* mode;  // of the drive before
  int (ISIL_PortableSSD::*run)(const std::string&);
};
const Change kSet = {"SetPassword", "mode=2", &ISIL_PortableSSD::SetPassword},
             kDelete = {"DeletePassword", "mode=3", &ISIL_PortableSSD::DeletePassword},
             kLock = {"Lock", "mode=3", &ISIL_PortableSSD::Lock};
// GoogleTest finds this by the argument's type; without it a failing test would show the struct as
// raw bytes.
void PrintTo(const Change& change, std::ostream* out) { *out << change.name; }

// All that the drive keeps, as the next power-up finds it: an open transaction is undone then.
mac::Value StateAfterPowerUp() {
  // Faults go off first, so that none strikes the power cycle itself. A drive that a fault has
  // already unplugged cannot be detached again, only attached.
  Macctl("fault off");
  const mac::drives::Drive found(kDrive);
  if (found.Here()) Macctl("detach " + kDrive);
  Macctl("attach " + kDrive);
  return mac::drives::TablesOf(mac::drives::Drive(kDrive)).cells();
}

// Sets mode and password anew for each run, since the run before may have changed them or
// unplugged the drive.
Portable Before(const Change& change) {
  control::Run({"drive", kDrive, change.mode, "password=" + std::string(kPassword)});
  return Opened(kDrive);
}

// Where in the commands the change is decided: the packet that commits it. The third packet without
// a method call; those before it end the first session and begin the transaction.
struct Decision {
  // Two counts of the same place, each starting at 0: command counts all blocks, packet only those
  // beginning with B501. Take the blocks other, B501 call, mark, mark, B501 call, mark: the third
  // mark is at command 5 and packet 4.
  size_t command = 0, packet = 0;
};
Decision DecisionIn(const std::vector<std::string>& commands) {
  Decision at;
  for (int marks = 0; at.command < commands.size(); ++at.command) {
    const std::string& block = commands[at.command];
    if (block.compare(0, 4, "B501") != 0) continue;
    if (block == "B501100100000000003C0000" && ++marks == 3) return at;
    ++at.packet;
  }
  ADD_FAILURE() << "no commit";
  return at;
}

struct Trouble {
  const char* name;
  std::vector<std::string> fault;
  bool atPackets = false;  // strikes packets, not commands
};
void PrintTo(const Trouble& trouble, std::ostream* out) { *out << trouble.name; }

class Faults : public testing::TestWithParam<std::tuple<Trouble, Change>> {};

TEST_P(Faults, ChangeThePasswordAsAWholeOrNotAtAll) {
  const auto& [trouble, change] = GetParam();
  const ServiceOn mac({kDrive});
  control::SetClockSpeed(1000);  // for time-outs

  // A run without faults comes first, for reference: it yields the state before, the state after
  // and the place of the commit. The drive is prepared a second time because reading the state
  // cuts its power.
  Before(change);
  const mac::Value before = StateAfterPowerUp();
  Portable portable = Before(change);
  const auto sent = static_cast<ptrdiff_t>(SentTo(kDrive).size());
  ASSERT_EQ((portable.get()->*change.run)(kPassword), 1);
  std::vector<std::string> commands = SentTo(kDrive);
  // Drops what the preparation sent, so that positions count from the start of the change, as skip
  // does below.
  commands.erase(commands.begin(), commands.begin() + sent);
  const Decision decision = DecisionIn(commands);
  const mac::Value after = StateAfterPowerUp();
  // If the two were equal, the comparisons below would prove nothing.
  ASSERT_NE(before, after);

  size_t failures = 0;
  // Each round lets the fault pass one more command or packet before it strikes. Once skip exceeds
  // what the change sends, the fault stays unmet and the loop ends.
  for (size_t at = 0;; ++at) {
    SCOPED_TRACE("at " + std::to_string(at));
    portable = Before(change);
    Fault(trouble.fault, {"skip=" + std::to_string(at)});
    const int result = (portable.get()->*change.run)(kPassword);
    // Must be asked before the state is read, because that switches faults off and would empty the
    // list.
    const bool struck = Macctl("show faults").size() == 0;
    const mac::Value state = StateAfterPowerUp();
    if (!struck) {  // that was the last command
      EXPECT_EQ(result, 1);
      break;
    }
    if (result == 1) {
      EXPECT_TRUE(state == after);
      continue;
    }
    ++failures;
    // A failure may leave the change in place only around the commit. The command after it counts
    // too, since the commit has been sent by then. With the commit at command 12, rounds 12 and 13
    // may end in either state, but round 11 only in the old one.
    const bool deciding = trouble.atPackets ? at == decision.packet
                                            : at == decision.command || at == decision.command + 1;
    EXPECT_TRUE(state == before || (deciding && state == after));
  }
  // Makes sure that the fault did cause failures, so that the loop has tested something.
  EXPECT_GT(failures, 0u);
}

// With done=1 the drive carries out what it then reports as failed or answers too late, so the
// change can be in place although the caller hears of a failure.
const Trouble kTroubles[] = {
    {"Refused", {"drive.scsi", kDrive, "key=5", "asc=0x24"}},
    {"RefusedButDone", {"drive.scsi", kDrive, "key=5", "asc=0x24", "done=1"}},
    {"RefusedWithoutSense", {"drive.scsi", kDrive, "sense=none"}},
    {"Busy", {"drive.scsi", kDrive, "status=8"}},
    {"TooSlow", {"drive.slow", kDrive, "seconds=40"}},
    {"TooSlowButDone", {"drive.slow", kDrive, "seconds=40", "done=1"}},
    {"Unplugged", {"drive.gone", kDrive}},
    {"UnpluggedBefore", {"drive.gone", kDrive, "before=1"}},
    {"NotAuthorized", {"drive.tcg", kDrive, "code=1"}, true},
    {"FailedButDone", {"drive.tcg", kDrive, "code=0x3F", "done=1"}, true},
    {"NoAnswer", {"drive.tcg", kDrive, "answer=none"}, true},
    {"NoAnswerButDone", {"drive.tcg", kDrive, "answer=none", "done=1"}, true},
    {"LongAnswer", {"drive.tcg", kDrive, "answer=long"}, true},
    {"CutAnswer", {"drive.tcg", kDrive, "answer=cut", "match=F8"}, true},
    {"NoStatus", {"drive.tcg", kDrive, "answer=nostatus", "match=F8"}, true},
    {"TransactionNotBegun", {"drive.tcg", kDrive, "code=0", "match=FB"}, true},
    {"CommitNotConfirmed", {"drive.tcg", kDrive, "code=0", "match=FC"}, true},
};
// Kept out of the table because Lock does not read it: there the fault would never be met, and the
// count of failures would stay 0.
const Trouble kHidden = {"MsidHidden", {"drive.hide", kDrive, "what=msid"}, true};

// Gives names such as SetPasswordBusy. GoogleTest wants them unique and made of letters, digits
// and underscores.
std::string NameOf(const testing::TestParamInfo<std::tuple<Trouble, Change>>& test) {
  return std::string(std::get<1>(test.param).name) + std::get<0>(test.param).name;
}
INSTANTIATE_TEST_SUITE_P(Of, Faults,
                         testing::Combine(testing::ValuesIn(kTroubles),
                                          testing::Values(kSet, kDelete, kLock)),
                         NameOf);
INSTANTIATE_TEST_SUITE_P(WhereItIsRead, Faults,
                         testing::Combine(testing::Values(kHidden), testing::Values(kSet, kDelete)),
                         NameOf);

}  // namespace
