// What fills the widgets of a drive: a command for the feature behind each. The feature's results
// reach the user interface as all its results do.

#include <optional>
#include <string>

#include "Dev/App/TalveronSVC/handler_command_control.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

namespace {

constexpr wchar_t kModule[] = L"HandlerCommandControl";

// "#" stands for the drive's index, "?" for whether its volumes may be read anew.
const struct {
  // The texts are compared with the entries of the request's list, and the feature's name is
  // turned into its identifier only when a command is sent. Each widget has one row.
  const char* widget;
  const char* feature;
  const char* command;
} kCommands[] = {
    {product::kDriveHealthWidget, "HOME", R"({"DISK_INDEX":#,"HOME_CMD_TYPE":7})"},
    {product::kPerformanceGraphWidget, "HOME", R"({"DISK_INDEX":#,"HOME_CMD_TYPE":9})"},
    {product::kBenchmarkWidget, "PB", R"({"PB_CMD_TYPE":1,"PB_DEV_INFO":{"DEVINDEX":#}})"},
    {product::kVolumesWidget, "DD", R"({"DD_CMD_TYPE":1,"DD_DISK_INDEX":#,"DD_NEED_UPDATE":?})"},
    {product::kDiagnosticScanWidget, "DIS", R"({"CMD_TYPE":0,"DISK_INDEX":#})"},
    {product::kOptimisationWidget, "PO", R"({"PO_CMD_TYPE":14,"PO_DISK_INDEX":#})"},
    {product::kOverProvisioningWidget, "OVG",
     R"({"OVGP_BODY":"{\"DISKINDEX\":#}\n","OVGP_MSG_ID":5})"},
    {product::kSecurityWidget, "RIRA",
     R"({"CMD_TYPE":2,"devPath":"","diskIndex":#,"useIndex":true})"},
    {product::kBackupWidget, "BR", R"({"BR_CMD_TYPE":1,"BR_DISK_INDEX":#,"BR_OPR_TYPE":0})"},
};

// Copies the form character by character and puts the values in place of the marks, so a form
// can't hold "#" or "?" for itself. For disk 2 and no reading, the row of "DD" gives
// {"DD_CMD_TYPE":1,"DD_DISK_INDEX":2,"DD_NEED_UPDATE":false} and a line break.
std::string Command(const char* form, int disk, bool mayRead) {
  std::string command;
  for (const char* c = form; *c != '\0'; ++c) {
    if (*c == '#') {
      command += std::to_string(disk);
    } else if (*c == '?') {
      command += mayRead ? "true" : "false";
    } else {
      command += *c;
    }
  }
  return command + "\n";
}

void SendWidgetRequest(IUIManager& uiManager, const std::string& widget, int disk) {
  for (const auto& row : kCommands) {
    if (widget != row.widget) continue;
    // Volumes may be read anew only while no user interface is marked as blocking. The mark is
    // asked for again with each widget.
    const std::string command = Command(row.command, disk, !uiManager.GetUIBlockingOperation());
    uiManager.SendP2FMessage(product::FindFeature(row.feature)->id, command.c_str());
    return;
  }
  // An unknown widget is logged and skipped; the handler goes on with the next one.
  TP_LOG(kModule, Failure, "Unknown widget GUID: " << widget);
}

// For the log. Null when the request is good; then `widgets` is its list.
const char* WhatIsWrong(const Json::Value& params, std::optional<Json::Value>& widgets) {
  if (!params.isMember("index")) return "Missing index in loadAllDiskWidgetInfo";
  if (!params.isMember("widgetList")) return "Missing widgetList in loadAllDiskWidgetInfo";
  // The list comes as a text that itself holds JSON, so it has to be parsed once more.
  widgets = ParseJson(params["widgetList"].asString());
  return widgets ? nullptr : "Invalid JSON in loadAllDiskWidgetInfo";
}

}  // namespace

// The parameters are checked before the first command goes out, so a request refused here has sent
// nothing.
void HandlerCommandControl::Handle_CMD_loadAllDiskWidgetInfo(Request& request,
                                                             IUIManager& uiManager) {
  std::optional<Json::Value> widgets;
  if (const char* fault = WhatIsWrong(request.params, widgets)) {
    TP_LOG(kModule, Failure, fault);
    return request.AnswerFailure();
  }
  const int disk = static_cast<int>(request.params["index"].asUInt());
  // Commands leave in the order of the list, and a widget that is named twice is asked twice. An
  // empty list sends nothing.
  for (const Json::Value& widget : *widgets) {
    SendWidgetRequest(uiManager, widget.asString(), disk);
  }
  Json::Value answer;
  // The 1 says that the list was worked through, not that a feature has delivered.
  answer["result"] = 1;
  request.Answer(answer);
}
