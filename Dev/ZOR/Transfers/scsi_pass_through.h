// SCSI commands for portable drives, through their kernel driver.
//
// `MacSAT` serves drives behind USB-SATA bridges, `MacSNT` those behind USB-NVMe bridges. They
// differ in what a result says: `MacSAT` answers 13 when the drive refuses a command, `MacSNT`
// answers 1, and its caller has to look at the sense data.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/Transfers/drive_turns.h"
#include "Dev/ZOR/ZORCommon/scsi_transfer.h"

// What the two have in common. Each transfer opens itself when needed.
class DriverScsiXfer : public IScsiXfer {
 public:
  explicit DriverScsiXfer(const char* devicePath) : path_(devicePath ? devicePath : "") {}

  void Release() override { delete this; }
  std::string GetDevPath() override { return path_; }
  IDriveTurn* TakeTurn() override { return TakeTurnAt(path_); }
  const void* GetSenseData() override { return sense_; }  // of the last command that completed
  int Open() override;
  int Close() override;
  int NonData(unsigned char* cdb, unsigned long cdbLength, unsigned timeout) override;
  int DataIn(unsigned char* cdb, unsigned long cdbLength, std::vector<unsigned char>& data,
             unsigned timeout) override;
  int DataOut(unsigned char* cdb, unsigned long cdbLength, const std::vector<unsigned char>& data,
              unsigned timeout) override;

 protected:
  // Runs a transfer. What it throws ends in the operations above.
  virtual int _DataInOut(const unsigned char* cdb, unsigned long cdbLength,
                         const std::vector<unsigned char>& data, unsigned timeout,
                         unsigned char direction) = 0;

  // One command; a result of `MacDriverUtility`. Keeps the sense data of a completed one.
  int Send(const unsigned char* cdb, unsigned long cdbLength,
           const std::vector<unsigned char>& data, unsigned timeout, unsigned char direction,
           unsigned char& status);

  std::string path_;
  uint64_t entryId_ = 0;  // 0: not open
  unsigned char sense_[kSenseLength] = {};
};

// 1; 13 refused, and the sense data says why; 7 cannot be opened; 6 the driver failed the request.
class MacSAT : public DriverScsiXfer {
 public:
  using DriverScsiXfer::DriverScsiXfer;
  IScsiXfer* Clone() override { return new MacSAT(path_.c_str()); }
  int Open() override;  // 2 when the path names no driver

 private:
  int _DataInOut(const unsigned char* cdb, unsigned long cdbLength,
                 const std::vector<unsigned char>& data, unsigned timeout,
                 unsigned char direction) override;
};

// 1: the drive answered, maybe with a refusal, and then there is always sense data. `DataIn`
// answers 7 when the drive cannot be opened and 13 when the driver failed the request, the other
// two answer 2 for both.
class MacSNT : public DriverScsiXfer {
 public:
  using DriverScsiXfer::DriverScsiXfer;
  IScsiXfer* Clone() override { return new MacSNT(path_.c_str()); }

  int DataIn(unsigned char* cdb, unsigned long cdbLength, std::vector<unsigned char>& data,
             unsigned timeout) override;

 private:
  int _DataInOut(const unsigned char* cdb, unsigned long cdbLength,
                 const std::vector<unsigned char>& data, unsigned timeout,
                 unsigned char direction) override;
};
