// Memory cards and flash drives, which are reached by reads of their raw disk alone.
//
// The maker's cards watch the sectors that are read: certain series of reads are commands. Each
// read therefore goes to the card once, as it is, and one that brings less than asked has failed.

#pragma once

#include <cstdint>
#include <string>

#include "Dev/Foun/release.h"
#include "Dev/ZOR/ZORCommon/drive_turn.h"
#include "Dev/ZOR/ZORCommon/raw_disk_transfer.h"
#include "Dev/ZOR/ZORCommon/results.h"

// `devicePath` is a disk node such as "/dev/rdisk4". Results: 1 done, 2 failed.
//
// Closing, which destruction does too, first takes a card out of health mode that is still in it.
class MacGenericXfer : public IGenericXfer {
 public:
  explicit MacGenericXfer(const char* devicePath) : path_(devicePath ? devicePath : "") {}
  MacGenericXfer(const MacGenericXfer&) = delete;
  MacGenericXfer& operator=(const MacGenericXfer&) = delete;
  ~MacGenericXfer() override { Close(); }

  void Release() override { delete this; }
  IGenericXfer* Clone() override { return new MacGenericXfer(path_.c_str()); }
  std::string GetDevPath() override { return path_; }

  // Where the user may not read the node, an administrator is asked to make it the user's. That
  // waits for the answer, and the node stays the user's afterwards. Another transfer of this
  // process that has the disk open is waited for.
  int Open(bool) override;
  int Close() override;
  int DataRead(long long offset, eSeekPosition, void* data, unsigned length) override;
  int DataWrite(long long, eSeekPosition, void*, unsigned) override { return SILC_FAILED; }
  // 0: the disk has no size.
  int GetDiskSize(unsigned long long& sectors, unsigned long long& sectorSize) override;

  int EnterHealthModeAndCheckSign(char* buffer) override;
  int EnterHealthMode(char* buffer) override;
  int ExitHealthMode(char* buffer) override;
  int ExecuteFirstCmd(unsigned char* command, char* buffer) override;

 private:
  struct EntrySeries;
  static const EntrySeries kSeriesA, kSeriesB;

  static bool _GetAuthorization(const std::string& path);  // raw_disk_access.cpp

  bool ReadSector(uint64_t sector, char* buffer);
  void ReadHealthRecord(const EntrySeries& series, char* buffer);
  bool ReadExitSeries(char* buffer);

  std::string path_;
  int descriptor_ = -1;
  Owned<IDriveTurn> turn_;  // as long as the disk is open
  bool inHealthMode_ = false;
};

// Whether `path` names a disk that is there.
bool CheckPathExist(const std::string& path);
