// A plug-in that keeps to itself: it may always run, and lends nothing to a library of its own.

#pragma once

#include "outside/include/feature_plugin.h"

class PlainFeature : public IFeatCommonObj {
 public:
  void RegisterCallBack(FeatMessageCallback callback) override { callback_ = callback; }
  void PushMessageToFEATMODULES(const char* featureId, const char* json, bool visible) override {
    callback_(featureId, json, visible);
  }
  void Release() override { delete this; }
  const char* GetRespMsg() override { return ""; }
  bool GetRespIsVisibleReq() override { return true; }
  void SetFeatCommObj(IFeatCommonObjs* objects) override { lent_ = objects; }
  void InjectHOSTOPSObjToBL() override {}
  int RequestToCompleteJobToFEATPOLICY() override { return 1; }
  int SendResponseToFEATMODULES() override { return 1; }
  int AskToFEATPOLICY() override { return 1; }

 protected:
  IFeatCommonObjs* lent_ = nullptr;

 private:
  FeatMessageCallback callback_ = nullptr;
};
