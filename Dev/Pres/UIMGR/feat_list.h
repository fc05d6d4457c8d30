// What each drive can do, worked out anew by every scan, in this order:
//
//   GetFeatureListViaT2          server_exchange.cpp       tells the server what is here
//   AuthenticateSSDsAndUpdateVM  drive_authentication.cpp  has drives prove that they are genuine
//   GatherFeatureListFromVM      feature_gathering.cpp     makes the lists from its answer
//   ArrangeFeatureList           feature_arrangement.cpp   puts the drives in the order to show
//   LoadAllInstalledComponents   feature_loading.cpp       loads the plug-ins
//
// Notices about the computer and its drives stand in system_notices.cpp.
//
// All state is the UI manager's. One scan at a time runs these steps; LoadFeature and the notices
// may be called from any thread.

#pragma once

#include <map>
#include <string>

#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/Pres/UIMGR/state.h"

class IDIComm;

class FeatList {
 public:
  explicit FeatList(UIMgrState& state) : state_(state) {}

  int GetFeatureListViaT2();  // always 1: how the exchange went is told by the network flags
  int AuthenticateSSDsAndUpdateVM();  // always 1
  void GatherFeatureListFromVM();
  void ArrangeFeatureList();
  void LoadAllInstalledComponents();

  // What the server says of a drive. When it could not be asked, and the last good answer doesn't
  // know the drive, the built-in tables tell whose it is and whether it must prove it.
  void GetModelSpecificWrapper(const char* model, const char* firmwareRevision,
                               const char* serialNumber, IVM::AddFeatsForSSD& record);

  unsigned LoadFeature(const unsigned& feature);  // 1 loaded, 4 no such feature, 6 it failed

  // Each adds a notice to the list, and dispatches the list.
  void AddNVMeDriverSysNotice(const unsigned& disk);
  void AddNVMeDriverSysNoticeInboxOnly(const unsigned& disk);
  void AddOSUnsupportHMBSysNotice(const unsigned& disk);
  void DispatchSysNotice();

  // The firmware revision under which those tables know a drive: flash drives have one for all.
  static const char* PolicyRevision(const IDIComm& drive);

 private:
  void TakeNetworkState(IVM& versions);
  void TakeServerNotices(IVM& versions);
  void AddDriveNotice(unsigned disk, const char* item, const char* feedback,
                      std::string (*state)(IVM&, const std::string& serialNumber));
  // The number of a feature. One that has no fixed number gets the next free one, and keeps it as
  // long as the UI manager lives.
  unsigned GetFeatureIdFromMap(const std::string& code);
  UIM_FuncInfo Entry(const IVM::AddFeatInfo& offer);
  FeatureMap BasicFeatures(IVM& versions);
  void AddModelFeatures(const std::vector<IVM::AddFeatInfo>& offers, FeatureMap& system,
                        AdditionalFeatureForOneDrive& drive);
  void _PrintLogFeatInfoForAll();

  UIMgrState& state_;
  std::map<std::string, unsigned> numbered_;  // features without a fixed number
};
