// Requests for updates: what is on offer, and the start of each kind. One row each in commands.cpp.
//
// The answer to a start only says that the request has been taken. Stages and results follow as
// events.

#pragma once

class IUIManager;
class Request;

class HandlerUpdate {
 public:
  static void Handle_CMD_giveUpdates(Request& request, IUIManager& uiManager);
  static void Handle_CMD_doUpdate_App(Request& request, IUIManager& uiManager);
  static void Handle_CMD_doUpdate_FW(Request& request, IUIManager& uiManager);
  static void Handle_CMD_doUpdate_Feat(Request& request, IUIManager& uiManager);
  static void Handle_CMD_doUpdate_RIRA(Request& request, IUIManager& uiManager);
  static void Handle_CMD_doUpdate_VARDEN(Request& request, IUIManager& uiManager);
};
