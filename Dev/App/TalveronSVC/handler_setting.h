// Requests by which user interfaces read and change the user's settings. One row each in
// commands.cpp.

#pragma once

class IUIManager;
class Request;

class HandlerSetting {
 public:
  // The answers to the first of each pair carry the setting as a text, also when none is stored: a
  // default then, with "result" 2.

  static void Handle_CMD_getLocale(Request& request);
  static void Handle_CMD_setLocale(Request& request, IUIManager& uiManager);
  static void Handle_CMD_getManualRatio(Request& request);
  static void Handle_CMD_setManualRatio(Request& request);
  static void Handle_CMD_getAppScale(Request& request);
  static void Handle_CMD_setAppScale(Request& request);
  static void Handle_CMD_getAutoRefresh(Request& request);
  static void Handle_CMD_setAutoRefresh(Request& request);
  static void Handle_CMD_getTemperatureUnit(Request& request);
  static void Handle_CMD_setTemperatureUnit(Request& request);
  static void Handle_CMD_getAppTheme(Request& request);  // the desktop's, until one is chosen
  static void Handle_CMD_setAppTheme(Request& request);

  static void Handle_CMD_setVisitiedNoticesVer(Request& request);
  static void Handle_CMD_removePerfTempHistory(Request& request, IUIManager& uiManager);

  // Whether the home dashboard watches the drives' performance and temperature. A change that
  // succeeds isn't answered.
  static void Handle_CMD_getDashHistOn(Request& request);
  static void Handle_CMD_setDashHistOn(Request& request, IUIManager& uiManager);

  // Whether this system manages portable drives; the agents of the maker's other applications rest
  // then. A change is answered with 2 although it succeeds.
  static void Handle_CMD_getDefaultProgramForRIRAMgmt(Request& request);
  static void Handle_CMD_setDefaultProgramForRIRAMgmt(Request& request);

  // Which widgets each drive has, in which order. What the user interface stores is its own affair.
  static void Handle_CMD_getDiskWidgetList(Request& request, IUIManager& uiManager);
  static void Handle_CMD_setDiskWidgetList(Request& request);
};
