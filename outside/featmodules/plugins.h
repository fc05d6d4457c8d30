// The feature plug-ins, each with a thread of its own.
//
// A plug-in is made, wired, commanded and released on its thread, one command after another. What
// takes long goes on beside, on threads of the plug-in's own; it isn't exchanged under that. The
// thread ends before the library is freed: objects that the plug-in keeps for a thread need its
// code until then.

#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "mac/clock.h"
#include "outside/include/feature_plugin.h"

struct PlugIn;

struct PlugInCommand {
  std::string json;
  std::chrono::microseconds arrival = mac::Uptime();
};

// Results are those of FEATMODULES. No lock is held while a plug-in runs.
class PlugIns {
 public:
  explicit PlugIns(IFeatCommonObjs& lent) : lent_(lent) {}

  int Load(unsigned feature, const std::string& name);
  int Unload(unsigned feature);
  int Send(const std::string& featureId, const std::string& json);

  // The last call. False: a plug-in has not come back. This object, and all that it lends, must
  // then stay.
  bool End();

 private:
  using Lock = std::unique_lock<std::mutex>;

  // Commands for a plug-in that is away until it is loaded again.
  struct Held {
    std::string id;
    std::deque<PlugInCommand> commands;
  };

  int Load(Lock&, unsigned feature, const std::string& name);
  void Hold(PlugIn&);
  void TakeUp(PlugIn&);
  void Live(PlugIn&);
  bool Make(PlugIn&);
  bool Enter(PlugIn&, const char* id);
  void Serve(PlugIn&);
  bool MayEnd(Lock&, const PlugIn&);
  std::shared_ptr<PlugIn> Find(Lock&, unsigned feature);
  void Free(Lock&, PlugIn&);

  IFeatCommonObjs& lent_;
  std::mutex mutex_;  // guards the table and all that is in it
  std::condition_variable changed_;
  bool isEnd_ = false;
  std::map<unsigned, std::shared_ptr<PlugIn>> plugins_;  // by feature number,
  std::map<unsigned, Held> held_;                        // and so are these
};
