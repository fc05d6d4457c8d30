// The telemetry feature: it has the telemetry engine, and carries out what the telemetry controller
// asks (FITC/fit_messages.h).
//
// What builds or sends a report may take minutes. Such commands follow each other on a thread of
// their own, so that all others are answered at once, and the feature can end at any time.

#pragma once

#include <string>

#include "Dev/App/FIT/FITC/fit_messages.h"
#include "Dev/App/FeatCommon/feature.h"
#include "Dev/BL/TELEMETRY/engine.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/job_queue.h"
#include "Dev/Foun/release.h"

class TELEMFEAT : public Feature<TELEMFEAT, FITPresMsg> {
 public:
  TELEMFEAT();
  ~TELEMFEAT() override;

  const char* GetRespGUID() override { return product::FeatureId("FIT"); }
  void InjectHOSTOPSObjToBL() override;
  COL& Collector() { return *engine_->GetCollector(); }

 private:
  class DIMHolder : public IDIMHolder {
   public:
    explicit DIMHolder(TELEMFEAT& owner) : owner_(owner) {}
    const IDIM* GetDIM() const override { return owner_.host_->GetDIM(); }
    const ISIM* GetSIM() const override { return owner_.host_->GetSIM(); }

   private:
    TELEMFEAT& owner_;
  };

  // Also 1 for a command that has only been put into the line of the long ones.
  int Process(FITPresMsg& command) override;
  FeatureAnswer Refusal(const FITPresMsg* command) override;

  void BindCollector();
  FeatureAnswer ChangeTime(const FITPresMsg&);
  FeatureAnswer Unload(const FITPresMsg&);
  FeatureAnswer GetUsage(const FITPresMsg&);
  FeatureAnswer SetUsage(const FITPresMsg& command);
  FeatureAnswer SendNow(const FITPresMsg&);
  FeatureAnswer Pause(const FITPresMsg&);
  FeatureAnswer Resume(const FITPresMsg&);
  FeatureAnswer SendDriveLog(const FITPresMsg& command);

  DIMHolder holder_{*this};
  Owned<FIT> engine_ = HandedOut<FIT>(GetNewFIT);  // null: commands do nothing
  JobQueue longCommandQueue_{L"TELEMFEAT"};
};
