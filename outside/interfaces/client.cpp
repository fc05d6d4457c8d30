// TalCLI            shows the drives as the service finds them
// TalCLI REQUEST    sends one request to the service and prints the first message that comes back
//
// Status 1 when the service doesn't take a request, or doesn't answer within ten seconds.

#include <cstdio>
#include <exception>

#include "mac/machine/machine.h"
#include "outside/interfaces/conversation.h"
#include "outside/interfaces/overview.h"
#include "outside/interfaces/recorded_port.h"

namespace {

void Ask(const std::string& request) {
  Conversation service;
  service.Send(mac::machine::FromJson(request));
  std::string answer = service.Await([](const mac::Value&) { return true; });
  if (!answer.empty() && answer.back() == '\n') answer.pop_back();
  std::printf("%s\n", answer.c_str());
}

}  // namespace

int main(int count, char** arguments) {
  if (count > 2) {
    std::fprintf(stderr, "usage: TalCLI [REQUEST]\n");
    return 1;
  }
  try {
    RecordStart("cli", count, arguments);
    if (count == 2) {
      Ask(arguments[1]);
    } else {
      ShowOverview();
    }
    return 0;
  } catch (const std::exception& e) {
    std::fprintf(stderr, "TalCLI: %s\n", e.what());
    return 1;
  }
}
