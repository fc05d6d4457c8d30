// Requests about downloads, collected data and the system notice. One row each in commands.cpp.

#pragma once

class IUIManager;
class Request;

class HandlerService {
 public:
  static void Handle_CMD_stopFileFetcher(Request& request, IUIManager& uiManager);
  static void Handle_CMD_sendDataToServer(Request& request, IUIManager& uiManager);
  // The home dashboard shows its notice again a day later.
  static void Handle_CMD_closeSystemNotification(Request& request);
};
