// The self-tests of an ATA drive.

#pragma once

#include "Dev/Foun/byte_view.h"
#include "Dev/ZOR/ZORCommands/ata_logs.h"
#include "Dev/ZOR/ZORCommands/ata_smart.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"

// Keeps nothing between calls: each asks the drive.
class SILATADevSmartExeOffLine : public ISILDevSmartSelfTest {
 public:
  // Takes over the transfer, but `module` is only pointed to, so that text must outlive the
  // object.
  SILATADevSmartExeOffLine(const wchar_t* module, Owned<IAtaXfer> transfer);

  // Ends the object's life: it must come from `new`, and no pointer to it may be used afterwards.
  void Release() override { delete this; }
  int Execute(eSelfTestMode mode) override;
  int AbortTest() override;
  int GetLatestExeStatus(unsigned char& status) override;
  int GetProgPercentage(unsigned char& percent) override;
  int GetLogCount() override;
  int GetLogList(std::vector<ZOR_SelfTest_LogData>& log) override;
  int GetExpectedTime(unsigned& shortTest, unsigned& extendedTest) override;
  bool IsTestInProgress() override;

 private:
  using SmartData = IATASmartDevice::ATA_SMART_READ_DATA_SEC;
  // Hands the sector back by value, so callers work on their own copy.
  SmartData ReadSmartData();
  std::vector<ZOR_SelfTest_LogData> ReadLog();
  // Works on bytes that were already read. Being const, it can't change the object's members.
  std::vector<ZOR_SelfTest_LogData> _ParseLog(const ByteView& log) const;

  const wchar_t* const module_;
  ATASmartDevice smart_;
  ATASmartReadLogSector logReader_;
  ATASmartExeOffLineDevice command_;
};

using ZORUsbAtaDevSmartExeOffLine = SILATADevSmartExeOffLine;
