// Passwords leave no trace: looks into each block of memory at the moment when it is given back.

#include <malloc.h>

#include <algorithm>

#include "portable.h"
#include "tests/support/fake_transfer.h"

#ifndef __SANITIZE_ADDRESS__  // which has a free of its own

namespace {

// Replaces the C library's free so that, while watching is set, a block that still holds kSecret
// when it is released adds to traces. The test passes kSecret to the password methods of a drive
// whose transfer, Forgetful, counts the writes that carried it. The two numbers belong together:
// zero traces means something only if the secret was really sent.
const std::string kSecret = "a password in the clear";
bool watching = false;
int traces = 0;

bool HoldsSecret(const void* memory, size_t size) {
  const auto* begin = static_cast<const char*>(memory);
  return std::search(begin, begin + size, kSecret.begin(), kSecret.end()) != begin + size;
}

// Keeps nothing of what it is sent.
struct Forgetful : FakeAtaXfer {
  Forgetful(FakeDrive& drive, bool isLegacy) : FakeAtaXfer(drive), isLegacy(isLegacy) {}
  // Copies add to the same static total, so it does not matter which of them sends.
  IAtaXfer* Clone() override { return new Forgetful(drive_, isLegacy); }
  int PIO_DataIn(AtaOutput_D2H& out, const AtaInput_H2D&, unsigned char* data, unsigned long length,
                 unsigned) override {
    std::fill_n(data, length, 0);
    data[0] = ISIL_PortableSSD::eMode_Locked;
    // The buffer must hold at least 39 bytes, as index 38 is written.
    data[36] = data[37] = data[38] = isLegacy ? 0 : 1;
    out.status = AtaOutput_D2H::DRDY;
    return SILC_OK;
  }
  int PIO_DataOut(AtaOutput_D2H& out, const AtaInput_H2D&, const unsigned char* data,
                  unsigned long length, unsigned) override {
    sent += HoldsSecret(data, length);
    out.status = AtaOutput_D2H::DRDY;
    return SILC_OK;
  }
  const bool isLegacy;
  static int sent;
};
int Forgetful::sent = 0;

}  // namespace

extern "C" void __libc_free(void* memory);
extern "C" void free(void* memory) {
  // free is told no size, so the usable size is searched, which may exceed what was asked for.
  if (watching && memory && HoldsSecret(memory, malloc_usable_size(memory))) ++traces;
  __libc_free(memory);
}

TEST(Traces, PasswordsAreWiped) {
  for (bool isLegacy : {false, true}) {
    FakeDrive drive;
    const Portable portable(new ZOR_UsbAtaWithSAT(new Forgetful(drive, isLegacy), drive.Scsi()));
    ASSERT_EQ(portable->CheckStatus(), 1);
    Forgetful::sent = 0;
    watching = true;
    const int results[] = {portable->ValidatePassword(kSecret),
                           portable->Unlock(kSecret),
                           portable->SetPassword(kSecret),
                           portable->ChangePassword(kSecret, kSecret),
                           portable->ChangePassword(kSecret, std::string(33, 'x')),
                           portable->SetMasterUserName("Ada", kSecret),
                           portable->DeletePassword(kSecret)};
    // kSecret itself is released unwiped at exit, so the watch covers only the calls.
    watching = false;
    // The 2 belongs to the new password of 33 characters.
    EXPECT_THAT(results, testing::ElementsAre(1, 1, 1, 1, 2, 1, 1));
    EXPECT_EQ(Forgetful::sent, isLegacy ? 6 : 2) << "so there was something to find";
    EXPECT_EQ(traces, 0);
  }
}

#endif
