// The one REPO there is.

#pragma once

#include <atomic>

#include "Dev/BL/TELEMETRY/report_sender.h"

class ReportPoster : public REPO {
 public:
  // A send ends soon after `stop` is set, and fails.
  explicit ReportPoster(const std::atomic<bool>* stop = nullptr) : stop_(stop) {}

  bool SendReport(const std::string& body, FIT_REPORT_TYPE type) override;
  void SetHOSTOPS(const ICPLManager* platform) override { platform_ = platform; }

 private:
  bool _SendReportImp(const std::string& body, FIT_REPORT_TYPE type) const;

  const std::atomic<bool>* const stop_;
  const ICPLManager* platform_ = nullptr;
};
