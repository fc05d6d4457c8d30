// What the service costs: its start, a request and its answer as TalCLI sends and hears them, and
// its rest.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <thread>

#include "Dev/Foun/json.h"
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

std::string AskTheService() {
  static InterfacePort port("TalCLI-1");
  Send("TalSVC", R"({"to":"SVC","from":"TalCLI-1","cmd":"queryState"})");
  return port.Next();
}

mac::NSTask StartedService() {
  mac::NSTask service;
  service.launchPath = ProductFile("OrvendaTalveronSVC.app/Contents/MacOS/OrvendaTalveronSVC");
  if (!service.launch()) std::abort();
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  return service;
}

// From now on it runs.
const mac::NSTask& TheService() {
  static const mac::NSTask service = StartedService();
  return service;
}

std::function<void()> StartAndAnswer() {
  return [] {
    mac::NSTask service = StartedService();
    AskTheService();
    service.endGroup();
  };
}

// Once the first scan is over, which takes the processor from others.
std::function<void()> RequestAndAnswer() {
  TheService();
  while (AskTheService().find("idle") == std::string::npos) std::this_thread::sleep_for(100ms);
  return [] { AskTheService(); };
}

// What bridge.js measures, in one run of the JavaScript runtime.
double FromJavaScript(const char* key) {
  static const Json::Value costs = [] {
    TheService();
    std::FILE* script = popen("TALVERON_TEST=\"$MAC_MACHINE\" TALVERON_BUILD='" BUILD_FOLDER
                              "' node '" SOURCE_FOLDER "/tests/bench/bridge.js'",
                              "r");
    std::string output;
    for (int c; (c = std::fgetc(script)) != EOF;) output += static_cast<char>(c);
    pclose(script);
    return ParseJson(output.substr(output.rfind('{'))).value();
  }();
  return costs[key].asDouble();
}

double BareMessages() { return FromJavaScript("bare"); }
double BridgeRequest() { return FromJavaScript("request"); }

// The numbers behind `key` in a file of /proc.
double Read(const std::filesystem::path& file, const std::string& key) {
  std::ifstream in(file);
  for (std::string line; std::getline(in, line);) {
    if (line.rfind(key, 0) == 0) return std::stod(line.substr(key.size()));
  }
  return 0;
}

std::string ProcessFolder() { return "/proc/" + std::to_string(TheService().processIdentifier()); }

double Memory() {
  TheService();
  AskTheService();
  return Read(ProcessFolder() + "/status", "VmRSS:") / 1024;
}

// How often its threads have waited, and so have been awake.
double Waits() {
  double waits = 0;
  for (const auto& thread : std::filesystem::directory_iterator(ProcessFolder() + "/task")) {
    waits += Read(thread.path() / "status", "voluntary_ctxt_switches:");
  }
  return waits;
}

double WakeUps() {
  TheService();
  AskTheService();
  std::this_thread::sleep_for(3s);  // until it has come to rest
  const double before = Waits();
  std::this_thread::sleep_for(10s);
  return (Waits() - before) / 10;
}

const Measurements kService = {
    {"two messages to a port", "", TwoBareMessages},
    {"start of the service, until it answers", "fork and exec", StartAndAnswer},
    {"request to the service, answered", "two messages to a port", RequestAndAnswer},
};

const Figures kBridge = {
    {"bridge: two messages to a port, us", BareMessages},
    {"bridge: request to the service, answered, us", BridgeRequest},
};

const Figures kServiceAtRest = {
    {"memory of the service, MB", Memory},
    // The modelled Mac's own thread looks up four times a second.
    {"wake-ups of the service at rest, a second", WakeUps},
};

}  // namespace
}  // namespace bench
