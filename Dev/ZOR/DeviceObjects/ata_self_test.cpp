#include "Dev/ZOR/DeviceObjects/ata_self_test.h"

#include <algorithm>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/DeviceObjects/frame.h"

namespace {

// The log is a ring of 21 entries of 24 bytes. A number from 1 on says which is the newest.
constexpr uint8_t kLogAddress = 0x06;
constexpr size_t kFirstEntry = 2, kEntry = 24, kEntries = 21, kNewest = 508;

// In the SMART data: what a running or the last test says of itself (the state above the tenths
// that remain), and how long tests take.
constexpr size_t kTestStatus = 363;
constexpr size_t kShortMinutes = 372, kExtendedMinutes = 373, kLongExtendedMinutes = 375;
constexpr uint8_t kRunning = 0xF0;

// What started the test.
constexpr uint8_t kShortTest = 0x01, kExtendedTest = 0x02;

ISILDevSmartSelfTest::eTestType TypeOf(uint8_t start) {
  if (start == kShortTest) return ISILDevSmartSelfTest::TYPE_SHORT;
  return start == kExtendedTest ? ISILDevSmartSelfTest::TYPE_EXTENDED
                                : ISILDevSmartSelfTest::TYPE_OTHER;
}

}  // namespace

SILATADevSmartExeOffLine::SILATADevSmartExeOffLine(const wchar_t* module, Owned<IAtaXfer> transfer)
    : module_(module),
      smart_(transfer->Clone()),
      logReader_(transfer->Clone()),
      command_(transfer.release()) {}

int SILATADevSmartExeOffLine::Execute(eSelfTestMode mode) {
  return Frame(module_, __func__).Run([&] { command_.SmartExeOffLine(mode == SELF_TEST_SHORT); });
}

int SILATADevSmartExeOffLine::AbortTest() {
  return Frame(module_, __func__).Run([&] { command_.AbortOffLineSelfTest(); });
}

int SILATADevSmartExeOffLine::GetLatestExeStatus(unsigned char& status) {
  return Frame(module_, __func__).Run([&] {
    const auto log = ReadLog();
    if (!log.empty()) status = log.front().status;
  });
}

int SILATADevSmartExeOffLine::GetProgPercentage(unsigned char& percent) {
  return Frame(module_, __func__).Run([&] {
    const int tenthsLeft = ReadSmartData().bytes[kTestStatus] & 0x0F;
    percent = static_cast<unsigned char>((10 - tenthsLeft) * 10);
  });
}

int SILATADevSmartExeOffLine::GetLogCount() { return kEntries; }

int SILATADevSmartExeOffLine::GetLogList(std::vector<ZOR_SelfTest_LogData>& log) {
  return Frame(module_, __func__).Run([&] {
    const auto entries = ReadLog();
    log.insert(log.end(), entries.begin(), entries.end());
  });
}

int SILATADevSmartExeOffLine::GetExpectedTime(unsigned& shortTest, unsigned& extendedTest) {
  constexpr unsigned kMinute = 60;
  constexpr uint8_t kTooLongForAByte = 0xFF;
  return Frame(module_, __func__).Run([&] {
    const SmartData data = ReadSmartData();
    const ByteView bytes(data.bytes, sizeof data.bytes);
    const bool isLong = bytes[kExtendedMinutes] == kTooLongForAByte;
    shortTest = bytes[kShortMinutes] * kMinute;
    extendedTest =
        (isLong ? bytes.Little16(kLongExtendedMinutes) : bytes[kExtendedMinutes]) * kMinute;
  });
}

bool SILATADevSmartExeOffLine::IsTestInProgress() {
  bool running = false;
  Frame(module_, __func__).Run([&] { running = ReadSmartData().bytes[kTestStatus] >= kRunning; });
  return running;
}

SILATADevSmartExeOffLine::SmartData SILATADevSmartExeOffLine::ReadSmartData() {
  SmartData data;
  IATASmartDevice::ATA_SMART_THRESHOLD_SEC thresholds;
  smart_.GetSmartData(data, thresholds);
  return data;
}

std::vector<ISILDevSmartSelfTest::ZOR_SelfTest_LogData> SILATADevSmartExeOffLine::ReadLog() {
  std::vector<uint8_t> sector(512);
  logReader_.DoSmartReadLogSector(sector, kLogAddress);
  // A log without entries has a revision and a checksum all the same.
  if (!ByteView(sector).HoldsData()) throw ZORCommandsLExcept(SILC_FAILED, 0, nullptr);
  return _ParseLog(ByteView(sector));
}

std::vector<ISILDevSmartSelfTest::ZOR_SelfTest_LogData> SILATADevSmartExeOffLine::_ParseLog(
    const ByteView& log) const {
  std::vector<ZOR_SelfTest_LogData> entries;
  if (log[kNewest] == 0) {
    TP_LOG(module_, Info, L"Log info is empty");
    return entries;
  }
  size_t position = std::min<size_t>(log[kNewest], kEntries);
  for (size_t visited = 0; visited < kEntries; ++visited) {
    position = position == 0 ? kEntries - 1 : position - 1;
    const ByteView entry = log.Part(kFirstEntry + position * kEntry, kEntry);
    const eTestType type = TypeOf(entry[0]);
    if (type == TYPE_OTHER && entry[1] == 0) continue;  // never written
    entries.push_back(
        {type, static_cast<uint8_t>(entry[1] >> 4), entry.Little16(2), entry.Little32(5)});
  }
  return entries;
}
