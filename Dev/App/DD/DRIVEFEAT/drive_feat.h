// Drive details: everything about one drive, what can be cleaned up on its volumes, which kinds of
// files fill them, and the name of a portable drive.
//
// What concerns files is done by the maker's library (outside/include/drivelogic.h). Without it,
// details come without totals, and commands about files are refused.

#pragma once

#include "Dev/App/DD/DRIVEFEAT/dd_feat_msg.h"
#include "Dev/App/DD/DRIVEFEAT/dd_pres_msg.h"
#include "Dev/App/FeatCommon/feature.h"
#include "Dev/BL/DRIVEINFO/records.h"
#include "Dev/Foun/loaded_library.h"
#include "outside/include/drivelogic.h"

inline constexpr wchar_t kModule[] = L"DRIVEFEAT";  // in log records

class DRIVEFEAT : public Feature<DRIVEFEAT, DDPresMsg> {
 public:
  DRIVEFEAT();
  ~DRIVEFEAT() override;

  const char* GetRespGUID() override { return product::FeatureId("DD"); }
  void InjectHOSTOPSObjToBL() override;

  // A scan has ended that a command had started. On a thread of the library.
  void _UpdateClassifyScanResult(const CLASSIFY_SCAN_RESULT& result);

 private:
  FeatureAnswer Refusal(const DDPresMsg*) override { return DDFeatMsg().ToStr(); }

  // drive_details.cpp
  FeatureAnswer _GetOneDiskInfo(DDPresMsg& request);
  std::vector<CLASSIFY_INFO> _FillOneVolClassifyInfo(const IDIComm::VOLUME_INFO& volume) const;

  // volume_files.cpp
  FeatureAnswer _GetScanCleanHandleInfo(DDPresMsg& request);
  FeatureAnswer _ExecutePurgeCleanHandleInfo(DDPresMsg& request);
  void UpdateFreeSpace(uint8_t drive, const VolumeBytes& freed);
  FeatureAnswer _ShowCleanHandleSettings(DDPresMsg& request);
  FeatureAnswer _StartFilesClassifyScan(DDPresMsg& request);
  FeatureAnswer _ClearFilesClassifyScanResults(DDPresMsg& request);

  FeatureAnswer _ReleaseDDComponents(DDPresMsg& request);
  FeatureAnswer SetPortableName(DDPresMsg& request);

  Loaded<IDRIVELOGIC> logic_;  // may be missing
};

// The drive-details feature's totals, from those of the library.
std::vector<CLASSIFY_INFO> TotalsOf(const std::vector<CLASSIFY_DETAILS_INFO>& details);
