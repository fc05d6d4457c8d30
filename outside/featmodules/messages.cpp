#include "outside/featmodules/messages.h"

#include <condition_variable>
#include <memory>
#include <mutex>
#include <utility>

#include "Dev/Foun/boundary.h"

namespace {

struct Receiver {
  const MessageReceiver receive;
  int calls = 0;  // under way
};

struct Exchange {
  std::mutex mutex;
  std::condition_variable ended;
  std::shared_ptr<Receiver> receiver;
};

// Never destroyed: a plug-in may push until the very end of the process.
Exchange& TheExchange() {
  static auto& exchange = *new Exchange;
  return exchange;
}

}  // namespace

void PushMessage(const char* featureId, const char* json, bool visible) {
  Exchange& exchange = TheExchange();
  std::unique_lock lock(exchange.mutex);
  const auto receiver = exchange.receiver;
  if (!receiver || featureId == nullptr || json == nullptr) return;
  ++receiver->calls;
  lock.unlock();
  AtBoundary(L"FEATMODULES", __func__, [&] { receiver->receive(featureId, json, visible); });
  lock.lock();
  if (--receiver->calls == 0) exchange.ended.notify_all();
}

void ReceiveMessages(MessageReceiver receive) {
  const auto next = receive ? std::make_shared<Receiver>(Receiver{std::move(receive)}) : nullptr;
  Exchange& exchange = TheExchange();
  std::unique_lock lock(exchange.mutex);
  const auto earlier = std::exchange(exchange.receiver, next);
  exchange.ended.wait(lock, [&] { return !earlier || earlier->calls == 0; });
}
