// The update worker of portable drives: firmware, bridge firmware and secure area.

#pragma once

#include <atomic>
#include <mutex>
#include <string>

class ICommon;
struct AdditionalFeatureForOneDrive;

// Who is in the folder of the packages for portable drives (portable_package.h).
struct WorkingFolderUse {
  std::mutex turn;
  // A finished image lies there for a drive that is being reverted. Only set with `turn` locked.
  // The progress of the revert doesn't tell: another drive's may have overwritten it.
  std::atomic<bool> imageWaits = false;
};

class RIRAUpdate {
 public:
  explicit RIRAUpdate(ICommon* common) : common_(common) {}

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
  bool CheckRIRAUpdatable_FW(const AdditionalFeatureForOneDrive& drive);
  bool CheckRIRAUpdatable_BB(const AdditionalFeatureForOneDrive& drive, std::string& offer);
  bool CheckRIRAUpdatable_SArea(const AdditionalFeatureForOneDrive& drive, std::string& offer);
  bool CheckRIRAUpdatable_SArea_PSID(const AdditionalFeatureForOneDrive& drive, std::string& offer);

  // Gives a stage to the service's callback, if there is one. The UI manager's scans do so, too.
  void UpdateOprStageProgress(const std::string& operation, const std::string& stage);
  void SendFITDataImmediately();

 private:
  ICommon* common_;
  WorkingFolderUse folder_;
};
