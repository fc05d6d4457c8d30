// The one COL there is, with what only the engine asks of it.
//
// Its files lie in the user's product folder, each replaced as a whole:
//
// | File              | Holds                                                                |
// |-------------------|----------------------------------------------------------------------|
// | smartData         | the SMART report that is sent next                                   |
// | FITConfig         | when the last one was sent: nanoseconds since 1970, in digits        |
// | FITFeatureUsage   | how often the user interface's features were used, as a JSON text    |
// | FITBCC            | how often banners were clicked, in digits                            |
// | FITTemp, FITPerf  | JSON texts that the home dashboard writes                            |
// | SYS_HIST.txt      | the drives whose logs were asked for; the home dashboard reads it    |
// | FITPSSD           | the portable drives that were seen (portable_drives.h)               |
// | FT, FITStartUpData| when power-off events were last collected, and the service's starts  |

#pragma once

#include <mutex>
#include <vector>

#include "Dev/BL/TELEMETRY/collector.h"
#include "Dev/BL/TELEMETRY/drive_objects.h"
#include "Dev/BL/TELEMETRY/waits.h"

class FITDiskInfo;

class ReportCollector : public COL {
 public:
  explicit ReportCollector(const Waits& waits) : waits_(waits) {}

  int UpdateSMARTInfoFromFile() override;
  void SetZOR(const ISILManager* manager, const ISILDevIndexList* drives) override;
  void SetDIMHolder(const IDIMHolder* holder) override;
  std::string ReadFeatureUsageFromFile() override;
  void WriteFeatureUsageToFile(const std::string& usage) override;
  void IncrementBannerClickCount() override;
  int UpdateRiraAllDiskInfoFile() override;
  void SetFeatureCallbacks(AskPermission ask, SetRunning setRunning) override;

  // The stored SMART report; it is built when there is none. 1 read, 2 there is none.
  int GetSMARTInfoFromFile(std::string& report);
  // Once this report has been sent. One that has taken its place meanwhile stays.
  void DeleteSMARTFile(const std::string& sent);

  // When a SMART report was last sent; 0 never.
  long long GetLastSMARTTime() const;
  int UpdateLastSMARTTime(long long time) const;  // 1 noted, 0 not

  // The logs that drives keep for the maker. 1 when there are any, else 2.
  int GetTelemetryInfo(std::vector<std::string>& records) const;
  int ExtractDumpFromDevice(unsigned drive, std::vector<std::string>& records) const;

  // Notes in SYS_HIST.txt that this drive's log was asked for. 1 noted, 0 not.
  int UpdateTransferHistory(unsigned drive);

  // The other reports. Empty when they can't be written.
  int GetUninstallStr(std::string& report) const;  // always 1
  static std::string MakeUserFeedback(const std::vector<std::string>& serialNumbers,
                                      const std::string& opinion, unsigned remarks);

 private:
  // What others have lent, as it is at one moment.
  struct Lent {
    const IDIM* Drives() const { return holder ? holder->GetDIM() : nullptr; }
    const ISIM* Host() const { return holder ? holder->GetSIM() : nullptr; }

    const IDIMHolder* holder = nullptr;
    Storage storage;
    AskPermission ask;
    SetRunning setRunning;
  };
  Lent GetLent() const;
  int AskCollectToFeat() const;
  int SetFeatureFlag(bool isRunning) const;
  bool AwaitPermission() const;

  bool StoreReport();
  std::string MakeSMARTData(const ISIM* host, FITDiskInfo& drives);
  static int ReadBannerClickCount();

  // What `ask` is told by the drives' logs; nothing before the collector knows any drives.
  template <class Ask>
  std::vector<std::string> FromLogs(const char* function, Ask ask) const;

  const Waits& waits_;

  mutable std::mutex lentMutex_;
  Lent lent_;

  std::mutex reportLock_;  // of smartData, while it is built or read
  std::mutex countsLock_;  // of files that are read, changed and written
};
