// The collector: gathers what the telemetry engine reports, and keeps its files in the user's
// product folder.

#pragma once

#include <functional>
#include <string>

class IDIM;
class ISILDevIndexList;
class ISILManager;
class ISIM;

// Where the collector finds the managers of disk and system information. Asked anew each time; null
// when there is none.
class IDIMHolder {
 public:
  virtual const IDIM* GetDIM() const = 0;
  virtual const ISIM* GetSIM() const = 0;
  virtual ~IDIMHolder() = default;
};

// Each engine has one (engine.h). Any thread may call.
class COL {
 public:
  static constexpr char TALVERON_NAME[] = "Orvenda Talveron";

  // Feature results: 1 yes or done, anything else no.
  using AskPermission = std::function<int()>;
  using SetRunning = std::function<int(bool)>;

  virtual ~COL() = default;

  // Builds a fresh SMART report and stores it: 1 stored, 2 not, 0 after an exception. While the
  // permission is refused it asks again, for 100 seconds.
  virtual int UpdateSMARTInfoFromFile() = 0;

  // What is set here belongs to the caller, who keeps it until the engine's end. A later call
  // replaces it for reports that begin after it.
  virtual void SetZOR(const ISILManager* manager, const ISILDevIndexList* drives) = 0;
  virtual void SetDIMHolder(const IDIMHolder* holder) = 0;

  // Counts of the user interface's features, as the text that it has handed over; empty when there
  // is none.
  virtual std::string ReadFeatureUsageFromFile() = 0;
  virtual void WriteFeatureUsageToFile(const std::string& usage) = 0;

  virtual void IncrementBannerClickCount() = 0;

  // Remembers the portable drives that are attached now. 1 done, 0 not.
  virtual int UpdateRiraAllDiskInfoFile() = 0;

  // `ask` tells whether a report may be built now, `setRunning(false)` hears that it has been. They
  // run on any thread that builds a report. Set once: later ones are ignored.
  virtual void SetFeatureCallbacks(AskPermission ask, SetRunning setRunning) = 0;
};
