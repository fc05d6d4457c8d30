// What opens a drive's vendor mode leaves no trace in memory.

#include "Dev/Foun/installation.h"
#include "Dev/ZOR/DeviceObjects/ata_orders.h"
#include "tests/support/fake_transfer.h"
#include "tests/support/freed_memory.h"

#ifdef WATCHES_FREED_MEMORY

namespace {

// To a drive that agrees to everything, and keeps nothing of what it is sent.
struct Forgetful : FakeAtaXfer {
  using FakeAtaXfer::FakeAtaXfer;
  int Non_Data(AtaOutput_D2H& out, const AtaInput_H2D&, unsigned) override {
    out.status = AtaOutput_D2H::DRDY;
    return SILC_OK;
  }
  int PIO_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char*, unsigned long,
                  unsigned timeout) override {
    return Non_Data(out, in, timeout);
  }
};

TEST(Traces, VendorKeyIsWiped) {
  const auto key = InstallationKey("AtaVendorSector", 16);
  ASSERT_TRUE(key);
  FakeDrive drive;
  ZORDevVUEnableAta order(L"TEST", Owned<IAtaXfer>(new Forgetful(drive)));
  const FreedMemory freed({key->begin(), key->end()});
  EXPECT_EQ(order.Execute(), DEV_OK);
  EXPECT_EQ(freed.Traces(), 0);
}

}  // namespace

#endif
