// The reset with the PSID, the number that is printed on a drive: whoever has forgotten the
// password makes the drive usable again. Everything on it is lost.
//
// Internal drives are reset at once. A portable drive needs a new image of its secure area, so its
// reset takes two commands: the first lets the drive check the PSID and asks the service for the
// image, the second brings it. A drive that has no image any more gets one in the same way, with or
// without a reset.
//
// There is one run at a time, from its order until its drive is ready; other orders are refused
// meanwhile. Who cancels it loses nothing, unless the drive is being reset already.
//
// The user interfaces and the service are told of the stages. From the download on no portable
// drive can be updated, until the last stage is reported: every run does so, whatever came of it.

#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/App/PR/PRC/pr_messages.h"
#include "Dev/BL/DRIVEINFO/records.h"
#include "Dev/BL/PORTLOGIC/manager.h"
#include "Dev/BL/REVERTLOGIC/manager.h"
#include "Dev/Foun/loaded_library.h"

struct PROrder : PRPresMsg {
  unsigned cancelsBefore = 0;  // a cancel that comes later means this order
  std::string unusedAt;  // the device path of a drive that nobody used when it accepted the PSID
  std::shared_ptr<void> change;  // goes on until the drive is ready
};

class REVERTFEAT : public Feature<REVERTFEAT, PROrder> {
 public:
  REVERTFEAT();
  const char* GetRespGUID() override { return product::FeatureId("PR"); }

 private:
  int Process(PROrder& order) override;
  unsigned LineOf(const PROrder& order) const override { return order.cmdType; }
  FeatureAnswer Refusal(const PROrder*) override { return PRFeatMsg().ToStr(); }

  // REVERTFEAT.cpp
  FeatureAnswer Cancel(const PROrder&);
  bool IsCancelled(const PROrder& order) const { return cancels_ != order.cancelsBefore; }
  std::string _CheckPRSupport(const PROrder& command);
  PRFeatMsg::Support SupportOf(uint8_t disk) const;
  FeatureAnswer _PerformPSIDRevert(PROrder& order);
  PRFeatMsg RevertInternal(IREVERTLOGIC& logic, const PROrder& order);
  FeatureAnswer DoPSIDRevertForRIRA(PROrder& order);
  // By the drive. None: it has accepted it. `unclear` when it hasn't said that it is wrong either.
  std::optional<PRFeatMsg::Error> CheckPSID(PROrder& order, PRFeatMsg::Error unclear) const;
  // Whether somebody may work with the drive: it is unlocked, or has no password. After a reset
  // that was cut off nobody does. None: it doesn't say.
  static std::optional<bool> IsInUse(IPSSD& manager, uint8_t disk);
  std::string DevicePath(uint8_t disk) const;
  Loaded<IREVERTLOGIC> LogicFor(uint8_t disk) const;  // for one command; empty: logged
  Owned<IDIComm> Record(uint8_t disk) const;          // null: logged
  Json::Value ToService(const char* command);  // a message that only lacks what the command needs
  void UpdateOprStageProgress(const char* stage);

  // recovery.cpp
  FeatureAnswer PerformSAreaRecovery(PROrder& order);
  FeatureAnswer PerformRevertAndUpdateSAreaForRecovery(PROrder& order);
  static bool NeedsRecovery(const IDIComm& drive);

  // image_requests.cpp
  // An image that was downloaded for a recovery. It may serve another attempt.
  struct SAreaInfo {
    std::string folder, image, package, hash, key;
  };
  FeatureAnswer Ask(PROrder& order, const SAreaInfo* held = nullptr);
  FeatureAnswer DownloadSAreaForRecovery(PROrder& order) { return Ask(order); }
  FeatureAnswer DownloadSAreaForPSIDRevertInRecovery(PROrder& order) { return Ask(order); }
  FeatureAnswer ValidateSAreaForRecovery(PROrder& order) {
    return Ask(order, &images_[order.diskIndex]);
  }
  void DeleteSAreaFiles(const std::string& folder);
  bool IsAwaited(const PRPresMsg& image);
  bool IsBusy();
  void Forget();  // what was asked for

  // secure_area.cpp
  struct Flow;
  static const Flow kRevert, kRevertForRecovery, kRecovery;
  static const Flow& FlowOf(const PRPresMsg& image);
  static PRFeatMsg Cancelled(const PROrder& order);
  FeatureAnswer TakeImage(const PROrder& image);
  PRFeatMsg Run(const Flow& flow, const PRPresMsg& image);
  PRFeatMsg CarryOut(const Flow& flow, const WholeDrive& drive, const PRPresMsg& image);
  PRFeatMsg RevertAndUpdateSArea(const WholeDrive& drive, IPSSD& manager, const PRPresMsg& image);
  PRFeatMsg RevertAndUpdateSAreaForRecovery(const WholeDrive&, IPSSD& manager,
                                            const PRPresMsg& image);
  PRFeatMsg RecoverSArea(const WholeDrive&, IPSSD& manager, const PRPresMsg& image);
  bool IsGivenUp(IPSSD& manager) const;
  PRFeatMsg FormatReverted(const WholeDrive& drive, uint8_t disk);
  bool CanBeOpened(const WholeDrive& drive) const;

  std::atomic<unsigned> cancels_ = 0;  // that have come so far
  std::mutex mutex_;
  // The order whose image was asked for, until its drive is ready. Others only see whether there is
  // one, with `mutex_` locked: all else belongs to the present run, as the images do.
  std::optional<PROrder> awaited_;
  std::map<uint8_t, SAreaInfo> images_;  // by disk
};

// Told by the plug-in; the service adds the third while it prepares the image.
inline constexpr char kValidating[] = "PSIDRevertOpr_Stage_1_Validate_PSID";
inline constexpr char kReverting[] = "PSIDRevertOpr_Stage_2_Execute_Revert";
inline constexpr char kDownloading[] = "PSIDRevertOpr_Stage_2_RIRA_Download_SArea";
inline constexpr char kCompleted[] = "PSIDRevertOpr_Stage_5_RIRA_Revert_Completed";

inline constexpr wchar_t kModule[] = L"REVERTFEAT";
