// Which disk a feature may change.

#include "Dev/App/FeatCommon/whole_drive.h"

#include "Dev/App/FeatCommon/reformat.h"
#include "Dev/CPL/disk.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/feature_host.h"
#include "tests/support/feature_modules.h"
#include "tests/support/service.h"

namespace {

class WholeDrives : public Modules {
 protected:
  // A played host whose drives are real: the disk manager and the list of devices come from the
  // loaded modules, unless a test puts its own list in place.
  struct Host : PlayedHost {
    explicit Host(FEATMODULES& modules) : modules(modules) {}
    IDIM* GetDIM() override { return modules.GetDIM(); }
    ISILDevIndexList* GetDevIndexList() override { return list ? list : modules.GetDevIndexList(); }
    FEATMODULES& modules;
    ISILDevIndexList* list = nullptr;  // in place of the service's
  };

  // The storage layer is loaded before it scans, and the scan fills the list in which IndexOf
  // looks.
  WholeDrives() : Modules({"sata", "usb-nvme"}) {
    control::SetClockSpeed(20);
    StartDesktopApplication();
    modules->LoadZOR();
    modules->ScanDevices(false);
  }
  unsigned IndexOf(const std::string& drive) const {
    return PlaceOf(*modules->GetDevIndexList(), drive);
  }
  // "none" stands for two cases: no drive was found at that index, or it was found but has no disk
  // number now.
  static std::string Disk(const std::optional<WholeDrive>& drive) {
    const auto number = drive ? drive->DiskNumber() : std::nullopt;
    return number ? "disk" + std::to_string(*number) : "none";
  }

  Host host{*modules};
};

// The drive object is made once and asked three times. It has to look its number up anew each
// time, as the number it had may belong to another disk. While the drive is away the object gives
// none, and its index gives no new object either. After its return the same object gives the
// number it has now.
TEST_F(WholeDrives, AreThoseThatAreThere) {
  const unsigned portable = IndexOf("usb-nvme");
  const auto drive = WholeDrive::At(host, portable);
  EXPECT_EQ(Disk(drive), DiskOf("usb-nvme"));
  EXPECT_FALSE(WholeDrive::At(host, 99));

  // Another one gets its number, and then it comes back.
  Macctl("fault relink.number usb-nvme other=zaphe");
  Macctl("relink usb-nvme 3");
  EXPECT_EQ(Disk(drive), "none");
  EXPECT_FALSE(WholeDrive::At(host, portable));
  // The new number is known only after this wait, so the check below must follow it.
  EXPECT_EQ(modules->GetDevIndexList()->AwaitReturn(portable), ZOR_OK);
  EXPECT_EQ(Disk(drive), DiskOf("usb-nvme"));
}

// It leaves as soon as it has its new volume, and another one may get its number.
TEST_F(WholeDrives, AreAskedForBeforeEachStepOfAReformat) {
  static constexpr char kFormatted[] = "exfat NewVolume 8190";
  // Passes everything on to the real list except whether the drive is there. That it denies as
  // soon as the disk has its final layout, so a question asked after the last step would get a no,
  // and the reformat must still report success.
  struct Drives : ISILDevIndexList {
    explicit Drives(const ISILDevIndexList& listed) : listed(listed) {}
    // It lives on the test's stack, so there is nothing to free.
    void Release() override {}
    unsigned GetCount() const override { return listed.GetCount(); }
    eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const override {
      return listed.GetDevIndex(index, position);
    }
    bool IsThere(unsigned) const override { return LayoutOf("usb-nvme") != kFormatted; }
    const ISILDevIndexList& listed;
  } drives(*modules->GetDevIndexList());
  host.list = &drives;
  const auto drive = WholeDrive::At(host, IndexOf("usb-nvme"));
  const auto disk = Make<ICPLDisk>(*platform);
  // 8 times 2 to the 30th is 8,589,934,592, too much for 32 bits, hence the ull.
  EXPECT_EQ(Reformat(*drive, *disk, 8ull << 30), Reformatted::kWithUsualUnits);
  EXPECT_EQ(LayoutOf("usb-nvme"), kFormatted);
}

// The same index gives nothing by default and the system's disk with the flag, so a caller has to
// say openly that it means this one.
TEST_F(WholeDrives, AreNeverTheRunningSystemsUnlessItIsAskedFor) {
  const unsigned system = IndexOf("system");
  EXPECT_FALSE(WholeDrive::At(host, system));
  EXPECT_EQ(Disk(WholeDrive::At(host, system, WholeDrive::kAlsoTheSystems)), DiskOf("system"));
}

}  // namespace
