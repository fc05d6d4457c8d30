// Where updates begin: the application, drives, feature modules; what the server offers for the
// application; and the stages of operations that others ask about.
//
// An update that waits or runs already isn't started again: whoever asks hears its result, too.

#pragma once

#include <list>
#include <mutex>
#include <set>
#include <string>

#include "Dev/Foun/job_queue.h"
#include "Dev/Pres/UIMGR/Updates/rira_update.h"
#include "Dev/Pres/UIMGR/Updates/update_thread.h"
#include "Dev/Pres/UIMGR/downloads.h"
#include "Dev/Pres/UIMGR/state.h"

class UpdateStarts {
 public:
  UpdateStarts(UIMgrState& state, UpdateThread& updateWorker, RIRAUpdate& riraUpdate)
      : state_(state), updateWorker_(updateWorker), riraUpdate_(riraUpdate) {}

  void UpdateTalveron();
  void UpdateFirmware(const std::list<unsigned>& disks);
  void UpdateRIRA(const unsigned& disk);
  void UpdateFeature(const std::string& feature);
  void OnRequest_SAreaDownload(unsigned char disk, const std::string& psid, bool reformat,
                               bool recoverRevertUpdate, const std::string& folder,
                               const std::string& zipPath, const std::string& hash,
                               const std::string& key);

  void GetTalveronUpdateInfo(bool& available, std::string& next, std::wstring& notice, bool& alarm,
                             std::string& current);
  void SetStageUpdateStatus(const std::string& stage, const std::string& operation);

  // The running update is about to tell its result. Whoever asks from now on wants another one.
  void OnResult();

  Downloads& downloads() { return downloads_; }
  void End() { queue_.End(); }

 private:
  void Start(const char* function, std::string what, std::function<void()> run);

  UIMgrState& state_;
  UpdateThread& updateWorker_;
  RIRAUpdate& riraUpdate_;
  Downloads downloads_;
  JobQueue queue_{L"UIMGR"};  // one update at a time

  std::mutex askedMutex_;
  std::set<std::string> asked_;  // what waits, or runs without a result
  std::string running_;          // the queue's thread's own
};
