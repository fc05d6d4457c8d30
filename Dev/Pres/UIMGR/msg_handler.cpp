#include "Dev/Pres/UIMGR/msg_handler.h"

#include <stdexcept>

#include "Dev/Foun/boundary.h"
#include "outside/include/featmodules.h"

namespace {

constexpr size_t kWorkers = 10;

}  // namespace

FEATMODULESThreadPool::FEATMODULESThreadPool(size_t count) {
  for (size_t i = 0; i < count; ++i) workers_.emplace_back(&FEATMODULESThreadPool::Work, this);
}

FEATMODULESThreadPool::~FEATMODULESThreadPool() {
  {
    std::lock_guard lock(tasksMutex_);
    stop_ = true;
  }
  tasksCv_.notify_all();
  for (std::thread& worker : workers_) worker.join();
}

std::future<void> FEATMODULESThreadPool::Enqueue(std::function<void()> task) {
  std::packaged_task<void()> packaged(std::move(task));
  std::future<void> done = packaged.get_future();
  {
    std::lock_guard lock(tasksMutex_);
    if (stop_) throw std::runtime_error("enqueue on stopped ThreadPool");
    tasks_.push_back(std::move(packaged));
  }
  tasksCv_.notify_one();
  return done;
}

void FEATMODULESThreadPool::Work() {
  for (;;) {
    std::unique_lock lock(tasksMutex_);
    tasksCv_.wait(lock, [&] { return stop_ || !tasks_.empty(); });
    if (tasks_.empty()) return;
    std::packaged_task<void()> task = std::move(tasks_.front());
    tasks_.pop_front();
    lock.unlock();
    task();
  }
}

MsgHandler::MsgHandler(FEATMODULES* modules)
    : featModules(modules),
      pool_(kWorkers),
      dispatcher_(&MsgHandler::ReceiveAndExecuteMessage, this) {
  featModules->SetMessageReceiver([this](const char* featureId, const char* json, bool visible) {
    PushMessage(featureId, json, visible);
  });
}

MsgHandler::~MsgHandler() {
  {
    std::lock_guard lock(queueMutex_);
    stopRequested_ = true;
  }
  queueCv_.notify_all();
  featModules->SetMessageReceiver(nullptr);
  dispatcher_.join();
}

void MsgHandler::PushMessage(const char* featureId, const char* json, bool visible) {
  Message message{featureId, json, visible};
  {
    std::lock_guard lock(queueMutex_);
    queue_.push_back(std::move(message));
  }
  queueCv_.notify_one();
}

void MsgHandler::SetHandler(const char* featureId, std::shared_ptr<HandlerFunctionBase> handler) {
  std::lock_guard lock(handlersMutex_);
  handlers_[featureId].swap(handler);  // the old one goes after the lock
}

void MsgHandler::ReceiveAndExecuteMessage() {
  for (;;) {
    std::unique_lock lock(queueMutex_);
    queueCv_.wait(lock, [&] { return stopRequested_ || !queue_.empty(); });
    if (stopRequested_) return;
    const Message message = std::move(queue_.front());
    queue_.pop_front();
    lock.unlock();

    // The next one follows when this one has been handled: user interfaces rely on the order.
    AtBoundary(L"UIMGR", __func__, [&] {
      pool_
          .Enqueue([&] {
            ExecuteCallbackFunc(message.featureId.c_str(), message.json.c_str(), message.visible);
          })
          .get();
    });
  }
}

void MsgHandler::ExecuteCallbackFunc(const char* featureId, const char* json, bool visible) {
  std::shared_ptr<HandlerFunctionBase> handler;
  {
    std::lock_guard lock(handlersMutex_);
    const auto found = handlers_.find(featureId);
    if (found != handlers_.end()) handler = found->second;
  }
  if (handler) handler->_Call(featureId, json, visible);
}
