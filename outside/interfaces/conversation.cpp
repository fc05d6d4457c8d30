#include "outside/interfaces/conversation.h"

#include <future>
#include <optional>
#include <stdexcept>
#include <utility>

#include "mac/clock.h"
#include "mac/machine/machine.h"
#include "mac/process.h"
#include "outside/interfaces/recorded_port.h"

using namespace std::chrono_literals;

namespace {

// Null when it doesn't run. One that has just started has no port yet.
mac::CFMessagePortRef ServicePort() {
  constexpr int kTries = 3000;
  for (int i = 0; i < kTries; ++i) {
    if (auto port = mac::CFMessagePortCreateRemote("TalSVC")) return port;
    if (!mac::FindProgram("OrvendaTalveronSVC")) break;
    std::this_thread::sleep_for(20ms);
  }
  return nullptr;
}

}  // namespace

Conversation::Conversation() {
  port_ = RecordedPort(kClientPort, "cli", [this](int32_t, const std::string& message) {
    std::lock_guard lock(mutex_);
    heard_.push_back(message);
    arrived_.notify_all();
    return std::optional<std::string>("ok");
  });
  if (!port_) throw std::runtime_error("another TalCLI is running");

  std::promise<mac::CFRunLoopRef> loop;
  listening_ = std::thread([this, &loop] {
    mac::CFRunLoopAddSource(mac::CFRunLoopGetCurrent(),
                            mac::CFMessagePortCreateRunLoopSource(port_));
    loop.set_value(mac::CFRunLoopGetCurrent());
    mac::CFRunLoopRun();
  });
  loop_ = loop.get_future().get();
}

// The last message is confirmed first, or the service would take it for lost.
Conversation::~Conversation() {
  mac::CFRunLoopStop(loop_);
  listening_.join();
  mac::CFMessagePortInvalidate(port_);
}

// A service that is slow to confirm a request carries it out all the same.
void Conversation::Send(mac::Value request) {
  constexpr int kSlow = -2;
  request.set("from", kClientPort);
  const auto service = ServicePort();
  std::optional<std::string> receipt;
  const int status = service ? mac::CFMessagePortSendRequest(
                                   service, 0, mac::machine::Json(request), 30s, 1s, &receipt)
                             : -1;
  if (status != kSlow && (status != 0 || !receipt))
    throw std::runtime_error("the service doesn't take the request");
}

std::string Conversation::Await(const Fits& fits, std::chrono::milliseconds limit) {
  std::unique_lock lock(mutex_);
  std::optional<std::string> found;
  const bool came = mac::AwaitOther(arrived_, lock, limit, [&] {
    for (; !found && !heard_.empty(); heard_.pop_front()) {
      if (fits(mac::machine::FromJson(heard_.front()))) found = std::move(heard_.front());
    }
    return found.has_value();
  });
  if (!came) throw std::runtime_error("no answer");
  return *found;
}
