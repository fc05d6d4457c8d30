// Requests that concern the machine and the service as a whole: network, server, rescan, notices,
// restart, usage counts. One row each in commands.cpp.

#pragma once

class IUIManager;
class Request;

class HandlerSystem {
 public:
  static void Handle_CMD_giveNetworkState(Request& request, IUIManager& uiManager);
  static void Handle_CMD_giveServerAddress(Request& request, IUIManager& uiManager);

  // Passed on to a feature, which sends its answer to the same port later.
  static void Handle_CMD_getBasicDiskInfoForAllDevice(Request& request, IUIManager& uiManager);
  static void Handle_CMD_getGamerMode(Request& request, IUIManager& uiManager);

  static void Handle_CMD_refresh(Request& request, IUIManager& uiManager);
  static void Handle_CMD_disableNotice(Request& request);
  static void Handle_CMD_startWMI(Request& request);  // there is nothing to start on this platform

  // Answered when the system has answered. 2: it has refused, still owes the last answer, or a
  // drive is being written, which would be lost.
  static void Handle_CMD_doReboot(Request& request, IUIManager& uiManager);
  static void Handle_CMD_doShutdown(Request& request, IUIManager& uiManager);

  static void Handle_CMD_setFeatureUsage(Request& request, IUIManager& uiManager);
  static void Handle_CMD_incBannerClick(Request& request, IUIManager& uiManager);
  static void Handle_CMD_sendFitImmediatly(Request& request, IUIManager& uiManager);
};
