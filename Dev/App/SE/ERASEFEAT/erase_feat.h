// The feature for secure erase: of the maker's portable drives, which can then be formatted anew.
//
// An erase takes until the drive has answered, and a reformat until the drive is back on the bus
// and the administrator has answered. No drive is claimed meanwhile.

#pragma once

#include <string>

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/App/SE/ERASEFEAT/se_messages.h"
#include "Dev/BL/ERASELOGIC/manager.h"
#include "Dev/Foun/loaded_library.h"

class ERASEFEAT : public Feature<ERASEFEAT, SEPresMsg> {
 public:
  ERASEFEAT();
  const char* GetRespGUID() override { return product::FeatureId("SE"); }

 private:
  FeatureAnswer Refusal(const SEPresMsg*) override;

  std::string ListUSBDisks(const SEPresMsg& request);
  FeatureAnswer MakeUSB(const SEPresMsg& request);
  FeatureAnswer EraseRIRA(const SEPresMsg& request);
  FeatureAnswer RelinkRIRA(const SEPresMsg& request);

  // What has come of it: `kErased` or `kNotErased`, with an error.
  struct Outcome {
    SEFeatMsg::Answer type;
    SEFeatMsg::Error error;
  };
  Outcome Erase(IERASELOGIC& logic, const WholeDrive& drive);
  Outcome Reformat(const WholeDrive& drive);

  bool IsDiskIndex(const char* what, uint8_t diskIndex) const;
  void _UpdateSEProgress(uint8_t diskIndex, unsigned char progress);

  Loaded<IERASELOGIC> NewLogic(uint8_t diskIndex);  // empty: logged
};
