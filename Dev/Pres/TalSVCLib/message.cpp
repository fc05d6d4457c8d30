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
  std::string text = bytes.c_str();
  if (!text.empty() && tp_strutils::UTF8ToWide(text).empty()) return std::nullopt;
  return text;
}

bool MsgXPortClient::Say(const MsgXPort& request, MsgXPort& reply, int32_t* sent) const {
  TP_LOG(kModule, Progress, L"TalSVCLib client create remote port start: " << port_);
  const mac::CFMessagePortRef remote = mac::CFMessagePortCreateRemote(port_);
  if (!remote) {
    TP_LOG(kModule, Failure, L"TalSVCLib client create remote port failed with name: " << port_);
    return false;
  }
  const std::optional<std::string> text = WireText(request.Get());
  if (!text) {
    TP_LOG(kModule, Failure, L"TalSVCLib client create external representation of data failed");
    return false;
  }

  const bool wait = Answers(port_);
  std::optional<std::string> answer;
  const int32_t status = mac::CFMessagePortSendRequest(remote, 0, *text, kSendLimit, kReceiveLimit,
                                                       wait ? &answer : nullptr);
  if (sent != nullptr) *sent = status;
  const bool done = status == 0 && (!wait || answer);
  if (!done) {
    TP_LOG(kModule, Failure, L"TalSVCLib client Send Request failed with error: " << status);
  }
  reply.Set(!wait ? "ok" : done ? WireText(*answer).value_or("") : "");
  return done;
}
