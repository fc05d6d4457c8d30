// What analyses and changes the partitions of a drive, for each kind of partition table.
//
// On this platform nobody does it yet: an analysis fails and finds nothing, and nothing can be set
// or cleared. A worker that does the job overrides the operations of the first group. It lists all
// partitions and the space between them, in the order on the drive, and marks the target entries.

#pragma once

#include <vector>

#include "Dev/BL/PROVLOGIC/manager.h"

class BasePartitionWorkerImplMac {
 public:
  enum Style : int32_t { kMBR = 0, kGPT = 1 };

  BasePartitionWorkerImplMac(uint32_t disk, int64_t diskSize, Style style)
      : disk_(disk), style_(style), diskSize_(static_cast<uint64_t>(diskSize)) {}
  virtual ~BasePartitionWorkerImplMac() = default;

  // All answer 1 for success. `services` is what the check of the system's services has answered.
  virtual int32_t AnalyzeVolume(int32_t /*services*/, bool /*flag*/) { return PROVLOGIC_FAILED; }
  virtual const std::vector<PARTITION_INFO_>& GetPartitionInfoList() const { return partitions_; }
  virtual int64_t GetAvailableOPSize() { return 0; }
  virtual int32_t SetOP(int64_t /*bytes*/) { return PROVLOGIC_FAILED; }
  virtual int32_t ClearOP() { return PROVLOGIC_FAILED; }

  // Nobody calls these four.
  virtual bool IsGptDisk() = 0;
  virtual int32_t GetDriveLayout() = 0;
  virtual int32_t FillDiskLayoutVector() = 0;
  virtual int32_t UpdateDiskLayout(int64_t, int64_t, int8_t) = 0;

 protected:
  const uint32_t disk_;
  const Style style_;
  const uint64_t diskSize_;  // bytes
  std::vector<PARTITION_INFO_> partitions_;
};

class GPTPartitionWorkerImplMac : public BasePartitionWorkerImplMac {
 public:
  GPTPartitionWorkerImplMac(uint32_t disk, int64_t diskSize)
      : BasePartitionWorkerImplMac(disk, diskSize, kGPT) {}

  bool IsGptDisk() override { return true; }
  int32_t GetDriveLayout() override { return PROVLOGIC_OK; }
  int32_t FillDiskLayoutVector() override {
    partitions_.clear();
    return PROVLOGIC_OK;
  }
  int32_t UpdateDiskLayout(int64_t, int64_t, int8_t) override { return PROVLOGIC_OK; }
};

class MBRPartitionWorkerImplMac : public BasePartitionWorkerImplMac {
 public:
  MBRPartitionWorkerImplMac(uint32_t disk, int64_t diskSize)
      : BasePartitionWorkerImplMac(disk, diskSize, kMBR) {}

  bool IsGptDisk() override { return false; }
  int32_t GetDriveLayout() override { return PROVLOGIC_OK; }
  int32_t FillDiskLayoutVector() override { return PROVLOGIC_OK; }
  int32_t UpdateDiskLayout(int64_t, int64_t, int8_t) override { return PROVLOGIC_OK; }
};
