// The reset with the PSID, the number that is printed on a drive: whoever has forgotten the
// password makes the drive usable again. Everything on it is lost.
//
// Internal drives are reset at once. A portable drive needs a new image of its secure area, so its
// reset takes two commands: the first lets the drive check the PSID and asks the service for the
// image, the second brings it. A drive that has no image any more gets one in the same way, with or
// without a reset.
//
// The user interfaces and the service are told of the stages. From the download on no portable
// drive can be updated, until the last stage is reported: every run does so, whatever came of it.

#pragma once

#include <map>
#include <optional>
#include <string>

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/App/PR/PRC/pr_messages.h"
#include "Dev/BL/DRIVEINFO/records.h"
#include "Dev/BL/PORTLOGIC/manager.h"
#include "Dev/BL/REVERTLOGIC/manager.h"
#include "Dev/Foun/loaded_library.h"

class REVERTFEAT : public Feature<REVERTFEAT, PRPresMsg> {
 public:
  REVERTFEAT();
  ~REVERTFEAT() override { Forget(); }
  const char* GetRespGUID() override { return product::FeatureId("PR"); }
  void InjectHOSTOPSObjToBL() override;

 private:
  int Process(PRPresMsg& command) override;
  FeatureAnswer Refusal(const PRPresMsg*) override { return PRFeatMsg().ToStr(); }

  // REVERTFEAT.cpp
  std::string _CheckPRSupport(const PRPresMsg& command);
  PRFeatMsg::Support SupportOf(uint8_t disk);
  FeatureAnswer _PerformPSIDRevert(const PRPresMsg& command);
  PRFeatMsg RevertInternal();
  bool DoPSIDRevertForRIRA(const PRPresMsg& command);
  static bool IsAccepted(IPSSD& manager, const PRPresMsg& command);  // the PSID, by the drive
  Owned<IDIComm> Record(uint8_t disk) const;                         // null: logged
  Json::Value ToService(const char* command);  // a message that only lacks what the command needs
  void UpdateOprStageProgress(const char* stage);

  // recovery.cpp
  FeatureAnswer PerformSAreaRecovery(const PRPresMsg& command);
  FeatureAnswer PerformRevertAndUpdateSAreaForRecovery(const PRPresMsg& command);
  static bool NeedsRecovery(const IDIComm& drive);

  // image_requests.cpp
  struct Request {
    uint8_t disk;
    std::string psid;  // none: the drive isn't reverted
    bool reformat = false, isForRecovery = false;
  };
  // An image that was downloaded for a recovery. It may serve another attempt.
  struct SAreaInfo {
    std::string folder, image, package, hash, key;
  };
  void Ask(Request request, const SAreaInfo* held = nullptr);
  void DownloadSAreaForRecovery(uint8_t disk) { Ask({disk, ""}); }
  void DownloadSAreaForPSIDRevertInRecovery(uint8_t disk, const std::string& psid) {
    Ask({disk, psid, false, true});
  }
  void ValidateSAreaForRecovery(uint8_t disk, const std::string& psid) {
    Ask({disk, psid, false, true}, &images_[disk]);
  }
  void DeleteSAreaFiles(const std::string& folder);
  void Forget();  // what was asked for
  bool IsAwaited(const PRPresMsg& image) const;

  // secure_area.cpp
  struct Flow;
  static const Flow kRevert, kRevertForRecovery, kRecovery;
  FeatureAnswer TakeImage(const PRPresMsg& image);
  PRFeatMsg Run(const Flow& flow, const PRPresMsg& image);
  PRFeatMsg RevertAndUpdateSArea(const WholeDrive& drive, IPSSD& manager, const PRPresMsg& image);
  PRFeatMsg RevertAndUpdateSAreaForRecovery(const WholeDrive&, IPSSD& manager,
                                            const PRPresMsg& image);
  PRFeatMsg RecoverSArea(const WholeDrive&, IPSSD& manager, const PRPresMsg& image);
  PRFeatMsg FormatReverted(const WholeDrive& drive, uint8_t disk);
  bool CanBeOpened(const WholeDrive& drive) const;

  Loaded<IREVERTLOGIC> logic_;           // empty when it could not be loaded
  std::optional<Request> awaited_;       // whose answer hasn't come yet
  std::map<uint8_t, SAreaInfo> images_;  // by disk
};

// Told by the plug-in; the service adds the third while it prepares the image.
inline constexpr char kValidating[] = "PSIDRevertOpr_Stage_1_Validate_PSID";
inline constexpr char kReverting[] = "PSIDRevertOpr_Stage_2_Execute_Revert";
inline constexpr char kDownloading[] = "PSIDRevertOpr_Stage_2_RIRA_Download_SArea";
inline constexpr char kCompleted[] = "PSIDRevertOpr_Stage_5_RIRA_Revert_Completed";

inline constexpr wchar_t kModule[] = L"REVERTFEAT";
