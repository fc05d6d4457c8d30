// The one FIT there is.

#pragma once

#include <memory>

#include "Dev/BL/TELEMETRY/engine.h"
#include "Dev/BL/TELEMETRY/report_collector.h"
#include "Dev/BL/TELEMETRY/scheduler.h"
#include "Dev/BL/TELEMETRY/waits.h"

class TelemetryEngine final : public FIT {
 public:
  void Release() override;
  void CreateSCHEThread() override;
  int CreateUninstallReportData() override;
  void CollectCrashData(Json::Value& report) override;
  int SendCrashData(Json::Value& report) override;
  void SetHOSTOPS(const ICPLManager* platform) override { platform_ = platform; }
  int SetTimeChangeEvent() override;
  int SendFITImmediately() override;
  int SendDataToServer(unsigned diskIndex) override;
  int UpdateTransferHistory(unsigned diskIndex) override;
  int SendFeedback(const std::vector<std::string>& serialNumbers, const std::string& opinion,
                   unsigned remarks) override;
  COL* GetCollector() override { return &collector_; }
  int CheckAvailableAndSend(REPO::FIT_REPORT_TYPE type) override;
  int SendFITSmartDataAndTelemetryToServer(long long time) override;
  int SendUnistallFITData() override;
  void PauseTelemetryCollection() override { waits_.Pause(); }
  void ResumeTelemetryCollection() override { waits_.Resume(); }
  void Stop() override { waits_.Stop(); }

  // The report, with this time in it; as it was when it is no JSON object.
  static std::string AddTimeStamp(const std::string& json, long long time);

 private:
  class SchedulerNotice : public ISchedulerNotify {
   public:
    explicit SchedulerNotice(FIT& owner) : owner_(owner) {}
    int IsTimeToCheckFIT() override { return owner_.CheckAvailableAndSend(REPO::kSmart); }

   private:
    FIT& owner_;
  };

  bool IsDue(long long now) const;
  void SendWhenDue();
  void SendSmartReport(long long time);
  int StoreUninstallReport() const;
  bool Send(const std::string& report, REPO::FIT_REPORT_TYPE type) const;

  Waits waits_;
  std::atomic<const ICPLManager*> platform_{nullptr};
  ReportCollector collector_{waits_};
  SchedulerNotice notice_{*this};
  SCHE scheduler_;
};
