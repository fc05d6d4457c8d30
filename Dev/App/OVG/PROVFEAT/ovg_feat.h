// The feature for over-provisioning: how much space of a drive is left to the drive itself, and
// changes of that.
//
// A command starts a run on a thread of its drive and returns; the run pushes the answer. Drives
// run side by side. While one runs, further commands for it are refused.

#pragma once

#include <atomic>
#include <map>
#include <string>
#include <thread>

#include "Dev/App/FeatCommon/feat_common.h"
#include "Dev/App/OVG/PROVFEAT/ovg_messages.h"
#include "Dev/BL/PROVLOGIC/manager.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/loaded_library.h"

class OVGFeat : public FeatCommonBaseObj {
 public:
  ~OVGFeat() override { drives_.clear(); }  // runs use the object until they end

  const char* GetRespGUID() override { return product::FeatureId("OVG"); }
  const char* GetRespMsg() override { return "dummy"; }  // all answers are pushed
  int ProcessCmd(const char* json) override;             // 2: the command can't be read
  int RequestToCompleteJobToFEATPOLICY() override;       // 2 also during a run

 private:
  struct Kind;
  static const Kind kKinds[];

  // What the runs of a drive share. Its end waits for the last one.
  struct Drive {
    ~Drive() { Join(); }
    void Join() {
      if (run.joinable()) run.join();
    }
    std::atomic<bool> isRunning = false;
    bool isReleased = false;    // its manager is wanted no more
    Owned<IPROVLOGIC> manager;  // the run's, while there is one
    std::thread run;
  };

  enum Outcome { kRefused, kStarted, kDone };
  Outcome _ProcessCmdImp(const char* json);
  void ReleaseManagers();
  bool Start(const Kind& kind, const OVGPresMsgRequest& request);

  void _ExecuteOVGThread(const Kind& kind, Drive& drive, const OVGPresMsgRequest& request);
  void _ExecuteOVGThreadImp(const Kind& kind, Drive& drive, const OVGPresMsgRequest& request,
                            OVGFeatMsg& answer, OVGFeatMsgResult& result);
  void Push(OVGFeatMsg answer = {}, const OVGFeatMsgResult& result = {});

  const LoadedLibrary library_{"PROVLOGIC"};
  std::map<uint8_t, Drive> drives_;  // by index; the commands' thread adds and removes
};
