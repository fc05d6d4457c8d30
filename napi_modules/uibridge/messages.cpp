// The bridge's messages, to the service and from it.

#include <chrono>
#include <optional>
#include <utility>

#include "Dev/Pres/TalSVCLib/wire.h"
#include "mac/process.h"
#include "napi_modules/uibridge/service_names.h"
#include "napi_modules/uibridge/ui_log.h"
#include "napi_modules/uibridge/uibridge_impl.h"

using namespace std::chrono_literals;

Sent UIBRIDGEImpl::SendCMDDataToSVC(const std::string& port, const std::string& request,
                                    std::string& reply) {
  const auto failed = [](const std::string& what, unsigned line = __builtin_LINE()) {
    UIError("SendCMDDataToSVC", "SendCMDDataToSVC " + what, line);
  };

  reply.clear();
  // Whoever registers wants to know later whether this service has died.
  if (request.find("registerName") != std::string::npos) {
    if (const auto service = FindService()) service_ = *service;
  }
  const mac::CFMessagePortRef remote = mac::CFMessagePortCreateRemote(port);
  if (!remote) {
    failed("Create Remote Port failed");
    return Sent::kNotTaken;
  }

  std::optional<std::string> answer;
  const int32_t status = mac::CFMessagePortSendRequest(remote, 0, request, 1s, 1s, &answer);
  const Sent sent = WhatBecameOfIt(status, answer.has_value());
  if (sent != Sent::kTaken) {
    failed("Send Request failed with error: " + std::to_string(status));
    return sent;
  }
  const std::optional<std::string> text = WireText(answer.value_or(""));
  if (!text) {
    failed("failed to read reply string");
    return Sent::kNotAnswered;
  }
  reply = *text;
  return Sent::kTaken;
}

bool UIBRIDGEImpl::StartUIServer(const std::string& port,
                                 std::function<void(const std::string&)> heard) {
  stopMonitor_ = false;
  port_ = mac::CFMessagePortCreateLocal(
      port, [heard = std::move(heard)](int32_t, const std::string& data) {
        const std::optional<std::string> text = WireText(data);
        if (text && !text->empty()) heard(*text);
        return std::optional<std::string>();
      });
  if (!mac::CFMessagePortIsValid(port_)) return false;

  stopServer_ = mac::CFRunLoopSourceCreate();
  server_ = std::thread([port = port_, stop = stopServer_] {
    const mac::CFRunLoopRef loop = mac::CFRunLoopGetCurrent();
    mac::CFRunLoopAddSource(loop, mac::CFMessagePortCreateRunLoopSource(port));
    mac::CFRunLoopAddSource(loop, stop);
    mac::CFRunLoopRun();
  });
  return true;
}

void UIBRIDGEImpl::StopUIServer() {
  if (!server_.joinable()) return;
  stopMonitor_ = true;
  mac::CFRunLoopSourcePerform(stopServer_, [] { mac::CFRunLoopStop(mac::CFRunLoopGetCurrent()); });
  server_.join();
  mac::CFMessagePortInvalidate(port_);
  port_ = nullptr;
}
