// The objects through which the system asks something of a drive. The manager makes them.
//
//   const auto info = Make<ISILDevInfo>(*manager, index);
//   if (info && info->Execute() == DEV_OK) Show(info->GetMN());
//
// Set the inputs that an interface has, call `Execute`, read the getters. Each
// `Execute` asks the drive again and replaces what the one before it had found. Texts belong to the
// object and last until its next `Execute` or `Release`; a text that the drive doesn't give is
// null. Before the first `Execute` there are no texts, numbers are 0 and flags false. After a
// failure the getters may hold a part of the answer.
//
// One thread at a time uses an object. The order of the virtual operations is part of the contract
// with separately built plug-ins.

#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "Dev/ZOR/ZORCommon/interface_ids.h"

// Answers of `Execute` and the operations like it. Callers treat every value but 1 as failure.
enum eDevResult : int32_t {
  DEV_OK = 1,
  DEV_NO_DATA = 2,  // cards, flash drives and portable NVMe drives: no usable answer
  DEV_STD_EXCEPTION = 5,
  DEV_FAILED = 6,  // the drive or the road to it refused, or the inputs were refused unsent

  // Firmware updates alone say more.
  DEV_BUSY = 7,
  DEV_STATUS_NOT_GOOD = 11,
  DEV_OPEN_FAILED = 12,
  DEV_REQUEST_FAILED = 13,
  DEV_TRANSFER_FAILED = 14,
};

// Who a drive is.
class ISILDevInfo {
 public:
  static constexpr const char* kInterface = kInterfaceDevInfo;

  virtual ~ISILDevInfo() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
  virtual const char* GetSN() = 0;
  virtual const char* GetMN() = 0;
  virtual const char* GetFR() = 0;
  virtual const char* GetRB() = 0;   // digits from the vendor's read buffer
  virtual const char* GetORV() = 0;  // NVMe: further identify text
  virtual const char* GetManufacturer() = 0;
  virtual bool IsTypeSSD() = 0;
  virtual int GetHighestSataMode() = 0;
  virtual int GetCurrentSataMode() = 0;
  virtual int GetAtaStd() = 0;
  virtual double GetNvmeStd() = 0;  // 1.2 for NVMe 1.2
  virtual unsigned GetMultiSector() = 0;
  virtual unsigned long long GetSectorSize() = 0;  // bytes
  virtual unsigned long long GetWWID() = 0;

  // A number of blocks; for drives asked by SCSI the address of the last one.
  virtual unsigned long long GetMaxLba() = 0;

  virtual bool IsSecurityLocked() = 0;
  virtual bool IsTrimSupported() = 0;
  virtual bool IsHMBSupported() = 0;
  virtual bool IsHMBEnabled() = 0;

  // The bridge's firmware version, asked for at each call, before `Execute` as well. Empty where
  // there is no bridge; null when a USB-SATA bridge refuses.
  virtual const char* GetBBVersion() = 0;
};

// How a drive is. The table has `GetSmartCount` rows and `GetSmartTypeCount` columns.
class ISILDevSMARTInfo {
 public:
  static constexpr const char* kInterface = kInterfaceDevSmartInfo;

  // Of `GetHealthStatus` and `GetTBWStatus`.
  enum eState : int32_t { NOT_EVALUATED = 0, CRITICAL = 1, FAIR = 2, GOOD = 3 };

  virtual ~ISILDevSMARTInfo() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
  virtual const char* GetSmartDataBuf() = 0;  // the table as one text
  virtual int GetPOC() = 0;                   // power cycles
  virtual unsigned long long GetTBW() = 0;    // bytes written
  virtual int GetTBWStatus() = 0;
  virtual int GetHealthStatus() = 0;
  virtual unsigned short GetTemperatureCelsius() = 0;
  virtual int GetSmartTypeCount() = 0;
  virtual size_t GetSmartCount() = 0;
  virtual const char* GetHeader(char column) = 0;  // null: no such column

  // Writes a cell's text, cut to `size` - 1 characters and terminated. A cell that doesn't exist
  // writes nothing, and so does a size of 0.
  virtual void GetSmartStr(char row, char column, char* text, unsigned char size) = 0;

  virtual bool IsCheckSumValidate() = 0;
  virtual bool IsSmartOfflineDataColEnabled() = 0;
  virtual bool IsTempAbnormal() = 0;
  virtual bool IsHealthFair() = 0;
  virtual bool IsHealthCritical() = 0;
  virtual bool IsReadOnlyMode() = 0;
};

// Whether a drive is genuine: carries a challenge to it and brings the answer back. Neither is
// looked into.
class ISILDevSSDAuth {
 public:
  static constexpr const char* kInterface = kInterfaceDevSsdAuth;

  virtual ~ISILDevSSDAuth() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;

  // The answer, 512 bytes, after a successful `Execute`; before that the challenge.
  virtual const std::vector<unsigned char>& GetPayload() = 0;

  // A new challenge for each `Execute`: an answer takes the place of its challenge.
  virtual void SetPayload(const std::vector<unsigned char>& challenge) = 0;
};

// Takes new firmware to a drive. The image stays the caller's and must last until `Execute`
// returns.
class ISILDevFWUpdate {
 public:
  static constexpr const char* kInterface = kInterfaceDevFwUpdate;

  virtual ~ISILDevFWUpdate() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
  virtual void SetFWFileBuffer(const unsigned char* image) = 0;
  virtual void SetFWFileSize(unsigned bytes) = 0;
};

// The self-tests of an ATA drive. A test runs inside the drive: whoever started it asks now and
// then how far it is, through any object. Out-parameters are written on success only.
class ISILDevSmartSelfTest {
 public:
  static constexpr const char* kInterface = kInterfaceDevSmartSelfTest;

  enum eSelfTestMode : int32_t { SELF_TEST_SHORT = 0, SELF_TEST_EXTENDED = 1 };
  enum eTestType : int32_t { TYPE_SHORT = 0, TYPE_EXTENDED = 1, TYPE_OTHER = 2 };

  struct ZOR_SelfTest_LogData {
    int32_t testType = TYPE_SHORT;
    uint8_t status = 0;          // 0 to 15, as ATA defines them: 0 passed, 1 aborted, 15 running
    uint64_t lifeTimestamp = 0;  // power-on hours
    uint64_t failingLBA = 0;
  };

  virtual ~ISILDevSmartSelfTest() = default;
  virtual void Release() = 0;
  virtual int Execute(eSelfTestMode mode) = 0;
  virtual int AbortTest() = 0;
  virtual int GetLatestExeStatus(unsigned char& status) = 0;  // unchanged while the log is empty
  virtual int GetProgPercentage(unsigned char& percent) = 0;
  virtual int GetLogCount() = 0;                                       // entries that fit the log
  virtual int GetLogList(std::vector<ZOR_SelfTest_LogData>& log) = 0;  // appends, newest first
  virtual int GetExpectedTime(unsigned& shortTest, unsigned& extendedTest) = 0;  // seconds
  virtual bool IsTestInProgress() = 0;  // false when nobody knows
};

// A 32-bit register of an ATA drive's controller.
class ISILDevSFRRead {
 public:
  static constexpr const char* kInterface = kInterfaceDevSfrRead;

  virtual ~ISILDevSFRRead() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
  virtual void SetTCMAddr(unsigned long long address) = 0;
  virtual unsigned long long GetBufAddr() = 0;  // the value that was read
};

class ISILDevSFRWrite {
 public:
  static constexpr const char* kInterface = kInterfaceDevSfrWrite;

  virtual ~ISILDevSFRWrite() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
  virtual void SetBufAddr(unsigned long long address, unsigned long long value) = 0;
};

// Opens and closes the vendor commands of an ATA drive.
class ISILDevVUEnable {
 public:
  static constexpr const char* kInterface = kInterfaceDevVuEnable;

  virtual ~ISILDevVUEnable() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
};

class ISILDevVUDisable {
 public:
  static constexpr const char* kInterface = kInterfaceDevVuDisable;

  virtual ~ISILDevVUDisable() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
};

// Sends an ATA drive to sleep at once.
class ISILDevSTDBImm {
 public:
  static constexpr const char* kInterface = kInterfaceDevStandbyImmediate;

  virtual ~ISILDevSTDBImm() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
};

// Ends an ATA drive's automatic off-line collection of SMART data.
class ISILDevSmartDisableOffline {
 public:
  static constexpr const char* kInterface = kInterfaceDevSmartDisableOffline;

  virtual ~ISILDevSmartDisableOffline() = default;
  virtual void Release() = 0;
  virtual int Execute() = 0;
};
