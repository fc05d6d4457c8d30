// Stands for the desktop application: it serves its port, answers nothing, and ends when it is told
// to, or when it runs already. The fault "app" makes it a worse listener.

#include <cstdio>

#include "mac/clock.h"
#include "mac/machine/machine.h"
#include "outside/interfaces/recorded_port.h"

namespace machine = mac::machine;

namespace {

int status = 0;

std::optional<std::string> Hear(int32_t, const std::string& message) {
  if (const auto late = machine::Fault("app", {"answer"})) mac::Sleep(machine::Seconds(*late));
  if (machine::FromJson(message)["cmd"].asString() != "exit") return std::nullopt;
  if (const auto odd = machine::Fault("app", {"exit"})) {
    if (odd->count("status") == 0) return std::nullopt;  // it stays
    status = static_cast<int>(machine::Number(*odd, "status"));
  }
  mac::CFRunLoopStop(mac::CFRunLoopGetMain());
  return std::nullopt;
}

}  // namespace

int main(int count, char** arguments) {
  RecordStart("app", count, arguments);
  mac::CFMessagePortRef port;
  if (!machine::Fault("app", {"port"})) {
    port = RecordedPort("TalUI", "app", Hear);
    if (!port) return 0;
  }
  if (port && !machine::Fault("app", {"loop"})) {
    mac::CFRunLoopAddSource(mac::CFRunLoopGetCurrent(),
                            mac::CFMessagePortCreateRunLoopSource(port));
  }
  std::puts("OrvendaTalveron is ready");
  std::fflush(stdout);
  mac::CFRunLoopRun();
  return status;
}
