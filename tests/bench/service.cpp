// A request to the service and its answer, as TalCLI sends and hears them.
#include <condition_variable>
#include <mutex>
#include <thread>

#include "bench.h"
#include "mac/message_port.h"
#include "tests/support/interface_port.h"
#include "tests/support/user_interfaces.h"

using namespace std::chrono_literals;

namespace bench {
namespace {

void Send(const char* port, const std::string& text) {
  std::optional<std::string> reply;
  const auto remote = mac::CFMessagePortCreateRemote(port);
  if (mac::CFMessagePortSendRequest(remote, 0, text, 1s, 1s, &reply) != 0) std::abort();
}

std::function<void()> TwoBareMessages() {
  static InterfacePort port("bare");
  return [] {
    for (int i = 0; i < 2; ++i) Send("bare", "x");
    for (int i = 0; i < 2; ++i) port.Next();
  };
}

std::function<void()> RequestAndAnswer() {
  static InterfacePort port("TalCLI-1");
  static mac::NSTask service;
  service.launchPath = ProductFile("OrvendaTalveronSVC.app/Contents/MacOS/OrvendaTalveronSVC");
  if (!service.launch()) std::abort();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  return [] {
    Send("TalSVC", R"({"to":"SVC","from":"TalCLI-1","cmd":"queryState"})");
    port.Next();
  };
}

const Measurements kService = {
    {"two messages to a port", "", TwoBareMessages},
    {"request to the service, answered", "two messages to a port", RequestAndAnswer},
};

}  // namespace
}  // namespace bench
