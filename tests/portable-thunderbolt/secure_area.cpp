// An image for the secure area: 3 MiB in chunks, and what becomes of it when one is refused.

#include "portable.h"

namespace {

constexpr unsigned long kSize = 3 << 20;

// The road of an update, up to the step that fails.
int WriteImage(ISIL_PortableSSD& portable) {
  int result = portable.ShadowAreaBegin(kSize, true);
  const unsigned long step = portable.GetChunkSize();
  for (unsigned long offset = 0; result == 1 && offset < kSize; offset += step) {
    Bytes chunk(step, static_cast<unsigned char>(offset / step));
    result = portable.ShadowAreaWrite(offset, chunk);
  }
  Bytes version = {'V', 0, 1, 2, 3, 0, 0, 'V'}, trailer;
  if (result == 1) result = portable.ShadowAreaEnd();
  if (result == 1) result = portable.ShadowAreaVerify(kSize);
  return result == 1 ? portable.ShadowAreaFinish(version, trailer) : result;
}

TEST(SecureArea, IsValidOnlyWhenTheDriveTookEveryPart) {
  Service service;
  // Commands: begin; challenge and chunk 96 times; end; begin, 48 reads and end; finish.
  for (const int refused : {0, 1, 2, 193, 195, 244}) {
    Set({"mode=2", "area=7"});
    const Portable portable = service.Opened();
    ASSERT_EQ(portable->GetSAreaVersion(), 7u);
    Fault({"drive.nvme", "type=1", "code=0x82"}, {"skip=" + std::to_string(refused)});
    EXPECT_EQ(WriteImage(*portable), 2) << "command " << refused;
    EXPECT_EQ(service.Opened()->IsShadowImageValid(), refused == 0) << "command " << refused;
  }
  EXPECT_EQ(WriteImage(*service.Opened()), 1);
  EXPECT_TRUE(service.Opened()->IsShadowImageValid());
  EXPECT_EQ(service.Opened()->GetSAreaVersion(), 0x00010203u);
}

// Callers send a chunk again after a failure.
TEST(SecureArea, ChunkGrowsOnlyOnceThereIsAChallenge) {
  Service service;
  const Portable portable = service.Opened();
  ASSERT_EQ(portable->ShadowAreaBegin(kSize, true), 1);
  Bytes chunk(portable->GetChunkSize());
  Fault({"drive.nvme", "type=1", "code=0x82"});
  EXPECT_EQ(portable->ShadowAreaWrite(0, chunk), 2);
  EXPECT_EQ(chunk.size(), portable->GetChunkSize());
  EXPECT_EQ(portable->ShadowAreaWrite(0, chunk), 1);
}

TEST(SecureArea, TooLongAVersionSendsNothing) {
  Service service;
  const Portable portable = service.Opened();
  const size_t sent = CommandsSent();
  Bytes version(9), trailer;
  EXPECT_EQ(portable->ShadowAreaFinish(version, trailer), 2);
  EXPECT_EQ(CommandsSent(), sent);
}

}  // namespace
