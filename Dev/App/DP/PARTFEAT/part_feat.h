// The feature for partitions of disks: the layout of a disk, and changes of it.
//
// Every answer shows the layout as it is after the command, whatever became of that. A change may
// wait for the user, who is asked for administrator rights; the plug-in's other commands wait, too,
// but no drive is claimed meanwhile.

#pragma once

#include <optional>
#include <string>

#include "Dev/App/DP/PARTFEAT/dp_feat_msg.h"
#include "Dev/App/DP/PARTFEAT/dp_pres_msg.h"
#include "Dev/App/DP/PARTFEAT/layout.h"
#include "Dev/App/FeatCommon/feature.h"
#include "Dev/BL/PARTLOGIC/manager.h"
#include "Dev/Foun/loaded_library.h"

class PARTFEAT : public Feature<PARTFEAT, DPPresMsg> {
 public:
  PARTFEAT();
  const char* GetRespGUID() override { return product::FeatureId("DP"); }
  void InjectHOSTOPSObjToBL() override;

 private:
  int Process(DPPresMsg& request) override;
  FeatureAnswer Refusal(const DPPresMsg*) override { return DPFeatMsg().ToStr(); }

  std::string ShowLayout(const DPPresMsg& request);
  std::string ChangeDisk(const DPPresMsg& request);

  std::optional<unsigned char> NumberOf(const DPPresMsg& request) const;
  bool IsSystemsDisk(unsigned char number) const;
  ePARTLOGIC_Err CarryOut(const DPPresMsg& request, unsigned char disk, bool& allocationSizeSet);
  std::vector<CPLNewVolume> VolumesOf(const DPPresMsg::NewPartitions& partitions) const;
  // False when there is nothing to list.
  bool GetDiskPartitionInformation(unsigned diskIndex, unsigned char driveNumber,
                                   const ShrinkQuestion& question, DPFeatMsg::Disk& disk);
  void RefreshRecords(uint8_t diskIndex) const;

  Loaded<IPARTLOGIC> logic_;  // empty when it could not be loaded: all commands are refused
};
