// The update of the application: its installer is downloaded, checked and opened.

#include <cmath>
#include <condition_variable>
#include <thread>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Pres/UIMGR/Updates/update_run.h"
#include "Dev/Pres/UIMGR/Updates/update_thread.h"
#include "Dev/Pres/UIMGR/update_starts.h"
#include "mac/clock.h"

namespace fs = ghc::filesystem;
using namespace std::chrono_literals;
using Host = OSAL::SystemUtilsImplMac;

namespace {

enum Result : unsigned { kInstallerStarted = 1, kFailed = 8, kNotOffered = 10 };

constexpr int kNoInstaller = 6;  // as the version manager says it

void Report(UIMgrState& state, const char* stage, const Json::Value& progress) {
  Json::Value report;
  report["stage"] = stage;
  report["progress"] = progress;
  ReportStage(state, "TalveronUpdateOpr", JsonText(report));
}

// Tells every second how much of the installer has arrived, for as long as it lives.
class DownloadProgress {
 public:
  explicit DownloadProgress(const UpdateRun& run)
      : state_(run.state), url_(run.versions->GetTalUpdateURL()) {
    state_.talveronUpdateStatus = true;
    thread_ = std::thread([this] {
      AtBoundary(L"UIMGR", "UpdateProgressThread", [this] { UpdateProgressThread(); });
    });
  }
  ~DownloadProgress() {
    {
      std::lock_guard lock(mutex_);
      state_.talveronUpdateStatus = false;
    }
    ended_.notify_all();
    thread_.join();
  }
  DownloadProgress(const DownloadProgress&) = delete;
  DownloadProgress& operator=(const DownloadProgress&) = delete;

 private:
  // The installer keeps the last part of its address as its name.
  fs::path File() const {
    return UserDataFolder() / "Site Link" / Host::MakeNativePath(url_.substr(url_.rfind(L'/') + 1));
  }

  void UpdateProgressThread() {
    const fs::path file = File();
    const uint32_t size = Host::GetRemoteFileSize(url_);
    if (size == 0) return;
    for (auto pause = 1000ms; GoesOnAfter(pause);) {
      std::error_code failed;
      const uintmax_t arrived = fs::file_size(file, failed);
      pause = failed ? 100ms : 1000ms;  // it isn't there yet
      if (failed) continue;
      const double percent = std::ceil(static_cast<double>(arrived) * 100 / size);
      if (percent >= 99) return;
      Report(state_, "TalveronUpdateOpr_Stage_1_Download_Installer", percent);
    }
  }

  bool GoesOnAfter(std::chrono::milliseconds pause) {
    std::unique_lock lock(mutex_);
    return !mac::WaitFor(ended_, lock, pause, [this] { return !state_.talveronUpdateStatus; });
  }

  UIMgrState& state_;
  const std::wstring url_;
  std::mutex mutex_;
  std::condition_variable ended_;
  std::thread thread_;
};

bool Download(const UpdateRun& run) {
  const DownloadProgress progress(run);
  return run.versions->DownloadTalveronFromServer() == 1;
}

unsigned Install(const char* function, const UpdateRun& run) {
  const auto failure = [&](const char* text) {
    TP_LOG_AS(function, L"UIMGR", Failure, text);
    return kFailed;
  };
  // A cancel may come before the download begins, or when nothing is left to be stopped.
  const std::atomic<bool>& isCancelled = run.state.talveronUpdateCancelled;
  if (isCancelled || !Download(run) || isCancelled)
    return failure("Talveron Update failed, result code: 8");
  Report(run.state, "TalveronUpdateOpr_Stage_2_Confirming_Download", 99);
  if (run.versions->TalveronValidateHash() != 1) return failure("Talveron Update failed");
  if (run.versions->TalveronUnZip() != 1) return failure("Talveron unzip failed");
  Report(run.state, "TalveronUpdateOpr_Stage_3_Executing_Installer", 100);
  if (run.versions->ExecuteTalveronInstaller() != 1) return failure("Talveron execute failed");
  return kInstallerStarted;
}

unsigned Update(const char* function, const UpdateRun& run) {
  const int offer = run.versions ? run.versions->GetV1FromServer() : 0;
  if (offer != 1) {
    const unsigned result = offer == kNoInstaller ? kNotOffered : kFailed;
    TP_LOG_AS(function, L"UIMGR", Failure, L"Talveron Update failed, result code : " << result);
    return result;
  }
  const unsigned result =
      AtBoundary(L"UIMGR", function, kFailed, [&] { return Install(function, run); });
  TP_LOG_AS(function, L"UIMGR", Info, L"Talveron update completed, result code: " << result);
  return result;
}

}  // namespace

void UpdateThread::UpdateTalveronThread() {
  constexpr char kFunction[] = "UpdateTalveronThread";
  TP_LOG(L"UIMGR", Info, L"Talveron update start requested");
  const unsigned result = AtBoundary(L"UIMGR", kFunction, kFailed,
                                     [&] { return Update(kFunction, UpdateRun(state_)); });
  updates_.OnResult();
  if (const auto report = state_.talveronUpdateCb) report(result);
}
