// The telemetry controller: how the UI manager commands the telemetry feature, and hears of it.
//
//   controller->Init(&listener);
//   controller->SetMessageHandler(relay);
//   controller->StartFITThread();
//
// Any thread may call. Each command is queued for the feature and returns at once; a result says
// that it was handed on, not what became of it.

#pragma once

#include <string>

class INotifyUIM;
class MsgHandler;

class IFITC {
 public:
  virtual ~IFITC() = default;  // its owner deletes it, after the relay has ended

  // Both are lent. The listener comes first, so that it hears every answer.
  virtual void Init(INotifyUIM* listener) = 0;
  // Hears the answers of the telemetry feature in this relay, beside the user interfaces.
  virtual void SetMessageHandler(MsgHandler* relay) = 0;

  virtual bool RequestUnloadComponents() = 0;
  virtual bool SetTimerEvent() = 0;  // the system's time has changed
  virtual bool SendFITImmediately() = 0;
  virtual bool SendDataToServer(unsigned disk) = 0;
  virtual bool StartFITThread() = 0;
  // INotifyUIM::UninstallreportComplete follows when the last report is stored, or can't be.
  virtual bool PrepareUninstallMessage() = 0;
  virtual bool UpdateSMART() = 0;
  virtual void GetFeatureUsage() = 0;  // INotifyUIM::GetFeatureUsageComplete gives the answer
  virtual void SetFeatureUsage(std::string&& usage) = 0;
  virtual void IncrementBannerClickCount() = 0;
  virtual void UpdateRIRAAllDiskInfoFile() = 0;
  virtual void FITPauseSending() = 0;
  virtual void FITResumeSending() = 0;
};

// The library's export. `out` stays null on failure.
extern "C" void CreateNew_FIT(IFITC** out);
