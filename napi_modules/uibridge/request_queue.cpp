#include "napi_modules/uibridge/request_queue.h"

#include <chrono>
#include <utility>

#include "Dev/Foun/json.h"
#include "mac/clock.h"
#include "napi_modules/uibridge/service_names.h"
#include "napi_modules/uibridge/ui_log.h"

namespace {

constexpr char kFailed[] = "ERROR_CONNECT_SERVICE_FAILED";
constexpr std::chrono::milliseconds kBeforeNextAttempt{50};

std::string WithFeature(const std::string& receipt, unsigned feature) {
  Json::Value text;
  text["msg"] = receipt;
  text["featID"] = feature;
  return JsonText(text);
}

}  // namespace

void RequestQueue::PushUIReqToQueue(napi_env env, UIReqInfo request) {
  if (!worker_.joinable()) request.callback.KeepAlive(env, false);
  std::lock_guard lock(mutex_);
  waiting_.push_back(std::move(request));
  changed_.notify_all();
}

void RequestQueue::Start(napi_env env) {
  if (worker_.joinable()) return;
  for (UIReqInfo& request : waiting_) request.callback.KeepAlive(env, true);
  stopped_ = false;
  worker_ = std::thread([this] { ProcessUIReq(); });
}

void RequestQueue::Stop() {
  {
    std::lock_guard lock(mutex_);
    stopped_ = true;
    changed_.notify_all();
  }
  if (worker_.joinable()) worker_.join();
  for (UIReqInfo& request : std::exchange(waiting_, {})) request.callback.Call(kFailed);
}

void RequestQueue::ProcessUIReq() {
  std::unique_lock lock(mutex_);
  while (true) {
    changed_.wait(lock, [this] { return stopped_ || !waiting_.empty(); });
    if (stopped_) return;
    UIReqInfo request = std::move(waiting_.front());
    waiting_.pop_front();
    lock.unlock();
    std::string outcome = kFailed;
    Guarded(__func__, [&] { outcome = Send(request); });
    Guarded(__func__, [&] { request.callback.Call(outcome); });
    request = {};
    lock.lock();
  }
}

// What its callback is to hear.
std::string RequestQueue::Send(const UIReqInfo& request) {
  const bool registers = request.command == "registerName";
  std::string receipt;
  while (true) {
    const Sent sent = service_.SendCMDDataToSVC(kServicePort, request.text, receipt);
    if (registers) registered_ = sent == Sent::kTaken;
    if (sent == Sent::kTaken) break;
    const bool leaves = request.command == "unregisterName";
    if (leaves && !registered_) break;  // there is nothing to undo
    UIError("ProcessUIReq", "failed to send CMD::" + request.command);
    // A service that is ending needs no goodbye.
    if (leaves || sent == Sent::kNotAnswered || !MayTryAgain()) return kFailed;
  }
  if (receipt.empty()) receipt = "SUCCESS";
  return request.command == "incrementFeatureUsage" ? WithFeature(receipt, request.featureNumber)
                                                    : receipt;
}

// While somebody watches the service, it is expected back.
bool RequestQueue::MayTryAgain() {
  if (!service_.IsMonitorRunning()) return false;
  std::unique_lock lock(mutex_);
  return !mac::WaitFor(changed_, lock, kBeforeNextAttempt, [this] { return stopped_; });
}
