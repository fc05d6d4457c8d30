// The telemetry engine: reports on the host and its drives to the maker, weekly or at once.
//
//   auto engine = HandedOut<FIT>(GetNewFIT);
//   engine->SetHOSTOPS(platform);
//   engine->GetCollector()->SetDIMHolder(holder);
//   engine->CreateSCHEThread();
//
// Any thread may call, but for `Release`, which comes last. Operations that send take as long as
// the server needs, minutes at the worst; `Release` ends them. Results are 1 for success and 2 for
// failure unless it says otherwise; nothing is thrown.

#pragma once

#include <json/json.h>

#include <string>
#include <vector>

#include "Dev/BL/TELEMETRY/collector.h"
#include "Dev/BL/TELEMETRY/report_sender.h"

class FIT {
 public:
  virtual ~FIT() = default;
  // Ends the scheduler's thread and frees the engine, once no other thread is in it. Never from one
  // of the collector's callbacks.
  virtual void Release() = 0;

  // Starts the scheduler, which checks now, and then at its times of day, whether the weekly report
  // is due. One that already runs is ended first.
  virtual void CreateSCHEThread() = 0;

  // Brings the stored uninstall report up to date; nothing without one. Always 1.
  virtual int CreateUninstallReportData() = 0;

  // Adds the application's name and version to a crash report.
  virtual void CollectCrashData(Json::Value& report) = 0;
  virtual int SendCrashData(Json::Value& report) = 0;

  // Lent by the caller, and needed wherever something is sent. Null is accepted.
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;

  // The host's clock was changed: the scheduler looks at it anew.
  virtual int SetTimeChangeEvent() = 0;

  // Sends the stored report, or a fresh one, and the drives' telemetry. Always 1: what doesn't
  // arrive is only logged, and the next weekly report is due a week from now all the same.
  virtual int SendFITImmediately() = 0;

  // Sends the log of one drive; 1 when all of it has arrived.
  virtual int SendDataToServer(unsigned diskIndex) = 0;
  // Notes that this drive's log was asked for, sent or not. 1 noted, 0 not.
  virtual int UpdateTransferHistory(unsigned diskIndex) = 0;

  // 1 sent, 3 not, 6 nothing to send it with.
  virtual int SendFeedback(const std::vector<std::string>& serialNumbers,
                           const std::string& opinion, unsigned remarks) = 0;

  // The engine's own; lives as long as the engine.
  virtual COL* GetCollector() = 0;

  // For a SMART report: sends it when it is due, as the scheduler does. For an uninstall report:
  // brings the stored one up to date. Nothing for the others.
  virtual int CheckAvailableAndSend(REPO::FIT_REPORT_TYPE type) = 0;
  // Sends the stored report and the drives' telemetry, stamped with this time: nanoseconds since
  // 1970. Always 1.
  virtual int SendFITSmartDataAndTelemetryToServer(long long time) = 0;

  // Sends the stored uninstall report, an empty text without one. It is gone then.
  virtual int SendUnistallFITData() = 0;

  // Holds a weekly report back, for two minutes at most.
  virtual void PauseTelemetryCollection() = 0;
  virtual void ResumeTelemetryCollection() = 0;

  // Ends whatever the engine waits for, for good: what is being sent, and all that is asked later,
  // fails soon.
  virtual void Stop() = 0;
};

// The export of the library TELEMETRY: 1, and a new engine; else 2.
extern "C" int GetNewFIT(FIT** out);
