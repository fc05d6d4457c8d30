// Memory cards and flash drives, which are reached by reads of their raw disk alone.

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommon/raw_disk_transfer.h"
#include "Dev/ZOR/ZORCommon/results.h"

class MacGenericXfer : public IGenericXfer {
 public:
  explicit MacGenericXfer(const char* devicePath) : path_(devicePath ? devicePath : "") {}

  void Release() override { delete this; }
  IGenericXfer* Clone() override { return new MacGenericXfer(path_.c_str()); }
  std::string GetDevPath() override { return path_; }

  int Open(bool) override { return SILC_FAILED; }
  int Close() override { return SILC_OK; }
  int DataRead(long long, eSeekPosition, void*, unsigned) override { return SILC_FAILED; }
  int DataWrite(long long, eSeekPosition, void*, unsigned) override { return SILC_FAILED; }
  int GetDiskSize(unsigned long long&, unsigned long long&) override { return SILC_FAILED; }
  int EnterHealthModeAndCheckSign(char*) override { return SILC_FAILED; }
  int EnterHealthMode(char*) override { return SILC_FAILED; }
  int ExitHealthMode(char*) override { return SILC_FAILED; }
  int ExecuteFirstCmd(unsigned char*, char*) override { return SILC_FAILED; }

 private:
  std::string path_;
};
