// Messages between the service and its user interfaces: texts that travel through named ports of
// the system, one port for each program ("TalSVC", "TalUI", "TalCLI-1").

#pragma once

#include <cstdint>
#include <string>
#include <utility>

// One message: a UTF-8 text.
class MsgXPort {
 public:
  void Set(const std::string& text) { text_ = text; }
  const std::string& Get() const { return text_; }

 private:
  std::string text_;
};

// What has become of a message.
enum class Sent {
  kTaken,        // also when the receiver is still busy with it after a second
  kNotAnswered,  // the receiver has seen it, and failed
  kNotTaken,     // the only one that may be sent again
};

// Reads what CFMessagePortSendRequest answered (mac/message_port.h). `answered`: there is an
// answer, or none was asked for.
Sent WhatBecameOfIt(int32_t status, bool answered);

// Sends to the port of one name. It keeps no connection between two messages, so any number of
// threads may use it at once.
class MsgXPortClient {
 public:
  explicit MsgXPortClient(std::string port) : port_(std::move(port)) {}

  // Blocks for a second at most, or two for the ports that answer, "TalSVC" and "TalCLI-1". Their
  // answer replaces `reply`; it becomes "ok" when they are late, and for all others, whatever came
  // of it. It stays as it was when there is no such port or `request` isn't UTF-8, which nobody
  // answers. Never throws for a message that doesn't arrive.
  Sent Say(const MsgXPort& request, MsgXPort& reply) const;

 private:
  const std::string port_;
};
