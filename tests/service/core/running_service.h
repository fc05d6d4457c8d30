// The whole service on a Mac of the test's own, with a UI manager that the test plays.

#pragma once

#include <gmock/gmock.h>

#include <map>
#include <string>
#include <vector>

#include "Dev/App/TalveronSVC/talsvc.h"
#include "Dev/Foun/json.h"
#include "tests/support/interface_port.h"
#include "tests/support/machine.h"
#include "tests/support/ui_manager.h"

// What CreateNew_UI_Manager gives: this test's, or null.
extern IUIManager* s_uiManager;

struct RunningService {
  RunningService() { s_uiManager = &uiManager; }
  ~RunningService() { s_uiManager = nullptr; }

  // As the desktop application: it runs, has its port, and is registered.
  void Register(const std::string& features = "[]") {
    StartDesktopApplication();
    Ask(R"("cmd":"registerName","params":{"uiMsgServerName":"TalUI"})");
    Ask(R"("cmd":"registerFeatCB","params":{"uiMsgServerName":"TalUI","featMsgCallbacks":)" +
        features + "}");
  }
  void Ask(const std::string& members) { Send(R"({"to":"SVC","from":"TalUI",)" + members + "}"); }
  void Send(const std::string& text) {
    std::string reply;
    service.ProcessMsg(text, reply, -1, 0);
  }

  control::TestMachine machine;
  testing::NiceMock<MockUIManager> uiManager;
  TalSVC service;
};

// Compares what they mean, not how they are written.
inline Json::Value Parsed(const std::string& text) { return ParseJson(text).value(); }

// Members of a request, and those of its answer.
struct Exchange {
  const char *request, *answer;
};

inline void ExpectAnswers(RunningService& running, InterfacePort& ui,
                          const std::vector<Exchange>& exchanges) {
  for (const auto& [request, answer] : exchanges) {
    running.Ask(request);
    EXPECT_EQ(ui.NextEvent(), Parsed(R"({"from":"SVC",)" + std::string(answer) + "}")) << request;
  }
}
