// The passwords of a drive leave no trace in memory.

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

TEST(Traces, PasswordsAreWiped) {
  const std::string secret = "a password in the clear", tooLong(33, 'x');
  for (bool isLegacy : {false, true}) {
    FakeDrive drive;
    const Portable portable(new ZOR_UsbAtaWithSAT(new Forgetful(drive, isLegacy), drive.Scsi()));
    ASSERT_EQ(portable->CheckStatus(), 1);

    const FreedMemory freed(secret);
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
