// The update worker of portable drives: firmware, bridge firmware and secure area.

#pragma once

#include <atomic>
#include <mutex>
#include <string>

class FeatureMessages;
class UpdateStarts;
struct AdditionalFeatureForOneDrive;
struct UIMgrState;

// Who is in the folder of the packages for portable drives (portable_package.h).
struct WorkingFolderUse {
  std::mutex turn;
  // A finished image lies there for a drive that is being reverted. Only set with `turn` locked.
  // The progress of the revert doesn't tell: another drive's may have overwritten it.
  std::atomic<bool> imageWaits = false;
};

class RIRAUpdate {
 public:
  RIRAUpdate(UIMgrState& state, FeatureMessages& messages, UpdateStarts& updates)
      : state_(state), messages_(messages), updates_(updates) {}

  void UpdateRIRAThread(unsigned disk);

  // Makes the image that a reverted drive gets back, and sends one answer to the feature that
  // reverts it. Waits for the download. The files stay until the feature lets them be deleted.
  void OnRequest_SAreaDownload(unsigned char disk, const std::string& psid, bool reformat,
                               bool recoverRevertUpdate, const std::string& folder,
                               const std::string& zipPath, const std::string& hash,
                               const std::string& key);
  void DeleteSAreaFiles(const std::string& folder);
  // The revert of a drive has ended: its image needn't be kept any more.
  void OnRevertCompleted() { folder_.imageWaits = false; }

  // Whether the server has an update for the drive. `offer` is only written when it has.
  static bool CheckRIRAUpdatable_FW(const AdditionalFeatureForOneDrive& drive);
  static bool CheckRIRAUpdatable_BB(const AdditionalFeatureForOneDrive& drive, std::string& offer);
  static bool CheckRIRAUpdatable_SArea(const AdditionalFeatureForOneDrive& drive,
                                       std::string& offer);
  static bool CheckRIRAUpdatable_SArea_PSID(const AdditionalFeatureForOneDrive& drive,
                                            std::string& offer);

  void SendFITDataImmediately();

 private:
  UIMgrState& state_;
  FeatureMessages& messages_;
  UpdateStarts& updates_;  // hears of results
  WorkingFolderUse folder_;
};
