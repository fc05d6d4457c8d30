// The modelled Mac for tests in JavaScript; mac.js says what they call.
#include <napi.h>

#include <chrono>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "mac/control/control.h"
#include "mac/machine/machine.h"
#include "mac/message_port.h"
#include "mac/process.h"
#include "napi_modules/uibridge/callback.h"
#include "tests/support/run_loop.h"

using namespace std::chrono_literals;

namespace {

std::string Text(const Napi::Value& value) { return value.As<Napi::String>(); }

// Lives from `newMachine` to `end`.
std::unique_ptr<mac::control::TestMachine> machine;

// With one internal drive, so that a scan is short.
void NewMachine(const Napi::CallbackInfo&) {
  machine = std::make_unique<mac::control::TestMachine>(std::vector<std::string>{"sata"});
}

// The port's handler keeps `this`, so a Port must stay at its address; the map therefore holds it
// by pointer.
struct Port {
  Port(const std::string& name, std::optional<std::string> receipt, Callback callback)
      : heard(std::move(callback)),
        port(mac::CFMessagePortCreateLocal(name,
                                           [this, receipt](int32_t, const std::string& text) {
                                             heard.Call(text);
                                             return receipt;
                                           })),
        loop(mac::CFMessagePortCreateRunLoopSource(port)) {}
  ~Port() { mac::CFMessagePortInvalidate(port); }

  // Built before the port, whose handler calls it, and destroyed after both the loop and the port.
  Callback heard;
  mac::CFMessagePortRef port;
  Loop loop;
};
std::map<std::string, std::unique_ptr<Port>> ports;

void Serve(const Napi::CallbackInfo& info) {
  // Stays an empty optional unless JavaScript passes a string, so an empty receipt "" and no
  // receipt remain different. Arguments that are left out read as undefined and fail both checks
  // below.
  std::optional<std::string> receipt;
  if (info[1].IsString()) receipt = Text(info[1]);
  Callback heard;
  if (info[2].IsFunction()) heard = Callback(info[2], "port");
  heard.KeepAlive(info.Env(), false);
  ports[Text(info[0])] = std::make_unique<Port>(Text(info[0]), receipt, std::move(heard));
}

void Close(const Napi::CallbackInfo& info) { ports.erase(Text(info[0])); }

// The ports go first, so each is invalidated while its machine still exists.
void End(const Napi::CallbackInfo&) {
  ports.clear();
  machine = nullptr;
}

// Gives the status number of the request; the text of the reply is fetched but not passed on.
// Sending and receiving have a limit of one second each.
Napi::Value Send(const Napi::CallbackInfo& info) {
  std::optional<std::string> reply;
  const auto port = mac::CFMessagePortCreateRemote(Text(info[0]));
  return Napi::Number::New(info.Env(),
                           mac::CFMessagePortSendRequest(port, 0, Text(info[1]), 1s, 1s, &reply));
}

// 0 means that no such program was found.
Napi::Value FindProcess(const Napi::CallbackInfo& info) {
  return Napi::Number::New(info.Env(), mac::FindProgram(Text(info[0])).value_or(0));
}

// Each argument stays one word, even with blanks in it. A result that doesn't exist becomes
// "null", so the caller gets JSON text in either case.
Napi::Value Control(const Napi::CallbackInfo& info) {
  std::vector<std::string> words;
  for (size_t i = 0; i < info.Length(); ++i) words.push_back(Text(info[i]));
  const mac::Value result = mac::control::Run(words);
  return Napi::String::New(info.Env(), result.exists() ? mac::machine::Json(result) : "null");
}

// Runs when Node loads the addon; the names set here are the ones that JavaScript sees.
Napi::Object Init(Napi::Env env, Napi::Object exports) {
  exports.Set("newMachine", Napi::Function::New(env, NewMachine));
  exports.Set("end", Napi::Function::New(env, End));
  exports.Set("control", Napi::Function::New(env, Control));
  exports.Set("findProcess", Napi::Function::New(env, FindProcess));
  exports.Set("serve", Napi::Function::New(env, Serve));
  exports.Set("close", Napi::Function::New(env, Close));
  exports.Set("send", Napi::Function::New(env, Send));
  return exports;
}

}  // namespace

NODE_API_MODULE(testmac, Init)
