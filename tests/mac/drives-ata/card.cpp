// Memory cards: reads that are commands.

#include "Dev/Foun/ProductData/cards.h"
#include "drives.h"
#include "mac/drives/proof.h"

namespace mac::drives {
namespace {

// The reads themselves are the message, so order matters and no other read may come between. Only
// the last sector is compared, because the answer comes with the end of the series.
bool Enter(const TestDrive& card, const std::vector<std::uint64_t>& series) {
  Bytes last;
  for (std::uint64_t sector : series) last = card.Raw(sector);
  return last == Text("ENTERED ORVENDA CARD HEALTH REPORT MODE", 512);
}

const std::vector<std::uint64_t> kNew = {0x123420, 0x654340, 0x321560, 0x523480},
                                 kOld = {0x123456, 0x654321, 0x321564, 0x123456};

// Twenty reads whose upper part goes 2, 3, 0, 1 and round again, with the turn's number from bit 5
// on. The first two are 0x400000 and 0x600020.
void Leave(const TestDrive& card) {
  for (std::uint64_t i = 0; i < 20; ++i) card.Raw(((i + 2) % 4) << 21 | i << 5);
}

TEST(Card, EntersHealthModeBySeriesAndLeavesByRun) {
  TestDrive card("sd-card", {"series=A"});
  const Bytes user = card.Raw(0);
  EXPECT_FALSE(Enter(card, kNew)) << "a series that it does not know";
  ASSERT_TRUE(Enter(card, kOld));

  EXPECT_EQ(card.Raw(0x544EE0)[0], 0xB0);
  // In health mode sector 0 reads as the report and not as the user's data, which is why `user`
  // was read before.
  const Bytes record = card.Raw(0);
  EXPECT_EQ(Little(&record[0], 4), product::kCardSignature);
  EXPECT_EQ(Little(&record[12], 4), 0x20220315u);
  EXPECT_EQ(record[76], 'J');

  card.Relink();
  EXPECT_EQ(card.Raw(0), record) << "a relink is no loss of power";
  card.Raw(0x544EE0);  // looks like the first read of the run
  Leave(card);
  EXPECT_EQ(card.Raw(0), user);
  EXPECT_EQ(card.Raw(0x900000000), Bytes(512)) << "behind the end";
  ASSERT_TRUE(Enter(card, kOld));
  // Losing power ends the mode at once, without the run of reads.
  card.Unplug();
  EXPECT_EQ(card.Raw(0), user);
}

TEST(Card, ProvesItselfBySixteenReads) {
  TestDrive card("flash");
  ASSERT_TRUE(Enter(card, kNew));
  EXPECT_EQ(card.Raw(0x544EE0)[0], 0xB3);
  Bytes challenge(32);
  // Runs from 3 to 8 * 31 + 3 = 251, so the bytes all differ and none overflows. A swapped pair
  // would change the answer.
  for (int i = 0; i < 32; ++i) challenge[i] = 8 * i + 3;
  Bytes last;
  card.Raw(0x800020);
  for (std::uint64_t k = 0; k < 16; ++k) {
    // Each read carries two challenge bytes in its address, below a number that counts up from 6.
    // For k = 0 the bytes are 3 and 11, which makes sector 0xC16060. The sixteenth read brings the
    // answer.
    last = card.Raw((6 + k) << 21 | challenge[2 * k + 1] << 13 | challenge[2 * k] << 5);
  }
  EXPECT_EQ(Part(last, 0, 32), GenuineAnswer(Drive(card.name), challenge));
}

TEST(Card, DamagedSectorDoesNotReadAsZeros) {
  TestDrive card("sd-card", {"bad=10"});
  // The read ends before the damage, with one sector of two. If it starts on the damage, nothing
  // comes back at all.
  EXPECT_EQ(card.Raw(9, 1024).size(), 512u);
  EXPECT_TRUE(card.Raw(10, 1024).empty());
}

}  // namespace
}  // namespace mac::drives
