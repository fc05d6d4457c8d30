// The relay of feature messages. Plug-ins push them on threads of their own, at any time; the relay
// takes each over at once and hands it later to the handlers of its feature.
//
//   relay.RegisterMessageFunc("{C29B9DA0-...}", this, &FITCtrl::_HandleResponseMessage);
//
// Messages are handled one after another, in their order of arrival, whatever their feature.
// A message without a handler is dropped. Handlers may do anything with the relay but end it.

#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "Dev/Foun/job_queue.h"

class FEATMODULES;

class HandlerFunctionBase {
 public:
  virtual ~HandlerFunctionBase() = default;
  virtual void _Call(const char* featureId, const char* json, bool visible) = 0;
};

template <class T>
class MemberFunctionHandler : public HandlerFunctionBase {
 public:
  using Method = void (T::*)(const char* featureId, const char* json, bool visible);

  MemberFunctionHandler(T* object, Method method) : object_(object), method_(method) {}
  void _Call(const char* featureId, const char* json, bool visible) override {
    (object_->*method_)(featureId, json, visible);
  }

 private:
  T* object_;
  Method method_;
};

class MsgHandler {
 public:
  // Becomes the receiver of the feature module manager's messages, until it ends.
  explicit MsgHandler(FEATMODULES* featModules);
  // Waits for the handler that runs. Messages that wait are dropped.
  virtual ~MsgHandler();
  MsgHandler(const MsgHandler&) = delete;
  MsgHandler& operator=(const MsgHandler&) = delete;

  // For commands to plug-ins; the relay has no part in them.
  FEATMODULES* const featModules;

  // One more handler of a feature's messages, or another one for the same object. `object` must
  // outlive the relay.
  template <class T>
  void RegisterMessageFunc(const char* featureId, T* object,
                           void (T::*method)(const char*, const char*, bool)) {
    SetHandler(featureId, object, std::make_shared<MemberFunctionHandler<T>>(object, method));
  }

  // Copies both texts, and returns at once. The queue has no limit: no message may be lost, and no
  // plug-in held up.
  void PushMessage(const char* featureId, const char* json, bool visible);

 protected:
  using Handler = std::shared_ptr<HandlerFunctionBase>;
  // Virtual, since other libraries register their own types.
  virtual void SetHandler(const char* featureId, const void* object, Handler handler);

 private:
  void ExecuteCallbackFunc(const std::string& featureId, const std::string& json, bool visible);

  std::mutex mutex_;  // never held while a handler runs
  std::map<std::string, std::map<const void*, Handler>> handlers_;  // by feature and object
  JobQueue messages_{L"UIMGR"};
};
