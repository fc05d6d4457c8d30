// The relay of feature messages. Plug-ins push them on threads of their own, at any time; the relay
// takes each over at once and hands it later to the handler of its feature.
//
//   relay.RegisterMessageFunc("{C29B9DA0-...}", this, &FITCtrl::_HandleResponseMessage);
//
// Messages are handled one after another, in their order of arrival, whatever their feature.
// A message without a handler is dropped. Handlers may do anything with the relay but end it.

#pragma once

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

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

// Threads that take tasks in order.
class FEATMODULESThreadPool {
 public:
  explicit FEATMODULESThreadPool(size_t count);
  ~FEATMODULESThreadPool();  // ends when all tasks are done
  FEATMODULESThreadPool(const FEATMODULESThreadPool&) = delete;
  FEATMODULESThreadPool& operator=(const FEATMODULESThreadPool&) = delete;

  // The future tells when the task has ended, and gives what it threw. Throws when the pool ends.
  std::future<void> Enqueue(std::function<void()> task);

 private:
  void Work();

  std::vector<std::thread> workers_;
  std::deque<std::packaged_task<void()>> tasks_;
  std::mutex tasksMutex_;
  std::condition_variable tasksCv_;
  bool stop_ = false;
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

  // The handler of a feature's messages, in place of an earlier one. `object` must outlive the
  // relay, or the next registration for that feature and the handler that then still runs.
  template <class T>
  void RegisterMessageFunc(const char* featureId, T* object,
                           void (T::*method)(const char*, const char*, bool)) {
    SetHandler(featureId, std::make_shared<MemberFunctionHandler<T>>(object, method));
  }

  // Copies both texts, and returns at once. The queue has no limit: no message may be lost, and no
  // plug-in held up.
  void PushMessage(const char* featureId, const char* json, bool visible);

 protected:
  // Virtual, since other libraries register their own types.
  virtual void SetHandler(const char* featureId, std::shared_ptr<HandlerFunctionBase> handler);

 private:
  struct Message {
    std::string featureId;
    std::string json;
    bool visible;
  };

  void ReceiveAndExecuteMessage();
  void ExecuteCallbackFunc(const char* featureId, const char* json, bool visible);

  std::map<std::string, std::shared_ptr<HandlerFunctionBase>> handlers_;
  std::mutex handlersMutex_;  // never held while a handler runs
  std::deque<Message> queue_;
  std::mutex queueMutex_;
  std::condition_variable queueCv_;
  bool stopRequested_ = false;
  FEATMODULESThreadPool pool_;
  std::thread dispatcher_;
};
