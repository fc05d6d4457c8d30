/*
 * Stands between the feature module manager's receiver and the registered handlers. PushMessage
 * queues one job for each message, and the handlers are looked up only when that job runs, so one
 * registered while the message waited gets it too.
 */
#include "Dev/Pres/UIMGR/msg_handler.h"

#include <utility>

#include "Dev/Foun/boundary.h"
#include "outside/include/featmodules.h"

MsgHandler::MsgHandler(FEATMODULES* modules) : featModules(modules) {
  featModules->SetMessageReceiver([this](const char* featureId, const char* json, bool visible) {
    PushMessage(featureId, json, visible);
  });
}

MsgHandler::~MsgHandler() {
  // The receiver captures `this`, so it is taken back before the queue closes and the members go.
  featModules->SetMessageReceiver(nullptr);
  messages_.Close();
}

void MsgHandler::PushMessage(const char* featureId, const char* json, bool visible) {
  messages_.Start([this, feature = std::string(featureId), text = std::string(json), visible] {
    ExecuteCallbackFunc(feature, text, visible);
  });
}

void MsgHandler::SetHandler(const char* featureId, const void* object, Handler handler) {
  std::lock_guard lock(mutex_);
  handlers_[featureId][object].swap(handler);  // the old one goes after the lock
}

void MsgHandler::ExecuteCallbackFunc(const std::string& featureId, const std::string& json,
                                     bool visible) {
  // The copy shares ownership: a handler replaced during its own call lives until the call ends,
  // and handlers can register others without blocking on mutex_.
  std::map<const void*, Handler> handlers;
  {
    std::lock_guard lock(mutex_);
    const auto found = handlers_.find(featureId);
    if (found != handlers_.end()) handlers = found->second;
  }
  for (const auto& handler : handlers) {
    AtBoundary(L"UIMGR", __func__,
               [&] { handler.second->_Call(featureId.c_str(), json.c_str(), visible); });
  }
}
