// The feature for partitions of disks: the layout of a disk, and changes of it.
//
// Every answer shows the layout as it is after the command, whatever became of that. Both a change
// and a layout may wait for an administrator. Others can look at their disks meanwhile, and no
// drive is claimed.

#pragma once

#include <optional>
#include <string>

#include "Dev/App/DP/PARTFEAT/dp_feat_msg.h"
#include "Dev/App/DP/PARTFEAT/dp_pres_msg.h"
#include "Dev/App/DP/PARTFEAT/layout.h"
#include "Dev/App/DP/PARTFEAT/told_layouts.h"
#include "Dev/App/FeatCommon/feature.h"
#include "Dev/BL/PARTLOGIC/manager.h"
#include "Dev/Foun/loaded_library.h"

class PARTFEAT : public Feature<PARTFEAT, DPPresMsg> {
 public:
  PARTFEAT();
  const char* GetRespGUID() override { return product::FeatureId("DP"); }

 private:
  unsigned LineOf(const DPPresMsg& request) const override {
    return NumberOf(request).value_or(255);
  }
  FeatureAnswer Refusal(const DPPresMsg*) override { return DPFeatMsg().ToStr(); }

  FeatureAnswer ShowLayout(const DPPresMsg& request);
  FeatureAnswer ChangeDisk(const DPPresMsg& request);

  std::optional<unsigned char> NumberOf(const DPPresMsg& request) const;
  // What is listed. Without partitions when there is nothing to list.
  DISK_INFO GetDiskPartitionInformation(IPARTLOGIC& logic, const DPPresMsg& request,
                                        DPFeatMsg::Disk& disk) const;

  Loaded<IPARTLOGIC> NewLogic() const;  // for one command; empty: logged

  ToldLayouts told_;
};
