// The storage layer, the drives' records and their numbers, while plug-ins and callers use them.

#include <future>
#include <map>
#include <set>
#include <thread>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "tests/support/feature_modules.h"

namespace {

// Attaches four drives besides the system's own, loads the storage layer and scans once before
// each test. Tests name drives as Macctl does, and the helpers turn such a name into the disk it
// has now and from there into its number in the list. A number stays taken when its drive leaves,
// so the length of the list and the count of drives present are different things.
class Storage : public Modules {
 protected:
  Storage() : Modules({"sata", "usb-nvme", "usb-sata", "sd-card"}) {
    StartDesktopApplication();
    // The layer has to be loaded before the scan, and the scan done before count is taken. Tests
    // use count as the next number that nobody has had.
    modules->LoadZOR();
    modules->ScanDevices(false);
    count = drives->GetCount();
  }

  // Where the list has it; the number of drives when it hasn't.
  unsigned NumberOf(const std::string& drive) const {
    // A drive that isn't attached has an empty disk name, which no "disk" plus number equals, so
    // the loop runs to the end of the list.
    const std::string disk = DiskOf(drive);
    unsigned number = 0;
    for (; number < drives->GetCount(); ++number) {
      const ISILDevIndex* index = nullptr;
      // The number of a drive that has left still lies below GetCount(), but GetDevIndex() refuses
      // it. The index may be looked into only after ZOR_OK.
      const bool found = drives->GetDevIndex(&index, number) == ZOR_OK;
      if (found && "disk" + std::to_string(index->PhyDrvNo()) == disk) break;
    }
    return number;
  }
  unsigned Listed() const {
    const ISILDevIndex* index = nullptr;
    unsigned listed = 0;
    // Adds 1 for each number that still yields an index, so gaps left by detached drives don't
    // count.
    for (unsigned i = 0; i < drives->GetCount(); ++i)
      listed += drives->GetDevIndex(&index, i) == ZOR_OK;
    return listed;
  }
  // The drive must be listed when this is called, as the reference comes from the pointer that
  // GetDevIndex() fills in.
  const ISILDevIndex& IndexOf(const std::string& drive) const {
    const ISILDevIndex* index = nullptr;
    EXPECT_EQ(drives->GetDevIndex(&index, NumberOf(drive)), ZOR_OK);
    return *index;
  }
  // Each call asks for a new record, so a test sees the marks, volumes and disk number as they are
  // now. The caller owns the record.
  Owned<IDIComm> RecordOf(const std::string& drive) const {
    return Owned<IDIComm>(modules->GetDIM()->GetNewDiskInfo_Common(NumberOf(drive)));
  }

  // These two are fetched before the constructor's body runs, and thus before LoadZOR(). The tests
  // go on using the same pointers through every unload, refresh and scan.
  ISILManager* const manager = modules->GetStorageManager();
  ISILDevIndexList* const drives = modules->GetDevIndexList();
  unsigned count = 0;
};

TEST_F(Storage, WhatWasHandedOutGoesOnOverAnUpdateAndARescan) {
  const ISILDevIndex& index = IndexOf("usb-nvme");
  // A copy, so that the comparison after the rescan is with the old path and not with whatever the
  // index says by then.
  const std::string path = index.DevPath();
  const auto info = Make<ISILDevInfo>(*manager, index);
  ASSERT_TRUE(info);

  EXPECT_EQ(modules->UnloadZOR(), 1);
  EXPECT_TRUE(Make<ISILDevInfo>(*manager, index)) << "the old one serves until there is a new one";
  EXPECT_EQ(modules->LoadZOR(), 1);
  // With a drive less, the rescan has to make a list that differs from the one that index and info
  // came from.
  Macctl("detach sata");
  modules->ScanDevices(false);

  EXPECT_EQ(Listed(), count - 1);
  EXPECT_EQ(modules->GetStorageManager(), manager);
  EXPECT_EQ(index.DevPath(), path);
  EXPECT_TRUE(info->Execute());
  EXPECT_TRUE(Make<ISILDevInfo>(*manager, index));
}

TEST_F(Storage, ARefreshKeepsNumbersAndMarks) {
  const unsigned number = NumberOf("usb-sata");
  // The mark is set by hand to tell a refresh from a scan: the refresh below must keep it, the
  // scan after that must drop it.
  modules->SetAuthMode(number, DIM_AUTH_TRUSTED);
  Macctl("detach sata");
  modules->UnloadZOR();
  // The layer is loaded again without looking for drives, so the numbers stay as they were
  // although "sata" has gone.
  EXPECT_EQ(modules->RefreshZOR(), 1);
  EXPECT_EQ(drives->GetCount(), count);
  EXPECT_EQ(NumberOf("usb-sata"), number);
  EXPECT_EQ(RecordOf("usb-sata")->GetAuthMode(), DIM_AUTH_TRUSTED);

  modules->ScanDevices(false);
  EXPECT_EQ(Listed(), count - 1);
  // The drive itself stayed all along, yet a scan resets its mark.
  EXPECT_EQ(RecordOf("usb-sata")->GetAuthMode(), DIM_AUTH_NONE);
}

// Whatever comes and goes, an index means one drive.
TEST_F(Storage, AnIndexMeansOneDrive) {
  control::SetClockSpeed(50);
  const std::vector<std::string> all = {"system", "sata", "usb-nvme", "usb-sata", "sd-card"};
  std::map<std::string, unsigned> indexes;
  for (const std::string& drive : all) indexes[drive] = NumberOf(drive);
  EXPECT_EQ(indexes["system"], 0u) << "by their disks";
  // Captures indexes by reference: what is added or erased between two scans changes what the next
  // one checks.
  const auto scan = [&] {
    modules->ScanDevices(false);
    for (const auto& [drive, index] : indexes) {
      const bool isThere = !DiskOf(drive).empty();
      // The list and the records must agree about who is there, also for numbers whose drives have
      // left.
      EXPECT_EQ(drives->IsThere(index), isThere) << drive;
      EXPECT_EQ(Owned<IDIComm>(modules->GetDIM()->GetNewDiskInfo_Common(index)) != nullptr, isThere)
          << drive;
      // A drive without a disk can't be found by name, so NumberOf() would give the length of the
      // list and not its index.
      if (!isThere) continue;
      EXPECT_EQ(NumberOf(drive), index) << drive;
    }
  };

  // SentTo() returns all that the drive has been sent so far, so the cost of one scan is the
  // difference of two sizes. This scan follows one that already knew the drive, which makes it the
  // measure for the last one.
  const std::vector<std::string> before = SentTo("sata");
  scan();
  const size_t perScan = SentTo("sata").size() - before.size();

  Macctl("detach sata usb-nvme");
  Macctl("attach stranger like=usb-sata serial=S0STRANGER unit=2");  // that of "sata"
  scan();
  indexes["stranger"] = NumberOf("stranger");
  // The stranger has the unit that "sata" had, but not its index. The indexes of both absent
  // drives stay reserved, so it gets the first unused one, which is count.
  EXPECT_EQ(indexes["stranger"], count);
  const ISILDevIndex* index = nullptr;
  EXPECT_EQ(drives->GetDevIndex(&index, indexes["sata"]), ZOR_OUT_OF_RANGE);

  // They return in the other order, and while the stranger still holds unit 2. Neither order nor
  // unit can lead them back to their indexes.
  Macctl("attach usb-nvme sata");
  Macctl("detach sd-card usb-sata");
  scan();
  Macctl("attach sd-card usb-sata");
  indexes.erase("sd-card");  // cards often share their serial numbers
  scan();
  // The stranger took count, so the card gets the one after it. Its old index isn't given back to
  // it.
  EXPECT_EQ(NumberOf("sd-card"), count + 1);
  indexes["sd-card"] = NumberOf("sd-card");

  // Nothing is attached or detached from here on, so the scan below should send "sata" just as
  // much as the first one did, despite all the changes in between.
  const size_t sent = SentTo("sata").size();
  scan();
  EXPECT_EQ(SentTo("sata").size() - sent, perScan) << "who stays is asked nothing";
}

TEST_F(Storage, ANewDriveHasNoVolumesOfAnother) {
  const size_t all = RecordOf("usb-sata")->GetVolumeInfoList().size();
  // With no volumes to begin with, the last comparison would hold even if they had been lost.
  ASSERT_NE(all, 0u);
  Macctl("detach sata");
  Macctl("attach stranger like=usb-sata serial=S0STRANGER unit=2");  // that of "sata"
  // With diskutil failing, no volumes can be read anew. The stranger on the unit of "sata" must
  // then show none, while "usb-sata" keeps those from the earlier scan.
  Macctl("fault program diskutil status=1 times=always");
  modules->ScanDevices(false);
  EXPECT_EQ(RecordOf("stranger")->GetVolumeInfoList().size(), 0u);
  EXPECT_EQ(RecordOf("usb-sata")->GetVolumeInfoList().size(), all);
}

// Some makers give all their drives the same, or none.
TEST_F(Storage, DrivesWithOneSerialNumberHaveAnIndexEach) {
  const unsigned first = NumberOf("usb-sata");
  const std::string serial = Macctl("drive usb-sata")["options"]["serial"].asString();
  Macctl("attach copy like=usb-sata serial=" + serial);
  modules->ScanDevices(false);
  // The one that was there first keeps its index, and the copy is the one that gets a new number.
  EXPECT_EQ(NumberOf("usb-sata"), first);
  EXPECT_EQ(NumberOf("copy"), count);

  for (const std::string nameless : {"one", "another"}) {
    Macctl("attach " + nameless + " like=usb-sata serial=");
    modules->ScanDevices(false);
    // The copy took count, so "one" gets count + 1 and "another" count + 2. "one" has been
    // detached by then, but without a serial number nothing shows that it is the same drive, so
    // its index isn't passed on.
    EXPECT_EQ(NumberOf(nameless), ++count);
    Macctl("detach " + nameless);
  }
}

// Asked for its name, or for its first record.
TEST_F(Storage, ADriveThatLeavesWhileItIsReadKeepsItsIndex) {
  control::SetClockSpeed(50);
  const unsigned number = NumberOf("usb-nvme");
  // The number of requests that are still answered before the drive goes, so each round breaks off
  // the reading at another point.
  for (const std::string at : {"0", "2", "3"}) {
    SCOPED_TRACE(at);
    Macctl("detach usb-nvme");
    // This scan has to see the drive gone, so that the next one must read and recognise it afresh.
    modules->ScanDevices(false);
    Macctl("attach usb-nvme");
    Macctl("fault drive.gone usb-nvme skip=" + at);
    modules->ScanDevices(false);
    // Shows that the fault has struck. Otherwise the round would test an ordinary return.
    EXPECT_EQ(DiskOf("usb-nvme"), "");
    Macctl("attach usb-nvme");
    modules->ScanDevices(false);
    EXPECT_EQ(NumberOf("usb-nvme"), number);
  }
  Macctl("attach stranger like=usb-sata serial=S0STRANGER");
  modules->ScanDevices(false);
  // Had the broken readings each used up an index, the stranger would come after them, at count +
  // 3 after three rounds.
  EXPECT_EQ(NumberOf("stranger"), count) << "indexes have been used up";
}

TEST_F(Storage, ADriveWhoseAnswerGetsLostKeepsItsIndex) {
  const unsigned number = NumberOf("usb-nvme");
  Macctl("detach usb-nvme");
  // Without this scan the drive would count as one that stayed, and the lost answer would not
  // concern its recognition.
  modules->ScanDevices(false);
  Macctl("attach usb-nvme");
  Macctl("fault drive.scsi usb-nvme key=5 asc=0x24");
  modules->ScanDevices(false);
  EXPECT_EQ(NumberOf("usb-nvme"), number);
  // No fault is left waiting, so the scan did run into it.
  EXPECT_EQ(Macctl("show faults").size(), 0u);
}

// The scan has found it as it was before, and would list it as a new one.
TEST_F(Storage, ADriveThatComesBackDuringAScanKeepsItsIndex) {
  control::SetClockSpeed(20);
  const unsigned number = NumberOf("usb-nvme");
  Macctl("attach morvel");
  // Keeps the scan busy with another drive, which leaves time to relink "usb-nvme" in the middle
  // of it. The loop below waits until the fault has been used, that is, until the scan has reached
  // the slow drive.
  Macctl("fault drive.slow morvel seconds=20");
  auto scan = std::async([&] { modules->ScanDevices(false); });
  while (Macctl("show faults").size() != 0) std::this_thread::yield();
  Macctl("relink usb-nvme");
  // Called while the scan is still running on the other thread.
  EXPECT_EQ(drives->AwaitReturn(number), ZOR_OK);
  // The list is looked at only after the scan has ended, since it is the scan's result that could
  // have given the drive a second number.
  scan.get();
  EXPECT_EQ(NumberOf("usb-nvme"), number);
  EXPECT_TRUE(drives->IsThere(number));
}

TEST_F(Storage, ADriveThatIsSentAwayComesBackIntoItsPlace) {
  control::SetClockSpeed(20);
  Macctl("attach thunderbolt");
  modules->ScanDevices(false);
  for (const std::string drive : {"usb-nvme", "usb-sata", "thunderbolt"}) {
    SCOPED_TRACE(drive);
    const unsigned index = NumberOf(drive);
    const std::string path = IndexOf(drive).DevPath();
    // As another drive takes the old disk number, the returning one gets a new path. Its index
    // must hold although nothing it was reached by does.
    Macctl("fault relink.number " + drive + " other=flash");  // that takes its number
    Macctl("relink " + drive);
    EXPECT_EQ(drives->AwaitReturn(index), ZOR_OK);
    EXPECT_EQ(NumberOf(drive), index);
    EXPECT_NE(IndexOf(drive).DevPath(), path);
    // A new record must carry the new disk number, too, and not the one from the last scan.
    EXPECT_EQ("disk" + std::to_string(RecordOf(drive)->GetPhysicalDriveNumber()), DiskOf(drive));
    // Frees what "flash" has taken, so that the next round can attach it again.
    Macctl("detach flash");
  }
  Macctl("detach usb-nvme");
  EXPECT_EQ(drives->AwaitReturn(NumberOf("usb-nvme")), ZOR_OUT_OF_RANGE);
}

// Uses the plain fixture, because that of the other tests loads the layer before the test could
// move its library away.
TEST_F(Modules, WithoutAStorageLayerThereAreNoDrives) {
  fs::rename(folder / "libSILH.dylib", folder / "elsewhere");
  EXPECT_EQ(modules->LoadZOR(), 2);
  EXPECT_EQ(modules->RefreshZOR(), 2);
  modules->ScanDevices(false);
  EXPECT_EQ(modules->GetDevIndexList()->GetCount(), 0u);

  // The same object must recover once the library is back: a failed load isn't remembered.
  fs::rename(folder / "elsewhere", folder / "libSILH.dylib");
  EXPECT_EQ(modules->LoadZOR(), 1);
  modules->ScanDevices(false);
  EXPECT_NE(modules->GetDevIndexList()->GetCount(), 0u);
}

TEST_F(Storage, AFailedScanGivesAnEmptyList) {
  Macctl("fault featmodules scan");
  modules->ScanDevices(false);
  EXPECT_EQ(drives->GetCount(), 0u);
  // The list and the records are emptied together, so no number is left that only one of them
  // knows.
  EXPECT_EQ(modules->GetDIM()->GetDiskCount(), 0u);
}

// Who holds a drive relies on its number. So a scan that can't have all drives changes nothing.
TEST_F(Storage, APlugInThatKeepsADriveStopsNoScan) {
  control::SetClockSpeed(1000);
  ASSERT_EQ(Load(4, "hangs-command"), 1);
  modules->SendP2FMessage("hangs-command", "do it");
  // Waits for the plug-in's message, so that it is at work on its command before the drive goes
  // and the scan starts.
  ASSERT_TRUE(Await([&] { return !received["hangs-command"].empty(); }));
  Macctl("detach usb-nvme");
  modules->ScanDevices(false);
  EXPECT_EQ(drives->GetCount(), count);
}

TEST_F(Storage, OnlyTargetsAreAuthenticated) {
  // The library is replaced by one made for tests. It is removed first because copy_file() fails
  // when the target exists.
  fs::remove(folder / "libDAUTH.dylib");
  fs::copy_file(
      fs::read_symlink("/proc/self/exe").parent_path() / "../plugin/libtest-authentication.dylib",
      folder / "libDAUTH.dylib");
  // Names the drives to be authenticated. The tests change its set between calls, and each call of
  // ask() passes the same object.
  struct Targets : FEATMODULES::__IAuthRequired {
    bool IsTarget(unsigned disk) const override { return disks.count(disk) != 0; }
    std::set<unsigned> disks;
  } targets;
  const auto ask = [&] {
    return HandedOut<IAuthResult>(
        [&](IAuthResult** out) { return modules->AuthenticateDrives(out, targets); });
  };
  const unsigned genuine = NumberOf("usb-nvme"), foreign = NumberOf("sata"),
                 card = NumberOf("sd-card");
  EXPECT_FALSE(ask()->IsAuthenticated(genuine));

  targets.disks = {genuine, foreign};
  const auto result = ask();
  ASSERT_TRUE(result->IsAuthenticated(genuine));
  EXPECT_STREQ(result->GetAuthSerialNo(genuine), RecordOf("usb-nvme")->GetSerialNo());
  EXPECT_STREQ(result->GetAuthFWRevision(genuine), RecordOf("usb-nvme")->GetFWRevision());
  // Being a target isn't enough: this drive was asked for and failed, and has no serial number in
  // the result either.
  EXPECT_FALSE(result->IsAuthenticated(foreign));
  EXPECT_EQ(result->GetAuthSerialNo(foreign), nullptr);

  targets.disks = {card};
  EXPECT_TRUE(ask()->IsAuthenticated(card));
  // Cuts off "disk", so "disk7" gives "7".
  const std::string unit = DiskOf("sd-card").substr(4);
  Macctl("detach sd-card");
  // The other card takes the same unit without a scan in between, so the index of the first card
  // now leads to it. The earlier success must not count for it.
  Macctl("attach other-card like=sd-card unit=" + unit);
  EXPECT_FALSE(ask()->IsAuthenticated(card)) << "that is another one's proof";

  fs::remove(folder / "libDAUTH.dylib");
  // Without the library there is no result at all, unlike a result in which no drive is
  // authenticated.
  EXPECT_FALSE(ask());
}

}  // namespace
