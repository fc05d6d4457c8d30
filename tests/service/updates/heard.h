// What the service hears of updates through its callbacks.

#pragma once

#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <string>
#include <vector>

#include "Dev/Foun/json.h"
#include "Dev/Pres/UIMGR/ui_manager.h"

// The callbacks take no captures, so they find their object through now_. The object made last
// hears everything, and a test should have one at a time. Callbacks add texts under the mutex, and
// the test takes them out.
class Heard {
 public:
  explicit Heard(IUIManager& manager) : manager_(manager) {
    now_ = this;
    manager.RegisterOprStageProgressCbFunc(
        [](const std::string& operation, const std::string& stage) {
          now_->manager_.SetStageUpdateStatus(stage, operation);  // as the service does
          now_->Add(now_->stages_, Short(operation, stage));
          if (now_->onStage) now_->onStage(now_->stages_.back());
        });
    manager.RegisterFirmwareUpdateCbFunc([](std::list<unsigned>& results) {
      std::string text;
      for (const unsigned result : results)
        text += (text.empty() ? "" : " ") + std::to_string(result);
      now_->Add(now_->results_, text);
    });
    manager.RegisterTalveronUpdateCbFunc(
        [](unsigned result) { now_->Add(now_->results_, std::to_string(result)); });
    manager.RegisterFeatureUpdateCbFunc([](bool done, const std::string& feature) {
      now_->Add(now_->results_, feature + (done ? " done" : " failed"));
    });
  }

  // Waits for the next result, such as "1 22" or "DIS done".
  std::string Result() {
    // Waits without a limit and takes the oldest result, leaving later ones for the next call.
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return !results_.empty(); });
    return Next(results_);
  }
  // All since the last question. "1_Download_FW Orvenda SSD 901", "5_Download_SArea 2/2"
  std::vector<std::string> Stages() {
    std::lock_guard lock(mutex_);
    // The list is left empty, so the next call starts with what comes after this one.
    return {std::exchange(stages_, {})};
  }

  // Runs within the callback, after the stage was stored, so the operation goes on when it
  // returns.
  std::function<void(const std::string& stage)> onStage;

 private:
  static std::string Next(std::vector<std::string>& texts) {
    std::string first = texts.front();
    texts.erase(texts.begin());
    return first;
  }
  static std::string Short(const std::string& operation, const std::string& stage) {
    // Text that isn't JSON becomes an empty object, so the lookups below find nothing and the text
    // itself serves as the name.
    const Json::Value json = ParseJson(stage).value_or(Json::objectValue);
    std::string name = stage;
    if (json.isMember("STAGE_NUM")) name = json["STAGE_NUM"].asString();
    if (json.isMember("stage")) name = json["stage"].asString();
    const std::string prefix = operation + "_Stage_";
    // For the operation "PSIDRevertOpr", "PSIDRevertOpr_Stage_1_Validate_PSID" becomes
    // "1_Validate_PSID". A name without the prefix stays whole.
    if (name.rfind(prefix, 0) == 0) name.erase(0, prefix.size());
    if (json.isMember("DEV_MODEL")) name += " " + json["DEV_MODEL"].asString();
    if (json.isMember("progress")) name += " " + std::to_string(json["progress"].asInt());
    if (json.isMember("TOTAL_UPDATE"))
      name += " " + json["UPDATE_COUNT"].asString() + "/" + json["TOTAL_UPDATE"].asString();
    return name;
  }
  void Add(std::vector<std::string>& texts, const std::string& text) {
    std::lock_guard lock(mutex_);
    texts.push_back(text);
    changed_.notify_all();
  }

  inline static Heard* now_ = nullptr;
  IUIManager& manager_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::string> stages_, results_;
};
