/*
 * Gives JavaScript one class for talking to the service and for starting, stopping and watching
 * it. Rows of kRequests share MakeRequest, which turns the arguments into a JSON envelope and
 * hands it to queue_. Slow work on the service's life goes through RunOnThread and answers by
 * callback, while short checks answer by their return value. What the service sends comes to the
 * port opened in Start and goes on to heard_. Stop undoes Start, and a new start may follow; End,
 * reached through EndAll, is final.
 */
#include "napi_modules/uibridge/uibridge.h"

#include <algorithm>
#include <cctype>
#include <utility>
#include <vector>

#include "Dev/Foun/json.h"
#include "napi_modules/uibridge/feature_codes.h"
#include "napi_modules/uibridge/service_names.h"
#include "napi_modules/uibridge/ui_log.h"

namespace {

// Of this JavaScript thread.
thread_local std::set<UIBRIDGE*> living;

// Empty for a feature that the bridge doesn't know.
std::string FeatureCode(const Napi::Value& id) {
  // Another type gives empty text here and no exception, as the result serves the log and the
  // label of the request.
  if (!id.IsString()) return "";
  const auto known = FeatureCodes().find(id.As<Napi::String>());
  return known == FeatureCodes().end() ? "" : known->second;
}

}  // namespace

Napi::Object UIBRIDGE::Init(Napi::Env env, Napi::Object exports) {
  exports.Set("UIBRIDGE", GetClass(env));
  // A process that exits doesn't wait for its threads, and would crash under those that still run.
  const auto process = env.Global().Get("process").As<Napi::Object>();
  const auto atExit = [](const Info& info) { EndAll(info.Env()); };
  // `on` needs `process` as its receiver, hence the first argument.
  process.Get("on").As<Napi::Function>().Call(
      process, {Napi::String::New(env, "exit"), Napi::Function::New(env, atExit)});
  // Some environments end without that event.
  env.AddCleanupHook([env] { EndAll(env); });
  return exports;
}

Napi::Function UIBRIDGE::GetClass(Napi::Env env) {
  std::vector<PropertyDescriptor> methods = {
      InstanceMethod("startUIMGRMessageServer", &UIBRIDGE::StartUIMGRMessageServer),
      InstanceMethod("stopUIMGRMessageServer", &UIBRIDGE::StopUIMGRMessageServer),
      InstanceMethod("startSVCMonitor", &UIBRIDGE::StartSVCMonitor),
      InstanceMethod("stopSVCMonitor", &UIBRIDGE::StopSVCMonitor),
      InstanceMethod("startSVCService", &UIBRIDGE::StartSVCService),
      InstanceMethod("checkIsServiceRunning", &UIBRIDGE::CheckIsServiceRunning),
      InstanceMethod("forceKillService", &UIBRIDGE::ForceKillService),
      InstanceMethod("getTalveronTaskStatus", &UIBRIDGE::GetTalveronTaskStatus),
      InstanceMethod("logTalUI", &UIBRIDGE::LogTalUI),
      InstanceMethod("pingDevice", &UIBRIDGE::PingDevice),
      InstanceMethod("pingDeviceWithPath", &UIBRIDGE::PingDeviceWithPath),
      InstanceMethod("checkNamedPipeExist", &UIBRIDGE::CheckNamedPipeExist),
      InstanceMethod("checkSVCPipeReadyToProcess", &UIBRIDGE::CheckSVCPipeReadyToProcess),
      InstanceMethod("checkIsSVCRunningInOtherUser", &UIBRIDGE::CheckIsSVCRunningInOtherUser),
  };
  // All rows lead to the same method, and the row's address tells it which was called. kRequests
  // is static, so the address stays valid. The cast is there because the data pointer is a plain
  // void*; MakeRequest makes it const again.
  for (const Request& request : kRequests) {
    methods.push_back(InstanceMethod(request.method, &UIBRIDGE::MakeRequest, napi_default_method,
                                     const_cast<Request*>(&request)));
  }
  return DefineClass(env, "UIBRIDGE", methods);
}

UIBRIDGE::UIBRIDGE(const Info& info) : ObjectWrap(info) { living.insert(this); }

UIBRIDGE::~UIBRIDGE() { living.erase(this); }

void UIBRIDGE::EndAll(Napi::Env env) {
  for (UIBRIDGE* bridge : living) {
    // One thread can hold several environments; the others' bridges go on.
    if (bridge->Env() == env) bridge->End();
  }
}

// The order matters. ended_ keeps RunOnThread and the port from starting anything new, and Hurry
// has to come before the joins: a monitor would otherwise hold them up for as long as the service
// lives.
void UIBRIDGE::End() {
  ended_ = true;
  impl_.Hurry();
  Stop();
  for (const auto& thread : threads_) {
    if (thread->joinable()) thread->join();
  }
}

// ---- The bridge's own port, and the worker that sends requests ----

Napi::Value UIBRIDGE::StartUIMGRMessageServer(const Info& info) {
  UIInfo(__func__, "StartUIMGRMessageServer called.");
  // A start while the port is served changes nothing, and its arguments aren't read. The answer is
  // true in either case.
  if (!served_ && !ended_) Start(info);
  return Napi::Boolean::New(info.Env(), true);
}

void UIBRIDGE::Start(const Info& info) {
  // Both arguments are read before portName_ changes, so a wrong one throws and leaves the old
  // name in place. heard_ is set before the server starts, because messages can arrive on the
  // server's thread at once.
  std::string port = info[0].As<Napi::String>().Utf8Value();
  heard_ = Callback(info[1], "TSFN_START_UI_MSG_SERVICE");
  portName_ = std::move(port);
  served_ =
      impl_.StartUIServer(portName_, [this](const std::string& message) { heard_.Call(message); });
  // Without the port requests are sent all the same, and the next start tries again.
  if (!served_) heard_ = {};
  queue_.Start(info.Env());
  // A start that got no port may be followed by another, but only the first takes a reference.
  // Stop gives back just that one.
  if (!std::exchange(started_, true)) Ref();
}

Napi::Value UIBRIDGE::StopUIMGRMessageServer(const Info& info) {
  UIInfo(__func__, "StopUIMGRMessageServer called.");
  // Stops before it looks at the callback: without a function the caller gets an exception, but
  // the port is closed all the same.
  Stop();
  Callback(info[0], "TSFN_STOP_UI_MSG_SERVICE").Call();
  return Napi::Boolean::New(info.Env(), true);
}

// heard_ is emptied only after StopUIServer has returned, since until then the server's thread may
// still be calling it.
void UIBRIDGE::Stop() {
  queue_.Stop();
  impl_.StopUIServer();
  heard_ = {};
  served_ = false;
  if (std::exchange(started_, false)) Unref();
}

// ---- Requests ----

Napi::Value UIBRIDGE::MakeRequest(const Info& info) {
  const Request& request = *static_cast<const Request*>(info.Data());
  const std::string command = request.command;
  const bool toFeature = command == "featCMD";
  const std::string feature = toFeature ? FeatureCode(info[0]) : "";
  std::string function = request.method;
  // "registerService" is logged as "RegisterService", unless the row names a function.
  function[0] = static_cast<char>(std::toupper(function[0]));
  if (request.function) function = request.function;
  UIInfo(function, (request.called ? request.called : function) + " Cmd called" +
                       (feature.empty() ? "" : ", Feat::" + feature));

  // Without a port of its own the name is another application's.
  if (command == "unregisterName" && !served_) {
    // Reports success at once; nothing enters the queue.
    Callback(info[0], request.resource).Call("SUCCESS");
    return Napi::Boolean::New(info.Env(), true);
  }
  // A wrong argument throws here, before anything is queued. A missing callback, below, doesn't
  // hold the request back.
  const Json::Value envelope = Envelope(request, info);
  UIReqInfo waiting;
  waiting.command = toFeature ? command + "::" + feature : command;
  waiting.text = JsonText(envelope);
  // 0 for a request without a featID: the const envelope yields null for a missing member, and
  // null reads as 0.
  waiting.featureNumber = envelope["featID"].asUInt();
  // The callback stands right behind the arguments: with two it is info[2], with none info[0].
  const size_t arguments = std::count_if(std::begin(request.arguments), std::end(request.arguments),
                                         [](const Argument& one) { return one.member; });
  try {
    waiting.callback = Callback(info[arguments], request.resource);
  } catch (const Napi::Error&) {
    // The caller hears that it gave no function; its request counts all the same.
    queue_.PushUIReqToQueue(info.Env(), std::move(waiting));
    throw;
  }
  queue_.PushUIReqToQueue(info.Env(), std::move(waiting));
  return Napi::Boolean::New(info.Env(), true);
}

// Throws when an argument is of a wrong type.
Json::Value UIBRIDGE::Envelope(const Request& request, const Info& info) const {
  const std::string command = request.command;
  Json::Value message;
  message["from"] = portName_;
  message["to"] = "SVC";
  message["cmd"] = command;
  const bool subscribes = command == "registerFeatCB";
  if (subscribes || command == "registerName" || command == "unregisterName") {
    message["params"]["uiMsgServerName"] = portName_;
  }
  // One request subscribes to every feature in the table, by id.
  if (subscribes) {
    for (const auto& [id, code] : FeatureCodes()) message["params"]["featMsgCallbacks"].append(id);
  }
  // Ends at the first argument without a member, whereas MakeRequest counts all that have one. The
  // two agree as long as a row leaves no gap.
  for (size_t i = 0; i < std::size(request.arguments) && request.arguments[i].member; ++i) {
    const Argument& argument = request.arguments[i];
    // For "params.msg" this creates "params" if need be, and keeps what is already in it.
    Json::Path(argument.member).make(message) = argument.read(info[i]);
  }
  return message;
}

// ---- The service's life ----

void UIBRIDGE::RunOnThread(const Napi::Value& callback, const char* resource,
                           std::function<void(Callback&)> work) {
  // End has joined its threads by now, and nobody would join a later one. The callback isn't
  // called.
  if (ended_) return;
  const auto thread = std::make_shared<std::thread>();
  // The clean-up holds the still empty thread object, which is filled below. It has to run on the
  // JavaScript thread: a thread can't join itself, and threads_ and Unref aren't guarded. If
  // `callback` is no function, this throws before Ref, and nothing has to be undone.
  Callback told(callback, resource, [this, thread] {
    if (thread->joinable()) thread->join();
    threads_.erase(thread);
    Unref();
  });
  // Keeps this object from being collected while the thread uses it; the clean-up above lets go.
  Ref();
  threads_.insert(thread);
  *thread = std::thread([resource, work = std::move(work), told = std::move(told)]() mutable {
    // An exception that left the thread's function would end the process.
    Guarded(resource, [&] { work(told); });
  });
}

Napi::Value UIBRIDGE::StartSVCMonitor(const Info& info) {
  const auto answer = [&](bool started) {
    UIInfo("StartSVCMonitor",
           started ? "Talveron SVC monitor started..." : "Talveron SVC monitor already running...");
    return Napi::Boolean::New(info.Env(), started);
  };
  // Checked before the claim: if it threw afterwards, the monitor would count as running with no
  // thread to end it, and AwaitMonitorEnd would wait forever.
  if (!info[0].IsFunction()) throw Napi::TypeError::New(info.Env(), "A function was expected");
  if (!impl_.ClaimMonitor()) {
    // Called directly, before this method returns, as no thread is needed.
    info[0].As<Napi::Function>().Call({Napi::String::New(info.Env(), "PROCESS_RUNNING")});
    return answer(false);
  }
  RunOnThread(info[0], "TSFN_START_MON_SVC", [this](Callback& told) {
    // The callback can be called twice, for running and for died. After a stop, PROCESS_DIED isn't
    // sent; with no service to watch, neither is.
    const bool died = impl_.StartSVCMonitor([&] { told.Call("PROCESS_RUNNING"); });
    if (died) told.Call("PROCESS_DIED");
  });
  return answer(true);
}

Napi::Value UIBRIDGE::StopSVCMonitor(const Info& info) {
  UIInfo(__func__, "StopSVCMonitor called.");
  // Set before the thread starts, which would otherwise wait until the service dies. Waiting there
  // leaves JavaScript free, and the callback tells that the monitor has ended.
  impl_.StopSVCMonitor();
  RunOnThread(info[0], "TSFN_STOP_MON_SVC", [this](Callback& told) {
    impl_.AwaitMonitorEnd();
    told.Call();
  });
  return Napi::Boolean::New(info.Env(), true);
}

Napi::Value UIBRIDGE::StartSVCService(const Info& info) {
  UIInfo(__func__, "StartSVCService called");
  RunOnThread(info[0], "TSFN_START_SVC_SERVICE", [this](Callback& told) {
    told.Call(impl_.StartSVCService() ? "TALVERON_SERVICE_STARTED_RUNNING"
                                      : "TALVERON_SERVICE_NOT_STARTED");
  });
  // Says that the call was taken; the outcome goes to the callback two seconds or more later.
  return Napi::Boolean::New(info.Env(), true);
}

Napi::Value UIBRIDGE::CheckIsServiceRunning(const Info& info) {
  UIInfo(__func__, "CheckIsServiceRunning called");
  RunOnThread(info[0], "TSFN_CHECK_SERVICE_RUNNING", [this](Callback& told) {
    told.Call(impl_.CheckIsServiceRunning() ? "CHECK_SERVICE_STATE_ALREADY_RUNNING"
                                            : "CHECK_SERVICE_STATE_NOT_RUNNING");
  });
  return Napi::Boolean::New(info.Env(), true);
}

// Works on the JavaScript thread itself, so it returns after the service's two seconds to end.
Napi::Value UIBRIDGE::ForceKillService(const Info& info) {
  UIInfo(__func__, "ForceKillService called");
  impl_.ForceKillService();
  return Napi::Boolean::New(info.Env(), true);
}

Napi::Value UIBRIDGE::GetTalveronTaskStatus(const Info& info) {
  UIInfo(__func__, "GetTalveronTaskStatus called");
  return Napi::Boolean::New(info.Env(), impl_.GetTalveronTaskStatus());
}

Napi::Value UIBRIDGE::CheckIsSVCRunningInOtherUser(const Info& info) {
  UIInfo(__func__, "CheckIsSVCRunningInOtherUser called");
  return Napi::Boolean::New(info.Env(), impl_.CheckIsSVCRunningInOtherUser());
}

Napi::Value UIBRIDGE::CheckSVCPipeReadyToProcess(const Info& info) {
  UIInfo(__func__, "CheckSVCPipeReadyToProcess called");
  return Napi::Boolean::New(info.Env(), impl_.CheckSVCPipeReadyToProcess(kServicePort));
}

// This platform has no named pipes to look for.
Napi::Value UIBRIDGE::CheckNamedPipeExist(const Info& info) {
  UIInfo(__func__, "CheckNamedPipeExist called");
  // Read for its check alone: an argument that is no string throws.
  info[0].As<Napi::String>().Utf8Value();
  return Napi::Boolean::New(info.Env(), false);
}

Napi::Value UIBRIDGE::PingDevice(const Info& info) {
  UIInfo(__func__, "PingDevice called");
  // Converted as JavaScript does it, modulo 2^32: -1 becomes 4294967295.
  const uint32_t disk = info[0].As<Napi::Number>().Uint32Value();
  return Napi::Boolean::New(info.Env(), impl_.PingDevice(disk));
}

Napi::Value UIBRIDGE::PingDeviceWithPath(const Info& info) {
  UIInfo(__func__, "PingDeviceWithPath called");
  const std::string device = info[0].As<Napi::String>().Utf8Value();
  return Napi::Boolean::New(info.Env(), impl_.PingDeviceWithPath(device));
}

Napi::Value UIBRIDGE::LogTalUI(const Info& info) {
  const uint32_t level = info[0].As<Napi::Number>().Uint32Value();
  const std::string function = info[1].As<Napi::String>().Utf8Value();
  const uint32_t line = info[2].As<Napi::Number>().Uint32Value();
  const std::string message = info[3].As<Napi::String>().Utf8Value();
  // Levels above 4 count as VER, so 7 is logged as 4. The level is an index into the logger's
  // table of names, which ends there.
  UILogger::Instance().Msg(static_cast<UILogLevel>(std::min(level, 4u)), function, line, message);
  return Napi::Boolean::New(info.Env(), true);
}

// The module macro takes a plain function, hence this step to the static method.
static Napi::Object Init(Napi::Env env, Napi::Object exports) {
  return UIBRIDGE::Init(env, exports);
}
NODE_API_MODULE(uibridge, Init)
