// The base of every feature plug-in's object, and its factory. What the feature module manager
// calls and when stands in outside/include/feature_plugin.h.
//
// Most plug-ins are a `Feature` (feature.h), which does all that a command needs around its
// handler.
//
//   extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
//     return CreateFeature<PORTFEAT>(out, L"PORTFEAT", L"std::exception [");
//   }
//
// A command asks the feature policy first: AskToFEATPOLICY marks the feature as running, so that
// others which it would disturb are refused meanwhile. When it has ended, SendResponseToFEATMODULES
// takes the mark away. Marks are counted: one that is left behind holds others up for good.

#pragma once

#include <exception>
#include <string>

#include "Dev/Foun/logger.h"
#include "outside/include/feature_plugin.h"

class FeatCommonBaseObj : public IFeatCommonObj {
 public:
  void RegisterCallBack(FeatMessageCallback callback) override { callback_ = callback; }

  // From any thread, several at once. The texts are copied before it returns. For a message to the
  // service `featureId` is product::kServiceFeature. Without a callback the message is dropped.
  void PushMessageToFEATMODULES(const char* featureId, const char* json, bool visible) override;

  // Destroys the object: a feature's destructor ends its threads and frees what it has loaded.
  void Release() override { delete this; }

  const char* GetRespMsg() override { return answer_.c_str(); }
  bool GetRespIsVisibleReq() override { return true; }

  void SetFeatCommObj(IFeatCommonObjs* objects) override { host_ = objects; }
  void InjectHOSTOPSObjToBL() override {}

  // 1, and this feature has one mark more; 2 and no mark while a feature runs that it would
  // disturb.
  int AskToFEATPOLICY() override;
  int RequestToCompleteJobToFEATPOLICY() override;  // 1 when the job may end, else 2
  int SendResponseToFEATMODULES() override;         // takes one mark away; 1

 protected:
  // What the feature module manager lends: there before the first command, until Release.
  IFeatCommonObjs* host_ = nullptr;

  std::string answer_;  // to the last command, as JSON; empty before the first

 private:
  FeatMessageCallback callback_ = nullptr;
};

// The body of CreateNewObject: 1 and a new object, or 4 and `out` untouched. What the constructor
// throws is logged between `words` and "]".
template <class Feature>
int CreateFeature(IFeatCommonObj** out, const wchar_t* module,
                  const wchar_t* words = L"std::exception[") {
  try {
    *out = new Feature;
    return 1;
  } catch (const std::exception& e) {
    TP_LOG_AS("CreateNewObject", module, Failure, words << e.what() << L"]");
  } catch (...) {
    TP_LOG_EXCEPTION("CreateNewObject", module);
  }
  return 4;
}
