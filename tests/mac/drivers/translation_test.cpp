// Completions of the Thunderbolt drive as SCSI status and sense.

#include <gtest/gtest.h>

#include "Driver/tbportdriver/BrelSnti.h"
#include "requests.h"

namespace {

// A pair without a row of its own falls back to 4/44/00, a hardware error. Code 0 is a success
// with type 0 only: type 2 or 3 with code 0 is a failure.
TEST(Translation, EveryFailureIsReportedAsOne) {
  struct {
    std::uint32_t type, code;
    const char* sense;
  } const cases[] = {
      {0, 0x00, "00: 0/00/00"},
      {0, 0x05, "40: B/00/00"},
      {0, 0x0B, "02: 5/20/09"},
      {0, 0x80, "02: 5/21/00"},
      {0, 0x82, "02: 2/04/01"},
      {1, 0x0A, "02: 5/31/01"},
      {1, 0x80, "02: 5/24/00"},
      {1, 0x82, "02: 7/27/00"},
      {2, 0x80, "02: 3/03/00"},
      {2, 0x86, "02: 5/20/09"},
      // Without a row of their own.
      {0, 0x0C, "02: 4/44/00"},
      {0, 0x83, "02: 4/44/00"},
      {1, 0x0B, "02: 4/44/00"},
      {1, 0x81, "02: 4/44/00"},
      {2, 0x00, "02: 4/44/00"},
      {2, 0x87, "02: 4/44/00"},
      {3, 0x00, "02: 4/44/00"},
      {7, 0xFF, "02: 4/44/00"},
  };
  for (const auto& c : cases) {
    _SCSI_COMMAND request{};
    _BrelCommand command;
    BrelSnti translation(&request, &command, 0);
    // The code takes bits 17 to 24 and the type the three bits from 25. Type 1 with code 0x80
    // gives 0x02000000 | 0x01000000 = 0x03000000.
    command.completion = c.type << 25 | c.code << 17;
    EXPECT_EQ(translation.translateCpl(), c.type == 0 && c.code == 0);
    EXPECT_EQ(Sense(request), c.sense) << c.type << "/" << c.code;
    // 0x70 marks current sense in the fixed format. It is set even for the success.
    EXPECT_EQ(request.sense[0], 0x70);
  }
}

}  // namespace
