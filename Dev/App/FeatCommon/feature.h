// What a feature plug-in is made of: a table of commands. The frame asks the feature policy, reads
// the command, runs its handler and pushes the answer.
//
//   class NEWSFEAT : public Feature<NEWSFEAT, NRPresMsg> {
//    public:
//     NEWSFEAT() : Feature(L"NEWSFEAT", {{1, &NEWSFEAT::Board}, {3, &NEWSFEAT::Notices}}) {}
//     const char* GetRespGUID() override { return product::FeatureId("NR"); }
//
//    private:
//     FeatureAnswer Refusal(const NRPresMsg*) override { return NRFeatMsg(5).ToStr(); }
//
//     std::string Board(const NRPresMsg& request);      // gives the answer's JSON text;
//     FeatureAnswer Notices(const NRPresMsg& request);  // or says how else the command has ended
//   };
//
// A message has `bool Parse(const std::string&)` and the command's number, `cmdType`. Its handler
// may take it as a plain reference, and change it. One that carries secrets wipes itself: it may
// be moved to another thread, and goes when the command has ended.
//
// Commands run on the plug-in's thread, one after another, so each must be short. For those that
// aren't, the table says how they work (`Pace`), and the frame gives them threads of their own:
//
//   {{DPPresMsg::kShowLayout, {&PARTFEAT::ShowLayout, Pace::kLong}},
//    {DPPresMsg::kInitialize, {&PARTFEAT::ChangeDisk, Pace::kChange}}}
//
// Their handlers run beside each other and beside the short ones: they guard what they share, and
// make the logic objects that they need for themselves.
//
// The feature is marked as running from the policy's permission until the handler ends, however it
// ends. A handler may also leave a job to a thread of the plug-in, which pushes what comes later:
// `Notify` may be called from any thread. The object's destructor ends such threads.

#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "Dev/App/FeatCommon/feat_common.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/job_queue.h"

// How a command works.
enum class Pace {
  kShort,   // all others wait for it
  kLong,    // may wait for an administrator, a drive or a program: behind the long ones of its line
  kChange,  // changes a drive and takes long: begins at once, or is refused while another one runs
};

// What a command has come to. A text is enough for the usual answer.
struct FeatureAnswer {
  enum Kind {
    kGiven,
    kNoneNow,  // done, and nothing to push: there is no answer, or it comes later
    kRefused,  // the plug-in's refusal is pushed; whoever refuses has logged why
  };

  FeatureAnswer(std::string json, bool visible = true) : json(std::move(json)), visible(visible) {}
  FeatureAnswer(Kind kind) : kind(kind) {}

  std::string json;
  bool visible = true;  // delivered again when that fails; false: the next message is as good
  Kind kind = kGiven;
};

template <class PlugIn, class Request>
class Feature : public FeatCommonBaseObj {
 public:
  // 1, or 2 when the command was refused. A long one is only accepted then.
  int ProcessCmd(const char* json) override {
    return AtBoundary(module_, __func__, 2, [&] {
      Request request;
      if (request.Parse(json)) return Process(request);
      TP_LOG_AS("ProcessCmd", module_, Failure, unreadable_);
      return Refuse(nullptr);
    });
  }

  // 2 also while a long command runs or waits.
  int RequestToCompleteJobToFEATPOLICY() override {
    return longCommands_ > 0 ? 2 : FeatCommonBaseObj::RequestToCompleteJobToFEATPOLICY();
  }

  // Long commands use the plug-in's members, so they end before those go. What waits is dropped.
  void Release() override {
    beside_.Close();
    FeatCommonBaseObj::Release();
  }

 protected:
  struct Handler {
    Handler() = default;
    template <class Function>
    Handler(Function run, Pace pace = Pace::kShort) : run(std::move(run)), pace(pace) {}

    std::function<FeatureAnswer(PlugIn&, Request&)> run;
    Pace pace = Pace::kShort;
  };
  using Commands = std::map<uint32_t, Handler>;

  // `module` is the plug-in's word in the log, `unreadable` what it says of a text that is no
  // command.
  Feature(const wchar_t* module, Commands commands,
          std::string unreadable = "Failed to parse the message")
      : module_(module), commands_(std::move(commands)), unreadable_(std::move(unreadable)) {}

  // The answer to a command that the policy or its handler refuses, or whose handler throws. Null:
  // the text was no command. kNoneNow: the feature says nothing then.
  virtual FeatureAnswer Refusal(const Request* request) = 0;

  // The handler of commands that aren't in the table.
  virtual FeatureAnswer Unknown(const Request&) { return FeatureAnswer::kRefused; }

  // In which line a long command waits. Lines don't wait for each other.
  virtual unsigned LineOf(const Request&) const { return 0; }

  // All that is done for a command that has been read. A plug-in may do something before, or call
  // it on another thread.
  virtual int Process(Request& request) {
    const auto row = commands_.find(static_cast<uint32_t>(request.cmdType));
    const Pace pace = row == commands_.end() ? Pace::kShort : row->second.pace;
    if (pace == Pace::kShort) return Finish(request, Run(request));
    if (pace == Pace::kChange && isChanging_.exchange(true)) {
      TP_LOG_AS("ProcessCmd", module_, Failure, "Another drive is being changed");
      return Refuse(&request);
    }
    RunBeside(request, pace);
    return 1;
  }
  int Refuse(const Request* request) {
    Push(Refusal(request));
    return 2;
  }

  // For a handler that changes a drive, and leaves the rest to a later command: the change goes on
  // as long as somebody keeps this.
  std::shared_ptr<void> Change() const { return change_.lock(); }

  // For the user interfaces: news such as progress, or an answer that comes later.
  void Notify(const std::string& json, bool visible = false) {
    PushMessageToFEATMODULES(GetRespGUID(), json.c_str(), visible);
  }
  // For the service itself.
  void TellService(const std::string& json) {
    PushMessageToFEATMODULES(product::kServiceFeature, json.c_str(), false);
  }

  // What GetRespMsg gives from now on: the last answer, unless a plug-in says more.
  void Keep(const std::string& json) {
    const std::lock_guard lock(mutex_);
    answer_ = json;
  }

 private:
  // The feature's mark in the policy.
  struct Running {
    explicit Running(Feature& feature) : feature(feature) {}
    ~Running() { feature.SendResponseToFEATMODULES(); }
    Feature& feature;
  };

  // A long command, from its acceptance until its handler has ended and nobody keeps its change.
  struct Accepted {
    Accepted(Feature& feature, Pace pace) : feature(feature), pace(pace) {
      ++feature.longCommands_;
    }
    ~Accepted() {
      if (pace == Pace::kChange) feature.isChanging_ = false;
      --feature.longCommands_;
    }
    Feature& feature;
    const Pace pace;
  };

  // Takes the request with it.
  void RunBeside(Request& request, Pace pace) {
    const bool isChange = pace == Pace::kChange;
    auto accepted = std::make_shared<Accepted>(*this, pace);
    if (isChange) change_ = accepted;
    // The next change only waits until the last one's answer is pushed.
    const std::string queue = isChange ? "changes" : std::to_string(LineOf(request));
    auto own = std::make_shared<Request>(std::move(request));
    beside_.Start(queue, [this, accepted = std::move(accepted), own = std::move(own)]() mutable {
      const FeatureAnswer answer = Run(*own);
      accepted.reset();  // who hears the answer may order the next change
      Finish(*own, answer);
    });
  }

  int Finish(const Request& request, const FeatureAnswer& answer) {
    if (answer.kind == FeatureAnswer::kRefused) return Refuse(&request);
    Push(answer);
    return 1;
  }

  FeatureAnswer Run(Request& request) {
    if (AskToFEATPOLICY() != 1) return FeatureAnswer::kRefused;
    const Running running(*this);
    const FeatureAnswer answer = AtBoundary(module_, "ProcessCmd", FeatureAnswer::kRefused, [&] {
      const auto row = commands_.find(static_cast<uint32_t>(request.cmdType));
      if (row == commands_.end()) return Unknown(request);
      return row->second.run(static_cast<PlugIn&>(*this), request);
    });
    // The policy is asked alone: whatever else runs is no reason to refuse this one.
    const bool isAllowed = FeatCommonBaseObj::RequestToCompleteJobToFEATPOLICY() == 1;
    return isAllowed ? answer : FeatureAnswer::kRefused;
  }

  void Push(const FeatureAnswer& answer) {
    if (answer.kind != FeatureAnswer::kGiven) return;
    Keep(answer.json);
    Notify(answer.json, answer.visible);
  }

  const wchar_t* const module_;
  const Commands commands_;
  const std::string unreadable_;
  std::mutex mutex_;  // guards the last answer while a command is answered beside another

  std::atomic<int> longCommands_ = 0;  // that run or wait
  std::atomic<bool> isChanging_ = false;
  std::weak_ptr<Accepted> change_;  // the last one
  JobQueues beside_{module_};
};
