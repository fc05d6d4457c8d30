// Which transfer each layer makes for which drive.

#include <typeinfo>

#include "tests/support/transfers.h"

namespace {

constexpr char kCard[] =
    R"({"DEV_TYPE":"SDC_GENERIC","VER":1,"PT_TYPE":4,"PHY_DRV_NUM":-1,"DEV_PATH":"/dev/rdisk7"})";
constexpr char kTunnel[] =
    R"({"DEV_TYPE":"USB_SDXC_NVMe","VER":1,"PT_TYPE":5,"PHY_DRV_NUM":9,"DEV_PATH":""})";

// "MacSPT", or the result in digits when nothing was made.
template <class Transfer, class Factory, class Create>
std::string Made(int (*make)(Factory**), Create create, const std::string& detail) {
  const auto factory = HandedOut<Factory>(make);
  DevIndex index;
  index.devicePath = "entry_id:5,disk_num:4";
  index.detail = detail;
  Transfer* made = nullptr;
  const int result = (factory.get()->*create)(&made, &index);
  const Owned<Transfer> transfer(made);
  if (result != 1) return made == nullptr ? std::to_string(result) : "something in spite of a code";
  const std::string name = typeid(*transfer).name();
  return name.substr(name.find_first_not_of("0123456789"));
}

TEST(Factories, DetailDecidesTheTransfer) {
  const auto ata = [](int kind) { return AtaDetail(static_cast<AtaDevIndexDetail::ePT>(kind)); };
  const struct {
    std::string detail;
    const char *internalAta, *internalScsi, *ata, *scsi, *rawDisk, *tunnel;
  } cases[] = {
      {ata(1), "MacSPT", "MacSAT", "MacSPT", "MacSAT", "9", "9"},
      {ata(2), "MacAPT", "2", "8", "2", "9", "9"},
      {ata(3), "8", "MacSNT", "8", "MacSNT", "9", "9"},
      {kCard, "9", "9", "9", "9", "MacGenericXfer", "8"},
      {kTunnel, "9", "9", "9", "9", "8", "MacNVMeXferRealtekVU"},
      {"no detail", "9", "9", "9", "9", "9", "9"},
  };
  for (const auto& c : cases) {
    const auto& d = c.detail;
    EXPECT_EQ(Made<IAtaXfer>(SILAX_CreateCtrl, &IAtaLibCtrl::CreateXfer, d), c.internalAta) << d;
    EXPECT_EQ(Made<IScsiXfer>(SILAX_CreateScsiCtrl, &IScsiLibCtrl::CreateXfer, d), c.internalScsi)
        << d;
    EXPECT_EQ(Made<IAtaXfer>(SILUX_CreateAtaCtrl, &IAtaLibCtrl::CreateXfer, d), c.ata) << d;
    EXPECT_EQ(Made<IScsiXfer>(SILUX_CreateScsiCtrl, &IScsiLibCtrl::CreateXfer, d), c.scsi) << d;
    EXPECT_EQ(Made<IGenericXfer>(SILUX_CreateCtrl, &IUsbLibCtrl::CreateXfer, d), c.rawDisk) << d;
    EXPECT_EQ(Made<INVMeXfer>(SILUX_CreateCtrl, &IUsbLibCtrl::CreateNVMeXfer, d), c.tunnel) << d;
  }
}

TEST(Factories, NvmeDetailGivesBothTransfers) {
  const std::string details[] = {
      NVMeDetail("entry_id:0,smart_if_id:7,"),
      R"({"DEV_TYPE":"USB_NVMe","VER":1,"PT_TYPE":3,"PHY_DRV_NUM":4,"DEV_PATH":"entry_id:5"})"};
  for (auto* make : {SILNX_CreateCtrl, SILUX_CreateNvmeCtrl}) {
    for (const std::string& detail : details) {
      EXPECT_EQ(Made<INVMeXfer>(make, &INVMeLibCtrl::CreateXfer, detail), "MacNVMeXfer");
      EXPECT_EQ(Made<ISNTXfer>(make, &INVMeLibCtrl::CreateSNTXfer, detail), "MacSNTXfer");
    }
    EXPECT_EQ(Made<ISNTXfer>(make, &INVMeLibCtrl::CreateSNTXfer, kCard), "9");
  }
}

}  // namespace
