// Disks that fail when and where a test wants them to, and the diagnosis manager over them.

#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "Dev/BL/DIAGLOGIC/diagnosis.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"
#include "tests/support/played_storage.h"

using Sectors = std::vector<uint64_t>;

// A disk is a set of fields that the test may change at any time. Its readers and writers refer to
// it and copy nothing, so a change counts from the next command on, and the disk has to outlive
// them.
struct PlayedDisk : ISILDevIndex {
  explicit PlayedDisk(uint64_t sectors) : sectors(sectors) {}

  eIntfType IntfType() const override { return SATA; }
  const char* DevPath() const override { return path.c_str(); }
  const char* Detail() const override { return ""; }
  uint32_t PhyDrvNo() const override { return 4; }

  std::string path = "entry_id:1,";
  uint64_t sectors;
  unsigned sectorSize = 512;
  unsigned atOnce = 16;          // the longest read, in sectors
  // A sector that is in `worn` alone reads well; to fail it must be in `bad` too.
  std::set<uint64_t> bad, worn;  // `worn` ones stay bad when they are written
  std::set<uint64_t> silent;     // it says nothing of these
  bool isThere = true;

  // Before each command; anything but 0 is its result.
  std::function<int()> meanwhile = [] { return 0; };
  // The first sectors of all writes that were carried out, in their order and with repeats.
  Sectors written;

  std::function<ISILDevSmartSelfTest*()> selfTest;  // its object; by default it has none
};

struct PlayedReader : ISILDevDMARead {
  explicit PlayedReader(PlayedDisk& disk) : disk(disk) {}
  // CreateObj makes these objects with new, so whoever gets one must release it exactly once and
  // not use it afterwards.
  void Release() override { delete this; }
  int ExecIdentifyDisk(unsigned) override { return SCAN_OK; }
  unsigned long long GetMaxLBA() override { return disk.sectors; }
  unsigned long long GetSectorSize() override { return disk.sectorSize; }
  unsigned GetMaxXferLen() override { return disk.atOnce * disk.sectorSize; }
  int ExecDMARead(unsigned long long first, unsigned long long count, unsigned long long) override {
    EXPECT_GT(count, 0);
    // The first read of all may be longer than the disk.
    EXPECT_TRUE(first == 0 || first + count <= disk.sectors) << first << " " << count;
    // Asked before the sectors are looked at, so a test can let any command fail, or change the
    // disk just before it.
    if (const int result = disk.meanwhile()) return result;
    const auto isIn = [&](const std::set<uint64_t>& sectors) {
      // Finds the first listed sector not below the start of the read. With 20 listed, a read of
      // 16 sectors from 16 on meets it, as 20 < 32, while one from 0 on doesn't, as 20 >= 16.
      const auto next = sectors.lower_bound(first);
      return next != sectors.end() && *next < first + count;
    };
    // Silence goes before damage. A longer read just fails, and the sector is called unreachable
    // when it is read alone.
    if (isIn(disk.silent)) return count == 1 ? SCAN_UNREACHABLE : SCAN_FAILED;
    return isIn(disk.bad) ? SCAN_UNCORRECTABLE : SCAN_OK;
  }
  PlayedDisk& disk;
};

struct PlayedWriter : ISILDevDMAWrite {
  explicit PlayedWriter(PlayedDisk& disk) : disk(disk) {}
  void Release() override { delete this; }
  int ExecDMAWrite(unsigned long long first, unsigned long long count,
                   unsigned long long) override {
    // Repairs are expected to write sector by sector, so that no good neighbour is overwritten.
    EXPECT_EQ(count, 1);
    if (const int result = disk.meanwhile()) return result;
    disk.written.push_back(first);
    // Writing heals a bad sector unless it is worn. Either way the command itself succeeds, so
    // only another read shows whether it helped.
    if (disk.worn.count(first) == 0) disk.bad.erase(first);
    return SCAN_OK;
  }
  PlayedDisk& disk;
};

// An object for each interface that the disks have; their indexes are their places.
struct PlayedStorage : PlayedStorageManager, ISILDevIndexList {
  explicit PlayedStorage(std::vector<PlayedDisk*> disks) : disks(std::move(disks)) {}

  // The storage is a member of Diagnosis and not made with new, so there is nothing to free here.
  void Release() override {}
  eZOR_Err CreateObj(void** object, const ISILDevIndex* index, const char* guid) const override {
    // The cast down holds because the indexes that this storage gives out are all PlayedDisks.
    // They aren't const themselves, so their fields may be changed.
    auto& disk = const_cast<PlayedDisk&>(static_cast<const PlayedDisk&>(*index));
    const std::string id = guid;
    // The pointer travels as void*, so it is first turned into the interface that the caller will
    // take it for.
    if (id == kInterfaceDevDmaRead) {
      *object = static_cast<ISILDevDMARead*>(new PlayedReader(disk));
    } else if (id == kInterfaceDevDmaWrite) {
      *object = static_cast<ISILDevDMAWrite*>(new PlayedWriter(disk));
    } else if (id == kInterfaceDevSmartSelfTest && disk.selfTest) {
      *object = disk.selfTest();
    } else {
      return ZOR_FAILED;
    }
    return ZOR_OK;
  }

  unsigned GetCount() const override { return static_cast<unsigned>(disks.size()); }
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const override {
    if (position >= disks.size()) return ZOR_OUT_OF_RANGE;
    *index = disks[position];
    return ZOR_OK;
  }
  // Unlike GetDevIndex this doesn't check the position, which has to be below GetCount.
  bool IsThere(unsigned position) const override { return disks[position]->isThere; }

  // Not owned: the test keeps its disks alive as long as the storage.
  std::vector<PlayedDisk*> disks;
};

// Joins a real diagnosis manager to played disks. The disk numbers in its methods are places in
// the list given to the constructor, and the arrow leads to the manager itself for whatever has no
// shortcut here.
struct Diagnosis {
  explicit Diagnosis(std::vector<PlayedDisk*> disks) : storage(std::move(disks)) {
    // The storage is given twice because it plays both parts, the maker of objects and the list of
    // disks.
    manager->SetZOR(&storage, &storage);
  }
  IDIS* operator->() const { return manager.get(); }

  int Scan(DIS_Run& run, unsigned blocks = 7) { return manager->ExecReadScan(run, blocks); }
  // Of the whole disk.
  int Scan(unsigned disk = 0) {
    DIS_Run run(disk);
    run.SetReadScanRange(storage.disks[disk]->sectors, 0);
    return Scan(run);
  }
  int Recover(unsigned disk = 0) {
    DIS_Run run(disk);
    return manager->RecovReadScanErr(run);
  }
  std::vector<DIS_ExecResult> Errors(unsigned disk = 0) const {
    std::vector<DIS_ExecResult> errors;
    manager->GetReadScanErrStatus(disk, errors);
    return errors;
  }
  Sectors Found(unsigned disk = 0) const {
    Sectors found;
    // Sectors are listed in the order in which the manager gives its errors, without sorting.
    for (const DIS_ExecResult& error : Errors(disk)) found.push_back(error.LBA);
    return found;
  }

  // Declared before the manager, so it is destroyed after it and the manager's pointers to it stay
  // valid to the end.
  PlayedStorage storage;
  const Owned<IDIS> manager = HandedOut<IDIS>(GetNewDIAGLOGIC);
};
