// An image for the secure area: 3 MiB in chunks, and what becomes of it when one is refused.

#include "portable.h"

namespace {

const std::string kDrive = "usb-nvme";

TEST(SecureArea, IsValidOnlyWhenTheDriveTookEveryPart) {
  const ServiceOn mac({kDrive});
  const struct {
    const char* name;
    std::vector<std::string> fault;
  } cases[] = {
      {"begin", {"match=B5FD0003"}},
      {"first chunk", {"match=B5FD0004"}},
      {"last chunk", {"match=B5FD0004", "skip=95"}},
      {"end", {"match=B5FD0003", "skip=1"}},
      {"finish", {"match=B5FD0003", "skip=2"}},
  };
  for (const auto& c : cases) {
    for (const char* refusal : {"key=5", "status=8"}) {  // the second says nothing else
      SCOPED_TRACE(c.name + std::string(", ") + refusal);
      Macctl("drive " + kDrive + " mode=2 area=7");
      ASSERT_EQ(Opened(kDrive)->GetSAreaVersion(), 7u);
      Fault({"drive.scsi", kDrive, refusal}, c.fault);
      EXPECT_EQ(WriteImage(*Opened(kDrive)), 2);
      EXPECT_FALSE(Opened(kDrive)->IsShadowImageValid());
    }
  }
  EXPECT_EQ(WriteImage(*Opened(kDrive)), 1);
  EXPECT_TRUE(Opened(kDrive)->IsShadowImageValid());
  EXPECT_EQ(Opened(kDrive)->GetSAreaVersion(), kImageVersion);
}

// The drive has the whole image by then. Whether the record that says so was written is our word.
TEST(SecureArea, IsNotFinishedWithoutItsRecord) {
  const ServiceOn mac({kDrive});
  Bytes version = {'V', 0, 0, 0, 8, 0, 0, 'V'}, trailer;
  const std::vector<std::vector<std::string>> faults = {
      {"drive.hide", kDrive, "what=msid"},
      {"drive.tcg", kDrive, "code=1", "match=F8", "skip=4"},  // the second write to the record
      {"drive.tcg", kDrive, "code=1", "match=FC"},
  };
  for (const auto& fault : faults) {
    const Portable portable = Opened(kDrive);
    ASSERT_EQ(portable->ShadowAreaBegin(0, true), 1);
    ASSERT_EQ(portable->ShadowAreaEnd(), 1);
    Fault(fault);
    EXPECT_EQ(portable->ShadowAreaFinish(version, trailer), 2) << fault.back();
    EXPECT_EQ(Macctl("show faults").size(), 0u) << fault.back();
  }
}

TEST(SecureArea, OfADriveWithAPasswordStaysAsItIs) {
  const ServiceOn mac({kDrive});
  control::Run({"drive", kDrive, "mode=3", "password=a password", "area=7"});
  EXPECT_EQ(WriteImage(*Opened(kDrive)), 2);
  EXPECT_TRUE(Opened(kDrive)->IsShadowImageValid());
}

TEST(SecureArea, TooLongATrailerSendsNothing) {
  const ServiceOn mac({kDrive});
  const Portable portable = Opened(kDrive);
  const size_t sent = SentTo(kDrive).size();
  Bytes version(8), longVersion(9), trailer(258), longTrailer(259);
  EXPECT_EQ(portable->ShadowAreaFinish(longVersion, trailer), 2);
  EXPECT_EQ(portable->ShadowAreaFinish(version, longTrailer), 2);
  EXPECT_EQ(SentTo(kDrive).size(), sent);
}

}  // namespace
