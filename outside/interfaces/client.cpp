// TalCLI REQUEST: sends one request to the service and prints the first message that comes back.
// Status 1 when none does within ten seconds.

#include <condition_variable>
#include <cstdio>
#include <exception>
#include <mutex>
#include <thread>

#include "mac/clock.h"
#include "mac/machine/machine.h"
#include "outside/interfaces/recorded_port.h"

using namespace std::chrono_literals;

namespace {

constexpr char kPort[] = "TalCLI-1";

class FirstMessage {
 public:
  void Note(const std::string& text) {
    std::lock_guard lock(mutex_);
    if (!text_) text_ = text;
    arrived_.notify_all();
  }
  std::optional<std::string> Await(std::chrono::milliseconds limit) {
    std::unique_lock lock(mutex_);
    mac::AwaitOther(arrived_, lock, limit, [this] { return text_.has_value(); });
    return text_;
  }

 private:
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::optional<std::string> text_;
};

std::string WithSender(const std::string& request) {
  mac::Value message = mac::machine::FromJson(request);
  message.set("from", kPort);
  return mac::machine::Json(message);
}

// A service that is slow to confirm a request carries it out all the same.
bool Send(const std::string& request) {
  constexpr int kSlow = -2;
  const auto service = mac::CFMessagePortCreateRemote("TalSVC");
  if (!service) return false;
  std::optional<std::string> receipt;
  const int status = mac::CFMessagePortSendRequest(service, 0, request, 1s, 1s, &receipt);
  return status == kSlow || (status == 0 && receipt);
}

int Ask(const std::string& request) {
  FirstMessage first;
  const auto port = RecordedPort(kPort, "cli", [&](int32_t, const std::string& message) {
    first.Note(message);
    return std::optional<std::string>("ok");
  });
  if (!port) throw std::runtime_error("another TalCLI is running");
  mac::CFRunLoopAddSource(mac::CFRunLoopGetMain(), mac::CFMessagePortCreateRunLoopSource(port));

  std::optional<std::string> answer;
  bool sent = false;
  std::thread asking([&] {
    sent = Send(request);
    if (sent) answer = first.Await(10s);
    mac::CFRunLoopStop(mac::CFRunLoopGetMain());
  });
  mac::CFRunLoopRun();
  asking.join();
  mac::CFMessagePortInvalidate(port);

  if (!sent) throw std::runtime_error("the service doesn't take the request");
  if (!answer) throw std::runtime_error("no answer");
  if (!answer->empty() && answer->back() == '\n') answer->pop_back();
  std::printf("%s\n", answer->c_str());
  return 0;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) {
    std::fprintf(stderr, "usage: TalCLI REQUEST\n");
    return 1;
  }
  try {
    RecordStart("cli", count, arguments);
    return Ask(WithSender(arguments[1]));
  } catch (const std::exception& e) {
    std::fprintf(stderr, "TalCLI: %s\n", e.what());
    return 1;
  }
}
