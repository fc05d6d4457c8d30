// An image for the secure area: 3 MiB in chunks, and what becomes of it when one is refused.

#include "portable.h"

namespace {

TEST(SecureArea, IsValidOnlyWhenTheDriveTookEveryPart) {
  ThunderboltService service;
  // Commands: begin; challenge and chunk 96 times; end; begin, 48 reads and end; finish.
  for (const int refused : {0, 1, 2, 193, 195, 244}) {
    Set({"mode=2", "area=7"});
    const Portable portable = service.Opened();
    ASSERT_EQ(portable->GetSAreaVersion(), 7u);
    Fault({"drive.nvme", kDrive, "type=1", "code=0x82"}, {"skip=" + std::to_string(refused)});
    EXPECT_EQ(WriteImage(*portable), 2) << "command " << refused;
    EXPECT_EQ(service.Opened()->IsShadowImageValid(), refused == 0) << "command " << refused;
  }
  EXPECT_EQ(WriteImage(*service.Opened()), 1);
  EXPECT_TRUE(service.Opened()->IsShadowImageValid());
  EXPECT_EQ(service.Opened()->GetSAreaVersion(), kImageVersion);
}

// Callers send a chunk again after a failure.
TEST(SecureArea, ChunkGrowsOnlyOnceThereIsAChallenge) {
  ThunderboltService service;
  const Portable portable = service.Opened();
  ASSERT_EQ(portable->ShadowAreaBegin(kImageSize, true), 1);
  Bytes chunk(portable->GetChunkSize());
  Macctl("fault drive.nvme " + kDrive + " type=1 code=0x82");
  EXPECT_EQ(portable->ShadowAreaWrite(0, chunk), 2);
  EXPECT_EQ(chunk.size(), portable->GetChunkSize());
  EXPECT_EQ(portable->ShadowAreaWrite(0, chunk), 1);
}

TEST(SecureArea, TooLongAVersionSendsNothing) {
  ThunderboltService service;
  const Portable portable = service.Opened();
  const size_t sent = SentTo(kDrive).size();
  Bytes version(9), trailer;
  EXPECT_EQ(portable->ShadowAreaFinish(version, trailer), 2);
  EXPECT_EQ(SentTo(kDrive).size(), sent);
}

}  // namespace
