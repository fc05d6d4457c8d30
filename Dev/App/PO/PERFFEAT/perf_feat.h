// The performance optimisation: how a drive works, as one mode that is made of several settings.
//
// The mode is never stored. It is read from the drive's settings, each time anew, and to set it
// means to change those that differ (modes.cpp). Each setting has a file of its own, and may be
// changed by a command of its own, too.
//
// Only the drive acceleration can't be switched on at once: the service first looks for a newer
// module, and then sends the command kGoOn. Until then the set waits in a queue.

#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string>

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/App/PO/PERFFEAT/performed_dates.h"
#include "Dev/App/PO/POC/po_feat_msg.h"
#include "Dev/App/PO/POC/po_pres_msg.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/PERFLOGIC/manager.h"
#include "Dev/BL/PROVLOGIC/manager.h"
#include "Dev/Foun/loaded_library.h"

class PERFFEAT : public Feature<PERFFEAT, POPresMsg> {
 public:
  PERFFEAT();
  ~PERFFEAT() override;
  const char* GetRespGUID() override { return product::FeatureId("PO"); }
  const char* GetRespMsg() override { return ""; }  // all answers are pushed
  void InjectHOSTOPSObjToBL() override;

 private:
  using PoModeState = POFeatMsg::PoModeState;

  // A set that waits for the service.
  struct WaitingSet {
    uint8_t diskIndex = 0;
    PoModeState state;         // what it has come to so far
    bool isOvertaken = false;  // by a later order: it enables nothing any more
  };

  int Process(POPresMsg& command) override;
  FeatureAnswer Refusal(const POPresMsg* command) override;

  // Commands (PERFFEAT.cpp).
  FeatureAnswer SwitchAcceleration(const POPresMsg& command);
  FeatureAnswer SetMode(const POPresMsg& command);
  FeatureAnswer GoOn(const POPresMsg& command);
  FeatureAnswer TellDashboard(const POPresMsg& command);
  FeatureAnswer TellDriveManagement(const POPresMsg& command);
  FeatureAnswer TellFeature(const char* code, uint8_t diskIndex,
                            const std::function<Json::Value(const PoModeState&)>& tell);
  FeatureAnswer DisableForUpdate(const POPresMsg& command);
  void PushToService(const char* to, Json::Value message);

  // The mode as a whole (modes.cpp). `mustWait`: the drive acceleration is still to be enabled.
  PoModeState MakeMode(uint8_t diskIndex);
  std::optional<PoModeState> MakeSettledMode(uint8_t diskIndex);
  POFeatMsg _Handle_GetPOState(uint8_t diskIndex);
  PoModeState _SetPOModeState(uint8_t diskIndex, const POPresMsg& request, PoModeState state,
                              bool& mustWait);
  void SetFullPower(uint8_t diskIndex, POPresMsg::eWish wish, PoModeState& state) const;
  void SetOverProvisioning(uint8_t diskIndex, POPresMsg::eWish wish, PoModeState& state) const;
  void SetBetterPerformance(uint8_t diskIndex, POPresMsg::eWish wish, PoModeState& state) const;
  PoModeState Completed(const WaitingSet& set) const;
  void UpdateDriveAndVolumeLockedStatus(uint8_t diskIndex, POFeatMsg& answer) const;

  POFeatMsg _ScanDiskInfo(uint8_t diskIndex);  // disk_scan.cpp

  // Low power mode and maximum power (power.cpp).
  POFeatMsg _EnableLPM(uint8_t diskIndex) const;
  POFeatMsg _DisableLPM(uint8_t diskIndex) const;
  bool _IsLPMEnabled(uint8_t diskIndex, bool& enabled) const;
  int _IsSupportedTalCmdForLPM(uint8_t diskIndex) const;
  void ReadLowPowerMode(uint8_t diskIndex, POFeatMsg& answer) const;
  POFeatMsg GetMaxPower(uint8_t diskIndex) const;
  POFeatMsg SetMaxPower(uint8_t diskIndex, POPresMsg::eMaxPowerState state) const;
  POFeatMsg::eError AskDrive(const char* function, uint8_t diskIndex, const char* failure,
                             unsigned code, const std::function<bool(IPERFLOGIC&)>& ask) const;

  // Over-provisioning (over_provisioning.cpp).
  static constexpr int32_t kNoFreeSpace = -15;  // a reason that comes with a true result
  bool CalculateOP(unsigned diskIndex, uint32_t& current, int32_t& reason) const;
  bool _CalculateOP(unsigned diskIndex, uint32_t& current, int32_t& reason) const;
  int32_t OPSet(unsigned diskIndex) const;
  int32_t OPClear(unsigned diskIndex) const;
  int32_t ChangeOP(unsigned diskIndex,
                   const std::function<int32_t(IPROVLOGIC&, unsigned disk)>& change) const;

  // Portable drives (better_performance.cpp).
  POFeatMsg _EnableDisableRIRABetterPerformance(uint8_t diskIndex, bool enable) const;
  bool _ReadRIRABetterPerformanceStatus(uint8_t diskIndex) const;
  POFeatMsg _CheckRIRAVolumesAreInUse(uint8_t diskIndex) const;
  std::wstring _GetDevPathForRIRABetterPerformance(const IDIComm& drive, unsigned diskIndex) const;
  bool Relink(uint8_t diskIndex) const;

  // The drive acceleration (drive_acceleration.cpp).
  POFeatMsg _GetVARDENStatus() const;
  POFeatMsg _EnableVARDEN(uint8_t diskIndex) const;
  POFeatMsg _DisableVARDEN() const;
  POFeatMsg _DisableVARDENForUpdate() const;
  void _PreCheckVardenUpdateBeforeEnable(const std::string& serialNo);

  Owned<IDIComm> Record(unsigned diskIndex) const {
    return Owned<IDIComm>(host_->GetDIM()->GetNewDiskInfo_Common(diskIndex));
  }
  // The number that the drive's disk has now: the record may be older. None when it has gone.
  std::optional<unsigned char> DiskNumber(unsigned diskIndex) const {
    const auto drive = WholeDrive::At(*host_, diskIndex, WholeDrive::kAlsoTheSystems);
    return drive ? drive->DiskNumber() : std::nullopt;
  }

  const Loaded<IPERFLOGIC> perfLogic_;
  PerformedDates lastPerformedDates_;
  std::deque<WaitingSet> waiting_;  // the service sends kGoOn once for each, in this order
  WaitingSet resumed_;              // by the present kGoOn
  std::string updateAnswer_;        // to kDisableForUpdate
};
