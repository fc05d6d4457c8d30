#include "Dev/App/TalveronSVC/request.h"

#include "Dev/App/TalveronSVC/commands.h"
#include "Dev/Foun/json.h"

void Request::Answer(const Json::Value& members) { Answer(members, sender); }

void Request::Answer(const Json::Value& members, const std::string& port) {
  if (command.answerName == nullptr) return;
  Json::Value answer = members;
  answer["from"] = "SVC";
  answer["to"] = command.answerTo;
  answer["cmd"] = command.answerName;
  service.ReplyOneUI(JsonText(answer), port, false);
  answered = true;
}

void Request::AnswerFailure() {
  if (command.answerName == nullptr) return;
  Answer(ParseJson("{" + std::string(command.failure) + "}").value());
}
