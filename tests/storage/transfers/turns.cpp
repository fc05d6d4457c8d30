// Turns at a drive, for requests that take several commands.

#include <future>

#include "tests/support/transfers.h"

namespace {

using std::chrono_literals::operator""ms;

std::future<Owned<IDriveTurn>> Asked(const std::string& path) {
  return std::async(std::launch::async,
                    [path] { return Owned<IDriveTurn>(Ata(path)->TakeTurn()); });
}
bool IsWaiting(const std::future<Owned<IDriveTurn>>& turn) {
  return turn.wait_for(200ms) == std::future_status::timeout;
}

// Whatever else the text says of the drive.
constexpr char kDrive[] = "entry_id:7,disk_num:4", kSameDrive[] = "parent_id:6,entry_id:7";

TEST(DriveTurn, LastsUntilItsThreadHasReleasedAllThatItTook) {
  const control::TestMachine machine;
  Owned<IDriveTurn> turn(Ata(kDrive)->TakeTurn());
  Owned<IDriveTurn> part(Scsi(AtaDevIndexDetail::PT_SNT, kSameDrive)->TakeTurn());
  ASSERT_TRUE(turn && part);
  auto other = Asked(kSameDrive);
  EXPECT_TRUE(Asked("entry_id:8").get()) << "another drive";
  turn.reset();
  EXPECT_TRUE(IsWaiting(other));
  part.reset();
  EXPECT_TRUE(other.get());
}

}  // namespace
