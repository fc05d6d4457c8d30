/*
 * Keeps usage counts as JSON, by group and event, and hands them to the telemetry controller.
 * SetFeatureUsage counts first and then calls Store, which sends the whole text, or asks for the
 * stored counts as long as they haven't come. Their arrival in GetFeatureUsageComplete merges in
 * what was counted early, sets loaded_ and stores the sum. The mutex guards the counts and
 * loaded_, and is released before the controller is called.
 */
#include "Dev/Pres/UIMGR/feature_usage.h"

#include <algorithm>
#include <optional>

#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"
#include "Dev/Pres/UIMGR/usage_names.h"

namespace {

using FeatureUsageString::Group;

// The last two digits number the event within its group: 305 belongs to the group with id 300, as
// event 5. A group is found only if its id is a multiple of 100.
const Group* FindGroup(int usage) {
  using FeatureUsageString::ID_OF_FEATUREUSAGEGROUP;
  const auto* group =
      std::find_if(std::begin(ID_OF_FEATUREUSAGEGROUP), std::end(ID_OF_FEATUREUSAGEGROUP),
                   [&](const Group& row) { return row.id == usage / 100 * 100; });
  return group == std::end(ID_OF_FEATUREUSAGEGROUP) ? nullptr : group;
}

// A new event starts as a null value, which asInt reads as 0.
void Add(Json::Value& counts, const std::string& event, int times) {
  Json::Value& count = counts[event];
  count = count.asInt() + times;
}

// Takes over what was counted before the stored counts came. A number in place of counts is the
// newer one.
void Merge(const Json::Value& early, Json::Value& usage) {
  for (const std::string& group : early.getMemberNames()) {
    AtBoundary(L"UIMGR", "_GetFeatureUsageComplete", [&] {
      const Json::Value& counts = early[group];
      if (!counts.isObject()) {
        usage[group] = counts;
        return;
      }
      for (const std::string& event : counts.getMemberNames())
        Add(usage[group], event, counts[event].asInt());
    });
  }
}

}  // namespace

bool FeatureUsage::UpdateFeatUsage(int usage) {
  if (usage == 0) return false;
  const Group* group = FindGroup(usage);
  const size_t event = group ? usage - group->id : 0;
  if (!group || (group->events.size() != 0 && event >= group->events.size())) {
    TP_LOG(L"UIMGR", Failure, L"Invalid Feature Usage ID");
    return false;
  }
  std::lock_guard lock(featUsageMutex_);
  return AtBoundary(L"UIMGR", __func__, [&] {
    // A group without events holds the latest value, not a count: with id 900, usage 903 stores 2
    // and overwrites what was there.
    if (group->events.size() == 0) {
      featUsage_[group->name] = usage - group->id - 1;
    } else {
      Add(featUsage_[group->name], group->events.begin()[event], 1);
    }
  });
}

void FeatureUsage::SetFeatureUsage(int usage) {
  if (UpdateFeatUsage(usage)) Store();
}

void FeatureUsage::Store() {
  IFITC* controller = state_.fitCtrl.get();
  if (controller == nullptr) return;
  std::string text;
  {
    std::lock_guard lock(featUsageMutex_);
    if (loaded_) text = JsonText(featUsage_);
  }
  // The telemetry feature refuses to tell the stored counts while some others run: ask again.
  if (text.empty()) return controller->GetFeatureUsage();
  controller->SetFeatureUsage(std::move(text));
}

void FeatureUsage::GetFeatureUsageComplete(const std::string& stored) {
  Json::Value usage;
  if (std::optional<Json::Value> parsed = ParseJson(stored)) {
    usage.swap(*parsed);
  } else {
    TP_LOG(L"UIMGR", Info, L"Failed to Parse FeatureUsage to JSON");
  }
  // Text that can't be parsed leaves `usage` null, so it starts afresh here just as stored JSON of
  // another type does.
  if (!usage.isObject()) {
    TP_LOG(L"UIMGR", Info, L"upgrade usage file");
    usage = Json::objectValue;
    usage["ver"] = 1;
  }
  bool counted = false;
  {
    std::lock_guard lock(featUsageMutex_);
    if (loaded_) return;  // it was asked twice, and what is here has been counted since
    counted = !featUsage_.isNull();
    if (counted) Merge(featUsage_, usage);
    featUsage_.swap(usage);
    loaded_ = true;
  }
  // Store locks the same mutex, which isn't recursive, so it has to wait for the block above to
  // end.
  if (counted) Store();
}
