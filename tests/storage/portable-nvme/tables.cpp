// What the operations leave in the drive's own tables, by which it protects its owner's data.

#include "mac/drives/usb_nvme_security.h"
#include "portable.h"

namespace {

namespace tcg = mac::drives::tcg;

// All that protects the drive, but the credentials: "object.column is value".
std::vector<std::string> Cells(const tcg::Tables& tables) {
  // The cells come in the order of AllRights, so two lists can be compared place by place, and a
  // mismatch names the object and column in hex.
  std::vector<std::string> cells;
  for (const tcg::Right& right : tcg::AllRights()) {
    // Passwords differ from drive to drive, so they are left out. The expected tables can then be
    // made without knowing them.
    const bool isCredential = right.content == tcg::Content::Text && right.column == tcg::kPassword;
    // Says nothing while there is no password.
    const bool isIdle = right.object == tcg::kMbr && right.column == tcg::kMbrDone &&
                        tables.Number(tcg::kMbr, tcg::kMbrEnabled) == 0;
    if (isCredential || isIdle) continue;
    std::ostringstream cell;
    cell << std::hex << right.object << "." << right.column << " is "
         << tables.Number(right.object, right.column) << tables.Text(right.object, right.column);
    cells.push_back(cell.str());
  }
  return cells;
}

TEST(Tables, AreThoseOfADriveInThisMode) {
  const std::string drive = "usb-nvme", password = "a password";
  const ServiceOn mac({drive});
  Macctl("drive " + drive + " mode=0");
  // One drive goes through these in order, and each starts from the tables that the one before
  // left: mode 0, then 1, 3, 4, 3 and 2.
  const struct {
    const char* name;
    int mode;
    std::function<int(ISIL_PortableSSD&)> run;
  } operations[] = {
      {"first use", 1, [](auto& portable) { return portable.InitTCGDevice(); }},
      {"password set", 3, [&](auto& portable) { return portable.SetPassword(password); }},
      {"locked", 4, [&](auto& portable) { return portable.Lock(password); }},
      {"unlocked", 3, [&](auto& portable) { return portable.Unlock(password); }},
      {"password removed", 2, [&](auto& portable) { return portable.DeletePassword(password); }},
  };
  for (const auto& operation : operations) {
    const Portable portable = Found(drive);
    ASSERT_EQ(portable->Init(false), 1);
    // Stops the test on a failure, because the later operations need this one's result.
    ASSERT_EQ(operation.run(*portable), 1) << operation.name;
    // Read from the drive itself rather than asked of the portable object, whose view of the mode
    // could be right while a cell is wrong.
    const tcg::Tables tables = mac::drives::TablesOf(mac::drives::Drive(drive));
    EXPECT_THAT(Cells(tables),
                testing::ElementsAreArray(Cells(tcg::TablesInMode({operation.mode, "", "", ""}))))
        << operation.name;
  }
}

}  // namespace
