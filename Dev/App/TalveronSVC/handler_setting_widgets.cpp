// Which widgets each drive has, as the user arranged them or as they come with its kind.

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

#include "Dev/App/TalveronSVC/error_code.h"
#include "Dev/App/TalveronSVC/handler_setting.h"
#include "Dev/App/TalveronSVC/request.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

namespace {

constexpr wchar_t kModule[] = L"HandlerSetting";
// The keys of a drive's two lists, the same in the stored file and in the answer.
constexpr char kGeneralMode[] = "general_mode_widgetList";
constexpr char kGamerMode[] = "gamer_mode_widgetList";

using Drive = AdditionalFeatureForOneDrive;
using Widgets = std::vector<const char*>;

// This list and the two below must be defined before kKinds, which copies them at start-up:
// objects of one source file are initialised in the order of their definition. The order of the
// widgets is the one the user interface receives.
const Widgets kPortable = {product::kDriveHealthWidget, product::kVolumesWidget,
                           product::kSecurityWidget, product::kOptimisationWidget};
const Widgets kCardOrFlash = {product::kDriveHealthWidget, product::kVolumesWidget,
                              product::kBenchmarkWidget};
const Widgets kExternal = {product::kDriveHealthWidget, product::kVolumesWidget,
                           product::kBenchmarkWidget, product::kPerformanceGraphWidget};

// The first kind that fits a drive holds.
const struct {
  bool (*fits)(const Drive&);
  Widgets generalMode, gamerMode;
} kKinds[] = {
    {[](const Drive& drive) { return drive.isOrvendaRIRA; }, kPortable, kPortable},
    {[](const Drive& drive) { return drive.isOrvendaSDCOrUFD; }, kCardOrFlash, kCardOrFlash},
    {[](const Drive& drive) { return drive.isOrvendaSDXCNVMe || drive.isOrvendaSSDWithEnclosure; },
     kExternal, kExternal},
    {[](const Drive&) { return true; },
     {product::kDriveHealthWidget, product::kPerformanceGraphWidget, product::kBenchmarkWidget,
      product::kDiagnosticScanWidget, product::kOptimisationWidget},
     {product::kPerformanceGraphWidget, product::kOptimisationWidget, product::kBenchmarkWidget,
      product::kDriveHealthWidget, product::kOverProvisioningWidget}},
};

Json::Value DefaultWidgets(const Drive& drive) {
  // The last row fits every drive, so the search always finds one and its result may be
  // dereferenced. That row must stay, and stay last, or the rows after it would never be reached.
  const auto& kind = *std::find_if(std::begin(kKinds), std::end(kKinds),
                                   [&](const auto& each) { return each.fits(drive); });
  Json::Value widgets;
  for (const char* widget : kind.generalMode) widgets[kGeneralMode].append(widget);
  for (const char* widget : kind.gamerMode) widgets[kGamerMode].append(widget);
  return widgets;
}

// Cards and flash drives have an identification, if they tell it; serial numbers they often share.
bool IsOf(const Drive& drive, const Json::Value& entry) {
  const std::string id = tp_strutils::WideToUTF8(drive.cid);
  // An empty identification doesn't count as a match, or all cards that tell none would pass for
  // the same one.
  if (drive.isOrvendaSDCOrUFD && !id.empty() && entry["cid"] == id) return true;
  return entry["sn"] == tp_strutils::WideToUTF8(drive.sn);
}

// The first stored entry that fits the drive decides; only without one do the defaults of its kind
// apply. Stored lists that are null have no entries, so they lead to the defaults too.
Json::Value WidgetsOf(const Drive& drive, const Json::Value& stored) {
  for (const Json::Value& entry : stored["widgetInfo"]) {
    if (!IsOf(drive, entry)) continue;
    Json::Value widgets;
    for (const char* mode : {kGeneralMode, kGamerMode}) {
      // Only the two known modes are taken over. An empty list leaves its mode out, and the
      // defaults don't step in for it, so widgets that the user has removed stay away.
      for (const Json::Value& widget : entry["widgetList"][mode]) widgets[mode].append(widget);
    }
    return widgets;
  }
  return DefaultWidgets(drive);
}

// For the drives that are there. Null when there are none.
Json::Value Document(const std::vector<Drive>& drives, const Json::Value& stored) {
  Json::Value document;
  for (const Drive& drive : drives) {
    Json::Value entry;
    // Index and number are those of the drive as it is now, not those in the stored entry, which
    // is found by serial number or identification alone.
    entry["index"] = drive.index;
    entry["phyNumber"] = drive.phyNumber;
    entry["sn"] = tp_strutils::WideToUTF8(drive.sn);
    entry["cid"] = tp_strutils::WideToUTF8(drive.cid);
    entry["widgetList"] = WidgetsOf(drive, stored);
    document["widgetInfo"].append(entry);
  }
  return document;
}

ghc::filesystem::path ListFile() { return UserDataFolder() / "WidgetList.json"; }

// Null when there is nothing to go by.
Json::Value StoredLists() {
  constexpr char kReader[] = "Handle_CMD_getDiskWidgetList";
  const ghc::filesystem::path file = ListFile();
  std::error_code error;
  // A file that isn't there is an ordinary case and isn't logged. If the question itself fails,
  // reading is tried anyway, so that the failure gets into the log.
  if (!ghc::filesystem::exists(file, error) && !error) return {};
  const std::optional<std::string> text = ReadWholeFile(file);
  if (!text) {
    TP_LOG_AS(kReader, kModule, Failure, "Failed to open widget List file");
    return {};
  }
  const std::optional<Json::Value> lists = ParseJson(*text);
  if (!lists) TP_LOG_AS(kReader, kModule, Failure, "Failed to parse");
  return lists.value_or(Json::Value());
}

// With the entries of drives that aren't plugged in, which the user interface doesn't know. Its
// list is null when there are no others.
std::string WithThoseThatAreAway(const std::string& lists) {
  try {
    std::optional<Json::Value> document = ParseJson(lists);
    // A text that isn't JSON, or whose "widgetInfo" isn't an array, is handed back unchanged. On a
    // null document nothing is looked up here; the next line makes it an object.
    if (!document || !(document->isNull() || (*document)["widgetInfo"].isArray())) return lists;
    // The arranged entries are copied before any are appended, so the comparison below is only
    // with what the user interface sent. If it sends drive A while A and B are stored, the result
    // is the new A followed by the stored B.
    const Json::Value stored = StoredLists(), arranged = (*document)["widgetInfo"];
    for (const Json::Value& entry : stored["widgetInfo"]) {
      const bool isArranged =
          std::any_of(arranged.begin(), arranged.end(), [&](const Json::Value& drive) {
            // Both must agree, so two cards that share a serial number but differ in
            // identification remain two entries.
            return drive["sn"] == entry["sn"] && drive["cid"] == entry["cid"];
          });
      if (!isArranged) (*document)["widgetInfo"].append(entry);
    }
    return JsonText(*document);
  } catch (const Json::Exception&) {
    return lists;  // which is its own affair
  }
}

}  // namespace

void HandlerSetting::Handle_CMD_getDiskWidgetList(Request& request, IUIManager& uiManager) {
  std::vector<Drive> drives;
  uiManager.GetAdditionalFeatureList(drives);
  Json::Value answer;
  try {
    // Stored JSON of an unexpected shape, such as an array at the top, makes jsoncpp throw.
    answer["result"] = Document(drives, StoredLists());
  } catch (const Json::Exception& e) {
    TP_LOG(kModule, Failure,
           "Unexpected exception, what: " << e.what() << ", error code:" << GetTalErrorCode(107));
    // Built again without the stored lists, so each drive gets its defaults and the user interface
    // still gets its answer.
    answer["result"] = Document(drives, Json::Value());
  }
  request.Answer(answer);
}

void HandlerSetting::Handle_CMD_setDiskWidgetList(Request& request) {
  // Has to come before the file is replaced, since the entries of absent drives are read from that
  // same file.
  const std::string lists = WithThoseThatAreAway(request.message["param"].asString());
  const ghc::filesystem::path file = ListFile();
  const bool stored = ReplaceFile(file, lists);
  if (!stored) TP_LOG(kModule, Failure, "Failed to open File: \"" << file.string() << '"');
  Json::Value answer;
  answer["result"] = stored ? 1 : 2;
  request.Answer(answer);
}
