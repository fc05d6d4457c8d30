// Passwords, and the credentials that a drive hands out, leave no trace in memory.

#include "portable.h"
#include "tests/support/fake_transfer.h"
#include "tests/support/freed_memory.h"

#ifdef WATCHES_FREED_MEMORY

namespace {

constexpr char kSecret[] = "a password in the clear";

// A drive that agrees to everything, and keeps nothing of what it is sent but the first two tokens.
struct Forgetful : FakeScsiXfer {
  Forgetful(FakeDrive& drive, bool isLocked) : FakeScsiXfer(drive), isLocked(isLocked) {}

  int DataOut(unsigned char*, unsigned long, const Bytes& packet, unsigned) override {
    first = packet[56];
    second = packet[57];
    return SILC_OK;
  }
  int DataIn(unsigned char* block, unsigned long, Bytes& data, unsigned) override {
    std::fill(data.begin(), data.end(), 0);
    const bool isDiscovery = block[2] == 0;
    if (isDiscovery) {  // Opal on ComID 1001h, with a password
      const unsigned char flags = isLocked ? 0x17 : 0x33;
      const unsigned char locking[] = {0x00, 0x02, 0x10, 0x0C, flags};
      const unsigned char opal[] = {0x02, 0x03, 0x10, 0x10, 0x10, 0x01};
      std::copy(std::begin(locking), std::end(locking), &data[48]);
      std::copy(std::begin(opal), std::end(opal), &data[64]);
      return SILC_OK;
    }
    unsigned char* end = &data[56];
    const auto add = [&](std::initializer_list<unsigned char> bytes) {
      end = std::copy(bytes.begin(), bytes.end(), end);
    };
    if (first != 0xF8) {
      add({first, second});
      if (first == 0xFA) --end;
    } else {  // one answer for all calls: the drive's record is token 1, the secret token 4
      add({0xF0, 0xD0, 144, 1, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 1, 0});
      end += 128;
      add({0xF0, 0xF0, 0xD0, sizeof kSecret - 1});
      end = std::copy(kSecret, kSecret + sizeof kSecret - 1, end);
      add({1, 0xF0, 0, 0, 0, 0xF1});
    }
    data[19] = data[43] = 1;
    data[55] = static_cast<unsigned char>(end - &data[56]);
    return SILC_OK;
  }

  const bool isLocked;
  unsigned char first = 0, second = 0;
};

TEST(Traces, SecretsAreWiped) {
  const std::string secret = kSecret;
  for (const bool isLocked : {false, true}) {
    FakeDrive drive;
    const Portable portable(new ZOR_UsbNVMeWithTCG(new Forgetful(drive, isLocked), false));
    ASSERT_EQ(portable->Init(false), 1);

    const FreedMemory freed(secret);
    EXPECT_EQ(portable->ValidatePassword(secret), 1);
    EXPECT_EQ(isLocked ? portable->Unlock(secret) : portable->Lock(secret), 1);
    EXPECT_EQ(portable->SetPassword(secret), 1);
    EXPECT_EQ(portable->ChangePassword(secret, secret), 1);
    EXPECT_EQ(portable->SetMasterUserName("Ada", secret), 1);
    EXPECT_EQ(portable->SetMasterUserNameWithoutPassword("Ada"), 1);
    EXPECT_EQ(portable->DeletePassword(secret), 1);
    EXPECT_EQ(portable->ShadowAreaBegin(0, true), 1);
    EXPECT_EQ(portable->CheckPSID(secret), 1);
    EXPECT_EQ(portable->Revert(secret), 1);
    EXPECT_EQ(freed.Traces(), 0);
  }
}

}  // namespace

#endif
