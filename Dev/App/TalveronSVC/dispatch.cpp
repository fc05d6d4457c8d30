// From a request's text to its handler.

#include <exception>

#include "Dev/App/TalveronSVC/commands.h"
#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/App/TalveronSVC/talsvc.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVC";
constexpr char kEntry[] = "ProcessMsg";

bool IsText(const Json::Value& value) { return value.isConvertibleTo(Json::stringValue); }

bool IsEnvelope(const Json::Value& message) {
  return message.isObject() && IsText(message["to"]) && IsText(message["from"]) &&
         IsText(message["cmd"]);
}

void Handle(Request& request) {
  if (!request.params.isNull() && !request.params.isObject()) {
    throw Json::LogicError("params is no object");
  }
  request.command.handle(request);
}

}  // namespace

void TalSVC::ProcessMsg(const std::string& request, std::string&, unsigned long processId,
                        unsigned long) {
  AtBoundary(kModule, __func__, [&] { Dispatch(request, processId); });
}

// Texts are never logged: they hold passwords and keys.
void TalSVC::Dispatch(const std::string& text, unsigned long processId) {
  if (text == "hi" || text == "bye") return;  // what a port says to itself
  const std::optional<Json::Value> parsed = ParseJson(text);
  if (!parsed || !IsEnvelope(*parsed)) {
    TP_LOG_AS(kEntry, kModule, Failure,
              "Failed to parse message, error code:" << GetTalErrorCode(105));
    return;
  }
  const Json::Value& message = *parsed;
  if (message["to"].asString() != "SVC") return;

  const std::string name = message["cmd"].asString();
  TP_LOG_AS(kEntry, kModule, Progress, "UI Request cmd::" << name.substr(0, 64) << " Received");
  const Command* const command = FindCommand(name);
  if (command == nullptr) return;

  const std::string sender = message["from"].asString();
  Request request{*command,  message,     message["params"], sender,
                  processId, UIManager(), loaded_,           *this};
  try {
    Handle(request);
  } catch (const std::exception& e) {
    TP_LOG_AS(kEntry, kModule, Failure,
              name << ": Unexpected exception, what: " << e.what()
                   << ", error code:" << GetTalErrorCode(107));
    if (!request.answered) request.AnswerFailure();
  }
}
