// The passwords of a drive leave no trace in memory.

#include <openssl/sha.h>

#include "portable.h"
#include "tests/support/fake_transfer.h"
#include "tests/support/freed_memory.h"

#ifdef WATCHES_FREED_MEMORY

namespace {

// A locked drive that keeps nothing of what it is sent.
struct Forgetful : FakeAtaXfer {
  Forgetful(FakeDrive& drive, bool isLegacy) : FakeAtaXfer(drive), isLegacy(isLegacy) {}
  IAtaXfer* Clone() override { return new Forgetful(drive_, isLegacy); }
  int PIO_DataIn(AtaOutput_D2H& out, const AtaInput_H2D&, unsigned char* data, unsigned long length,
                 unsigned) override {
    std::fill_n(data, length, 0);
    data[0] = ISIL_PortableSSD::eMode_Locked;
    data[36] = data[37] = data[38] = isLegacy ? 0 : 1;
    out.status = AtaOutput_D2H::DRDY;
    return SILC_OK;
  }
  int PIO_DataOut(AtaOutput_D2H& out, const AtaInput_H2D&, const unsigned char*, unsigned long,
                  unsigned) override {
    out.status = AtaOutput_D2H::DRDY;
    return SILC_OK;
  }
  const bool isLegacy;
};

// The two digests by which a drive of the log protocol knows a password. Either opens it, too.
std::pair<std::string, std::string> DigestsOf(const std::string& password) {
  unsigned char block[64] = {};
  const auto text = [&] { return std::string(block, block + 32); };
  std::copy(password.begin(), password.end(), block);
  SHA256(block, 48, block);
  const std::string first = text();
  block[32] = ISIL_PortableSSD::eMode_Locked;  // the drive above has one page for everything
  SHA256(block, 64, block);
  return {first, text()};
}

TEST(Traces, PasswordsAreWiped) {
  const std::string secret = "a password in the clear", tooLong(33, 'x');
  const auto [first, second] = DigestsOf(secret);
  const std::pair<bool, std::string> cases[] = {
      {true, secret}, {false, secret}, {false, first}, {false, second}};
  for (const auto& [isLegacy, trace] : cases) {
    FakeDrive drive;
    const Portable portable(new ZOR_UsbAtaWithSAT(new Forgetful(drive, isLegacy), drive.Scsi()));
    ASSERT_EQ(portable->CheckStatus(), 1);

    const FreedMemory freed(trace);
    EXPECT_EQ(portable->ValidatePassword(secret), 1);
    EXPECT_EQ(portable->Unlock(secret), 1);
    EXPECT_EQ(portable->SetPassword(secret), 1);
    EXPECT_EQ(portable->ChangePassword(secret, secret), 1);
    EXPECT_EQ(portable->ChangePassword(secret, tooLong), 2);
    EXPECT_EQ(portable->SetMasterUserName("Ada", secret), 1);
    EXPECT_EQ(portable->DeletePassword(secret), 1);
    EXPECT_EQ(freed.Traces(), 0);
  }
}

}  // namespace

#endif
