/*
 * Builds a command's answer and queues it through the service. AnswerLater runs its work in the
 * line named after the command, and passes the result to an Answerer, which does without the
 * request.
 */
#include "Dev/App/TalveronSVC/request.h"

#include <optional>
#include <utility>

#include "Dev/App/TalveronSVC/commands.h"
#include "Dev/App/TalveronSVC/service_message.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"

namespace {

std::string AnswerText(const Command& command, const Json::Value& members) {
  return ServiceMessage(command.answerTo, command.answerName, members);
}

Json::Value Failure(const Command& command) {
  // The failure text holds bare members: "result":2 is parsed as {"result":2}.
  return ParseJson("{" + std::string(command.failure) + "}").value();
}

}  // namespace

void Request::Answer(const Json::Value& members) { Answer(members, sender); }

void Request::Answer(const Json::Value& members, const std::string& port) {
  if (command.answerName == nullptr) return;
  service.ReplyOneUI(AnswerText(command, members), port, false);
  answered = true;
}

void Request::AnswerFailure() {
  if (command.answerName == nullptr) return;
  Answer(Failure(command));
}

void Request::AnswerLater(std::function<Json::Value()> work) {
  service.RunInLine(command.name,
                    [&command = command, answer = Answerer(), work = std::move(work)] {
                      answer(AtBoundary(L"TalSVC", command.name, Failure(command), work));
                    });
}

std::function<void(const Json::Value&)> Request::Answerer() {
  // Set when the function is handed out, not when it is called: a handler that throws afterwards
  // has already answered.
  answered = true;
  // The port is copied, because `sender` is only a reference and the request may be gone by then.
  return [&command = command, &service = service, port = sender](const Json::Value& members) {
    service.ReplyOneUI(AnswerText(command, members), port, false);
  };
}
