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
// may take it as a plain reference, and change it or wipe what is secret.
//
// The feature is marked as running from the policy's permission until the handler ends, however it
// ends. A handler that starts a thread for a long job answers at once, and the thread pushes what
// comes later: `Notify` may be called from any thread. The object's destructor ends such threads.
//
// Commands come one after another, but for the backup's stop, which runs beside the others: so
// nothing here belongs to one command alone.

#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "Dev/App/FeatCommon/feat_common.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"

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
  // 1, or 2 when the command was refused.
  int ProcessCmd(const char* json) override {
    return AtBoundary(module_, __func__, 2, [&] {
      Request request;
      if (request.Parse(json)) return Process(request);
      TP_LOG_AS("ProcessCmd", module_, Failure, unreadable_);
      return Refuse(nullptr);
    });
  }

 protected:
  using Commands = std::map<uint32_t, std::function<FeatureAnswer(PlugIn&, Request&)>>;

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

  // All that is done for a command that has been read. A plug-in may do something before, or call
  // it on another thread.
  virtual int Process(Request& request) {
    const FeatureAnswer answer = Run(request);
    if (answer.kind == FeatureAnswer::kRefused) return Refuse(&request);
    Push(answer);
    return 1;
  }
  int Refuse(const Request* request) {
    Push(Refusal(request));
    return 2;
  }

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

  FeatureAnswer Run(Request& request) {
    if (AskToFEATPOLICY() != 1) return FeatureAnswer::kRefused;
    const Running running(*this);
    const FeatureAnswer answer = AtBoundary(module_, "ProcessCmd", FeatureAnswer::kRefused, [&] {
      const auto row = commands_.find(static_cast<uint32_t>(request.cmdType));
      if (row == commands_.end()) return Unknown(request);
      return row->second(static_cast<PlugIn&>(*this), request);
    });
    return RequestToCompleteJobToFEATPOLICY() == 1 ? answer : FeatureAnswer::kRefused;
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
};
