// The desktop application's door to the service: the JavaScript class UIBRIDGE.
//
//   const bridge = new UIBRIDGE();
//   bridge.startUIMGRMessageServer("TalUI", message => ...);   // answers and events of the service
//   bridge.registerService(outcome => ...);                    // whether the request has arrived
//
// Requests stand in requests.h. All methods run on the JavaScript thread, and return before their
// request is sent.

#pragma once

#include <napi.h>

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <thread>

#include "napi_modules/uibridge/callback.h"
#include "napi_modules/uibridge/request_queue.h"
#include "napi_modules/uibridge/requests.h"
#include "napi_modules/uibridge/uibridge_impl.h"

class UIBRIDGE : public Napi::ObjectWrap<UIBRIDGE> {
 public:
  static Napi::Object Init(Napi::Env env, Napi::Object exports);

  explicit UIBRIDGE(const Napi::CallbackInfo& info);
  ~UIBRIDGE() override;

 private:
  using Info = Napi::CallbackInfo;

  static Napi::Function GetClass(Napi::Env env);
  static void EndAll(Napi::Env env);

  Napi::Value StartUIMGRMessageServer(const Info& info);
  Napi::Value StopUIMGRMessageServer(const Info& info);

  Napi::Value MakeRequest(const Info& info);  // `info` carries the row of kRequests
  Json::Value Envelope(const Request& request, const Info& info) const;

  Napi::Value StartSVCMonitor(const Info& info);
  Napi::Value StopSVCMonitor(const Info& info);
  Napi::Value StartSVCService(const Info& info);
  Napi::Value CheckIsServiceRunning(const Info& info);
  Napi::Value ForceKillService(const Info& info);
  Napi::Value GetTalveronTaskStatus(const Info& info);
  Napi::Value PingDevice(const Info& info);
  Napi::Value PingDeviceWithPath(const Info& info);
  Napi::Value CheckNamedPipeExist(const Info& info);
  Napi::Value CheckSVCPipeReadyToProcess(const Info& info);
  Napi::Value CheckIsSVCRunningInOtherUser(const Info& info);
  Napi::Value LogTalUI(const Info& info);

  // Does the work on a thread of its own, which may call back meanwhile.
  void RunOnThread(const Napi::Value& callback, const char* resource,
                   std::function<void(Callback&)> work);
  void Start(const Info& info);
  void Stop();
  void End();

  std::string portName_ = "TalUI";
  UIBRIDGEImpl impl_;
  RequestQueue queue_{impl_};
  Callback heard_;        // gets what comes to the port
  bool served_ = false;   // the port
  bool started_ = false;  // with or without the port; then the object isn't collected
  bool ended_ = false;    // the process ends: nothing is started any more
  std::set<std::shared_ptr<std::thread>> threads_;  // of RunOnThread
};
