// Requests for what a user interface draws: drives with their features, banners, notices, links.
// One row each in commands.cpp.

#pragma once

class IUIManager;
class Request;

class HandlerPolicy {
 public:
  static void Handle_CMD_givePolicy(Request& request, IUIManager& uiManager);
  static void Handle_CMD_getBanner(Request& request);
  static void Handle_CMD_getFuncLinks(Request& request, IUIManager& uiManager);

  // Each notice also tells whether the user has switched it off ("disableNotice_Req").
  static void Handle_CMD_getNotices(Request& request, IUIManager& uiManager);
  static void Handle_CMD_getSysNotices(Request& request);
};
