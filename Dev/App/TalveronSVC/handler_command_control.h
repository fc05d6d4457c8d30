// Requests by which a user interface takes part: its name, the features that it listens to,
// commands for features, and the mark that it must not be interrupted. One row each in
// commands.cpp.

#pragma once

class IUIManager;
class Request;

class HandlerCommandControl {
 public:
  // These three answer to the port that the request names, whoever sends it.
  static void Handle_CMD_registerName(Request& request);
  static void Handle_CMD_unregisterName(Request& request);
  static void Handle_CMD_registerFeatCB(Request& request);

  // The answer is a receipt: it goes out first, and says nothing of what becomes of the command.
  static void Handle_CMD_featCMD(Request& request);

  static void Handle_CMD_queryState(Request& request, IUIManager& uiManager);

  // The mark isn't counted, and any user interface may clear it. 2: it was so already.
  static void Handle_CMD_setUIBlocking(Request& request, IUIManager& uiManager);
  static void Handle_CMD_clearUIBlocking(Request& request, IUIManager& uiManager);
  static void Handle_CMD_getUIBlocking(Request& request, IUIManager& uiManager);

  // Has the features fill the widgets of one drive. 0: none was asked, or not all.
  static void Handle_CMD_loadAllDiskWidgetInfo(Request& request, IUIManager& uiManager);
};
