/*
 * Offers cleaning and classification behind one interface. The clean operations run on the
 * caller's thread and return their result. A classification scan runs as a job in `scans_`, and
 * its end is told through the callback by a job in `reports_`.
 */
#include "outside/include/drivelogic.h"

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/job_queue.h"
#include "outside/drivelogic/classification.h"
#include "outside/drivelogic/clean_handlers.h"

namespace {

constexpr wchar_t kModule[] = L"DRIVELOGIC";

// Holds its own totals, so a later scan or clearing doesn't change them. The reference from
// GetDetails ends with Release.
class ClassifyResult : public IClassifyResult {
 public:
  explicit ClassifyResult(std::vector<CLASSIFY_DETAILS_INFO> details)
      : details_(std::move(details)) {}
  void Release() override { delete this; }
  const std::vector<CLASSIFY_DETAILS_INFO>& GetDetails() override { return details_; }

 private:
  const std::vector<CLASSIFY_DETAILS_INFO> details_;
};

class DriveLogic : public IDRIVELOGIC {
 public:
  ~DriveLogic() override {
    // Set before the queues are closed, so that a running walk ends at its next entry.
    isStopped_ = true;
    reports_.Close();  // first, so that the scan's own end isn't told any more
    scans_.Close();
  }
  void Release() override { delete this; }

  uint32_t InitCleanHandlers(const std::string& volume) override {
    return Try(__func__, [&] { return handlers_.Prepare(volume); });
  }
  uint32_t ScanCleanHandlers(std::vector<CLEAN_HANDLE_INFO>& out) override {
    return Try(__func__, [&] { return handlers_.Scan(out); });
  }
  uint32_t PurgeCleanHandlers(const std::vector<CLEAN_SELECTION>& selection,
                              std::vector<VolumeBytes>& freed) override {
    return Try(__func__, [&] { return handlers_.Purge(selection, freed); });
  }
  void DeactivateCleanHandlers() override { handlers_.Forget(); }

  void StartClassifyScan(const std::string& path, uint64_t usedSpace,
                         uint64_t totalSpace) override {
    CLASSIFY_SCAN_RESULT result{DRIVELOGIC_BUSY, path, 0, 0, totalSpace, usedSpace, {}};
    const bool isQueued = AtBoundary(kModule, __func__, [&] {
      // One scan at a time. A request during another scan is answered through the callback with
      // DRIVELOGIC_BUSY and zero counts.
      if (isScanning_.exchange(true)) return Report(result);
      scans_.Start([this, result]() mutable {
        result.result = static_cast<int32_t>(
            Try("StartClassifyScan", [&] { return classification_.Scan(result); }));
        // Cleared before the report, so the callback may start the next scan at once.
        isScanning_ = false;
        Report(result);
      });
    });
    if (!isQueued) isScanning_ = false;  // the next one may have better luck
  }
  void ClearClassifyScanResults() override { classification_.Forget(); }
  IClassifyResult* GetVolumeClassifyResult(const std::string& volume) override {
    return AtBoundary(kModule, __func__, nullptr, [&]() -> IClassifyResult* {
      auto known = classification_.Known(volume);
      // Null unless all volumes of the device are known. Otherwise the caller owns the object and
      // ends it with Release.
      return known ? new ClassifyResult(std::move(*known)) : nullptr;
    });
  }
  void SetClassifyScanCallback(void (*ended)(CLASSIFY_SCAN_RESULT)) override { ended_ = ended; }

  // This library asks the system itself.
  void SetHOSTOPS(const ICPLManager*) override {}
  void SetDIM(IDIM*) override {}

 private:
  template <class Body>
  static uint32_t Try(const char* function, Body&& body) {
    return AtBoundary(kModule, function, DRIVELOGIC_OTHER, std::forward<Body>(body));
  }

  void Report(const CLASSIFY_SCAN_RESULT& result) {
    reports_.Start([this, result] {
      // Read when the job runs, so the callback set by then is the one called. Without one the
      // report is dropped.
      if (const auto ended = ended_.load()) ended(result);
    });
  }

  CleanHandlers handlers_;
  std::atomic<bool> isStopped_{false}, isScanning_{false};
  // Keeps a reference to `isStopped_`, which must therefore be declared before it.
  Classification classification_{isStopped_};
  std::atomic<void (*)(CLASSIFY_SCAN_RESULT)> ended_{nullptr};
  // Declared last and so destroyed first, as their jobs use the members above.
  JobQueue scans_{kModule}, reports_{kModule};
};

}  // namespace

// The caller gives the object back with Release.
extern "C" EXPORTED IDRIVELOGIC* CreateNew_DRIVELOGIC() {
  return AtBoundary(kModule, __func__, nullptr, []() -> IDRIVELOGIC* { return new DriveLogic; });
}
