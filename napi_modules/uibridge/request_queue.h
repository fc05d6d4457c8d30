// Requests to the service, which one thread sends in the order in which they came.

#pragma once

#include <napi.h>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>
#include <thread>

#include "napi_modules/uibridge/callback.h"
#include "napi_modules/uibridge/uibridge_impl.h"

struct UIReqInfo {
  std::string command;         // as the log names it
  std::string text;            // what is sent
  unsigned featureNumber = 0;  // of "incrementFeatureUsage"
  // Called once, with what became of the request: the service's receipt ("Ok"), "SUCCESS" when it
  // gave none, or "ERROR_CONNECT_SERVICE_FAILED". The answer itself comes to the bridge's own port.
  Callback callback;
};

// All on the JavaScript thread.
class RequestQueue {
 public:
  explicit RequestQueue(UIBRIDGEImpl& service) : service_(service) {}
  ~RequestQueue() { Stop(); }

  // Never waits. What comes before a start waits for it, and doesn't keep the process alive.
  void PushUIReqToQueue(napi_env env, UIReqInfo request);

  // Does nothing while it runs.
  void Start(napi_env env);
  // Waits for the request that is being sent. Those behind it fail.
  void Stop();

 private:
  void ProcessUIReq();
  std::string Send(const UIReqInfo& request);
  bool MayTryAgain();

  UIBRIDGEImpl& service_;
  bool registered_ = false;  // of the worker

  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<UIReqInfo> waiting_;
  bool stopped_ = false;
  std::thread worker_;
};
