#include "outside/interfaces/requests.h"

#include <stdexcept>

#include "Dev/Foun/ProductData/features.h"
#include "mac/machine/machine.h"
#include "mac/process.h"

using mac::Value;
using namespace std::chrono_literals;

namespace {

Value Name(const char* port = kClientPort) {
  return Value::dictionary({{"uiMsgServerName", port}});
}

// Our stand-in for it only listens. But when the last registered interface leaves, the service ends
// all long work, and so would each call of this client.
void RegisterDesktopApplication(Conversation& service) {
  if (mac::FindProgram("OrvendaTalveron", mac::getuid()))
    service.Send(Request("registerName", Name("TalUI")));
}

std::string IdOf(const std::string& code) {
  const product::Feature* feature = product::FindFeature(code);
  if (!feature || !*feature->id) throw std::runtime_error("no feature has the code " + code);
  return feature->id;
}

}  // namespace

Value Request(const std::string& command, const Value& params) {
  return Value::dictionary({{"to", "SVC"}, {"cmd", command}, {"params", params}});
}

Value Ask(Conversation& service, const Value& request, const std::string& answer) {
  service.Send(request);
  return mac::machine::FromJson(
      service.Await([&](const Value& message) { return message["cmd"].asString() == answer; }));
}

void AwaitScan(Conversation& service) {
  constexpr int kTries = 600;
  for (int i = 0; i < kTries; ++i) {
    const Value answer = Ask(service, Request("queryState"), "status");
    if (answer["param"]["status"].asString() == "idle") return;
    std::this_thread::sleep_for(200ms);
  }
  throw std::runtime_error("the service doesn't end its scan; its log says more");
}

Registration::Registration(Conversation& service) : service_(service) {
  RegisterDesktopApplication(service);
  const Value answer = Ask(service_, Request("registerName", Name()), "result");
  if (answer["param"]["result"].asString() != "Ok")
    throw std::runtime_error("the service doesn't register another user interface");
}

Registration::~Registration() try {
  Ask(service_, Request("unregisterName", Name()), "result");
} catch (...) {
  // It sees that this process has ended.
}

void Registration::Subscribe(const std::string& code) {
  Value params = Name();
  params.set("featMsgCallbacks", Value::array({IdOf(code)}));
  Ask(service_, Request("registerFeatCB", params), "result");
}

void Order(Conversation& service, const std::string& code, const std::string& command) {
  service.Send(Request("featCMD", Value::dictionary({{"GUID", IdOf(code)}, {"msg", command}})));
}

std::optional<std::string> SaidByFeature(const Value& message) {
  if (message["cmd"].asString() != "featCMD_Result") return {};
  return message["param"]["msg"].asString();
}
