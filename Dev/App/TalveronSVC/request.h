// One request of a user interface, as its handler sees it. Which handler serves which command, and
// what the answers are called, stands in commands.cpp.
//
//   void HandlerSetting::Handle_CMD_getLocale(Request& request) {
//     std::wstring language;
//     const bool known = request.service.ReadStringData(kSettingsPath, L"Locale", language);
//     Json::Value answer;
//     answer["result"] = known ? 1 : 2;
//     answer["value"] = tp_strutils::WideToUTF8(language);
//     request.Answer(answer);
//   }
//
// A handler that can do nothing without the UI manager takes it as a second argument; the table
// says `WithUIManager<...>`, and the command gets its failure answer while there is none.
//
// One request runs at a time, and the next one waits for it: a handler does long work later.
// What a handler throws before it has answered (a member of the wrong type, say) becomes the
// command's failure answer; what it throws later is only logged.

#pragma once

#include <json/json.h>

#include <functional>
#include <string>

#include "Dev/App/TalveronSVC/svc_common.h"

class ICPLManager;
class IUIManager;
struct Command;

class Request {
 public:
  const Command& command;
  const Json::Value& message;     // the whole request, an object
  const Json::Value& params;      // its "params"; null when there are none
  const std::string& sender;      // the port that asks
  const unsigned long processId;  // of a user interface that registers, as the transport found it
  IUIManager* const uiManager;    // null until it stands, or when it couldn't be made
  const ICPLManager* const platform;  // null when it couldn't be loaded
  ISvcCommon& service;

  // Queues the command's answer with these members; "from", "to" and "cmd" are added. It goes to
  // the sender, whatever its "to" says, or to `port`.
  void Answer(const Json::Value& members = Json::Value());
  void Answer(const Json::Value& members, const std::string& port);
  // The answer that says that it didn't work.
  void AnswerFailure();
  // For work that may wait: returns at once, and the answer follows with the members that `work`
  // returns. It outlives the request, so it captures what it needs by value. The next request of
  // this command waits for it, others don't.
  void AnswerLater(std::function<Json::Value()> work);
  // For whoever answers by himself: any thread may call it, once, as long as the service is there.
  std::function<void(const Json::Value& members)> Answerer();

  bool answered = false;
};
