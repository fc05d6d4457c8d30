// TalCLI                    shows the drives as the service finds them
// TalCLI REQUEST            sends one request to the service and prints the first message that
//                           comes back
// TalCLI FEATURE COMMAND    sends a feature a command and prints what it says, each message on a
//                           line, until it has been silent for a minute
//
// Status 1 when the service doesn't take a request, or doesn't answer within half a minute, or the
// feature says nothing at all.

#include <cstdio>
#include <stdexcept>

#include "mac/machine/machine.h"
#include "outside/interfaces/overview.h"
#include "outside/interfaces/recorded_port.h"
#include "outside/interfaces/requests.h"

namespace {

void Print(std::string message) {
  if (!message.empty() && message.back() == '\n') message.pop_back();
  std::printf("%s\n", message.c_str());
  std::fflush(stdout);
}

void Ask(const std::string& request) {
  Conversation service;
  service.Send(mac::machine::FromJson(request));
  Print(service.Await([](const mac::Value&) { return true; }));
}

// No message says that it is the last one.
void Use(const std::string& feature, const std::string& command) {
  Conversation service;
  Registration registration(service);
  AwaitScan(service);
  registration.Subscribe(feature);
  Order(service, feature, command);
  bool said = false;
  const auto printed = [](const mac::Value& message) {
    const auto text = SaidByFeature(message);
    if (text) Print(*text);
    return text.has_value();
  };
  try {
    for (;; said = true) service.Await(printed, std::chrono::minutes(1));
  } catch (const std::runtime_error&) {
    if (!said) throw;
  }
}

}  // namespace

int main(int count, char** arguments) {
  if (count > 3) {
    std::fprintf(stderr, "usage: TalCLI [REQUEST | FEATURE COMMAND]\n");
    return 1;
  }
  try {
    RecordStart("cli", count, arguments);
    if (count == 1) ShowOverview();
    if (count == 2) Ask(arguments[1]);
    if (count == 3) Use(arguments[1], arguments[2]);
    return 0;
  } catch (const std::exception& e) {
    std::fprintf(stderr, "TalCLI: %s\n", e.what());
    return 1;
  }
}
