#include "Dev/Pres/UIMGR/perf_monitor.h"

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Pres/UIMGR/feature_messages.h"
#include "mac/clock.h"

namespace {

constexpr std::chrono::seconds kPatience{10};
constexpr unsigned kSwitchPerfMon = 12;

using Host = OSAL::SystemUtilsImplMac;

// Without the history there is no monitor.
bool IsHistoryOn() {
  std::wstring on;
  return Host::GetRegistryAppDataValue(L"SOFTWARE\\Orvenda Talveron", L"DashHistOn", on) &&
         on == L"on";
}

// True: the dashboard will answer.
bool Switch(FeatureMessages& messages, bool on) {
  return AtBoundary(L"UIMGR", __func__, false, [&] {
    if (!IsHistoryOn()) return false;
    Json::Value command;
    command["HOME_CMD_TYPE"] = kSwitchPerfMon;
    command["PERF_MON_ENABLE"] = on;
    return messages.SendP2FMessage(product::FeatureId("HOME"), JsonText(command).c_str()) == 1;
  });
}

}  // namespace

bool PerfMonitor::Pause() {
  std::unique_lock lock(perfMonMut_);
  ++pauses_;
  // Also during another's pause: the user may have switched the history on since.
  wanted_ = state_ = kUnknown;
  Tell(lock);
  return mac::AwaitOther(answered_, lock, kPatience, [this] { return state_ == kStopped; });
}

void PerfMonitor::Resume() {
  std::unique_lock lock(perfMonMut_);
  --pauses_;
  Tell(lock);
  mac::AwaitOther(answered_, lock, kPatience, [this] { return pauses_ > 0 || state_ == kRunning; });
}

// Whoever is telling the dashboard goes on until it has heard the last wish: two threads could
// tell it in the wrong order.
void PerfMonitor::Tell(std::unique_lock<std::mutex>& lock) {
  for (;;) {
    const State wanted = pauses_ > 0 ? kStopped : kRunning;
    if (telling_ || wanted == wanted_) return;
    wanted_ = wanted;
    state_ = kUnknown;
    telling_ = true;
    lock.unlock();
    const bool answers = Switch(messages_, wanted == kRunning);
    lock.lock();
    telling_ = false;
    if (!answers) state_ = wanted;
    answered_.notify_all();
  }
}

void PerfMonitor::Answer(State state) {
  {
    std::lock_guard lock(perfMonMut_);
    state_ = state;
  }
  answered_.notify_all();
}

bool PerfMonitor::RemovePerfHistory() {
  if (Host::GetCommonAppStorageDir().empty()) {
    TP_LOG(L"UIMGR", Failure, L"Failed to get db path");
    return false;
  }
  bool removed = false;
  if (Pause()) {
    std::error_code error;
    // The next weekly report would else bring what the dashboard has left for it.
    for (const char* file : {"FITTemp", "FITPerf", "smartData", "Hist.dat"})
      if (!error) removed = ghc::filesystem::remove(UserDataFolder() / file, error);
    if (error) {
      TP_LOG(L"UIMGR", Failure, L"std exception");
    } else if (!removed) {
      TP_LOG(L"UIMGR", Failure, L"failed to remove db file");
    }
  }
  Resume();
  return removed;
}
