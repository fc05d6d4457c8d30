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

// Sends to the port of one name. It keeps no connection between two messages, so any number of
// threads may use it at once.
class MsgXPortClient {
 public:
  explicit MsgXPortClient(std::string port) : port_(std::move(port)) {}

  // True: the port has taken the message. Blocks for a second at most, or two for the ports that
  // answer, "TalSVC" and "TalCLI-1". Their answer replaces `reply`, and none is a failure; for all
  // others `reply` becomes "ok", whatever came of it. It stays as it was when there is no such port
  // or `request` isn't UTF-8. Never throws for a message that doesn't arrive.
  //
  // False is not always "not taken": a request to "TalSVC" that takes longer than a second is
  // carried out all the same. `status` tells: it becomes what CFMessagePortSendRequest answered
  // (mac/message_port.h), and stays as it was when nothing was sent.
  bool Say(const MsgXPort& request, MsgXPort& reply, int32_t* status = nullptr) const;

 private:
  const std::string port_;
};
