/*
 * Sends one text to a named port and tells what became of it. Say looks the port up anew for each
 * message, checks the text, sends it within the time limits, and lets WhatBecameOfIt turn status
 * and answer into a result.
 */
#include "Dev/Pres/TalSVCLib/message.h"

#include <chrono>
#include <cstdint>
#include <optional>

#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "Dev/Pres/TalSVCLib/wire.h"
#include "mac/message_port.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVCLib";
constexpr std::chrono::seconds kSendLimit{1};
constexpr std::chrono::seconds kReceiveLimit{1};

// All others take a message and say nothing.
bool Answers(const std::string& port) { return port == "TalSVC" || port == "TalCLI-1"; }

}  // namespace

std::optional<std::string> WireText(const std::string& bytes) {
  // Ends at the first zero byte. An empty text is valid; only one that isn't UTF-8 gives none.
  std::string text = bytes.c_str();
  if (!text.empty() && tp_strutils::UTF8ToWide(text).empty()) return std::nullopt;
  return text;
}

Sent WhatBecameOfIt(int32_t status, bool answered) {
  constexpr int32_t kAnswerTooLate = -2;
  if (status == kAnswerTooLate) return Sent::kTaken;
  if (status != 0) return Sent::kNotTaken;
  return answered ? Sent::kTaken : Sent::kNotAnswered;
}

Sent MsgXPortClient::Say(const MsgXPort& request, MsgXPort& reply) const {
  TP_LOG(kModule, Progress, L"TalSVCLib client create remote port start: " << port_);
  const mac::CFMessagePortRef remote = mac::CFMessagePortCreateRemote(port_);
  if (!remote) {
    TP_LOG(kModule, Failure, L"TalSVCLib client create remote port failed with name: " << port_);
    return Sent::kNotTaken;
  }
  const std::optional<std::string> text = WireText(request.Get());
  if (!text) {
    TP_LOG(kModule, Failure, L"TalSVCLib client create external representation of data failed");
    // Not kNotTaken, which would invite sending the same unusable text again.
    return Sent::kNotAnswered;
  }

  const bool wait = Answers(port_);
  std::optional<std::string> answer;
  const int32_t status = mac::CFMessagePortSendRequest(remote, 0, *text, kSendLimit, kReceiveLimit,
                                                       wait ? &answer : nullptr);
  const Sent sent = WhatBecameOfIt(status, !wait || answer);
  if (status != 0 || sent != Sent::kTaken) {
    TP_LOG(kModule, Failure, L"TalSVCLib client Send Request failed with error: " << status);
  }
  // For "TalSVC", a late answer gives "ok" and a missing one with status 0 gives "". For "TalUI"
  // it is "ok" even when sending failed, so only the result tells.
  const char* unanswered = !wait || sent == Sent::kTaken ? "ok" : "";
  reply.Set(answer ? WireText(*answer).value_or("") : unanswered);
  return sent;
}
