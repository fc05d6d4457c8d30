// Results of updates that show only later: that of a firmware update after the drive's next power
// cycle, that of the drive acceleration at a later stage of its own. They wait in files, through
// any restart, until the server has them.
//
// Files are replaced as a whole, and only after the server's answer. So no result is lost; one is
// reported twice when the process ends just between the two.

#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "Dev/BL/VERMGR/update_messages.h"

// True: the server has the result. Called without a lock.
using ReportResult = std::function<bool(const _T3DataSet&)>;

// A list of {"SN", "TARGETVER", "POC"}: the revision to come, and how often the drive had been
// powered on.
class FirmwareResults {
 public:
  void Add(const std::string& serialNumber, const std::string& targetRevision,
           unsigned powerOnCount);
  // Reports what this drive's updates have come to, if it has been powered on anew. After one
  // failed report nothing more is reported until EndCheck.
  void Check(const std::string& serialNumber, const std::string& firmwareRevision,
             unsigned powerOnCount, const ReportResult& report);
  // After the last drive. Removes a file that is no list: it would refuse all new entries.
  void EndCheck();

 private:
  std::atomic<bool> serverIsAway_{false};
};

// One record: {"SN", "TARGETVER", "VARDENSTATE": 0 recorded, 1 under way}.

void SetAccelerationResult(const std::string& serialNumber, const std::string& targetVersion,
                           unsigned char state);
// Stage 0 begins a new record from the two texts; all others go by what is stored.
void CheckAccelerationResult(const std::string& serialNumber, const std::string& targetVersion,
                             unsigned char stage, const ReportResult& report);
void DeleteAccelerationResult();
