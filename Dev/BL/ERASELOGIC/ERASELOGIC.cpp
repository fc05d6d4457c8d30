/*
 * Securely erases a portable drive and then clears the name of its owner; besides that, it lists
 * USB drives. Erasing needs `SetZOR` first, listing needs `SetHOSTOPS`. The getters that take a
 * position read the list left by the last `GetUSBDiskList`, so that call must come before them.
 */
#include <utility>
#include <vector>

#include "Dev/BL/ERASELOGIC/manager.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

namespace {

constexpr wchar_t kModule[] = L"ERASELOGIC";

class SecureErase : public IERASELOGIC {
 public:
  void Release() override { delete this; }
  void SetProgressCallBackFunc(std::function<void(unsigned char)> callback) override {
    progress_ = std::move(callback);
  }
  void SetZOR(const ISILManager* manager, const ISILDevIndexList* drives) override {
    manager_ = manager;
    drives_ = drives;
  }
  void SetHOSTOPS(const ICPLManager* platform) override { platform_ = platform; }

  int GetUSBDiskList() override {
    // Emptied first, so that without a disk object the count is 0 and not that of an earlier call.
    // The result is 1 in either case.
    sticks_.clear();
    if (const auto disk = Make<ICPLDisk>(*platform_)) {
      disk->GetUSBDiskList(sticks_);
    } else {
      TP_LOG(kModule, Failure, "CPL Manger failed to create ICPLDisk instance");
    }
    TP_LOG(kModule, Info, "No of Disk Drive List is " << sticks_.size());
    return 1;
  }
  unsigned char GetUSBDiskCount() override { return static_cast<unsigned char>(sticks_.size()); }
  const wchar_t* GetUSBDriveLabel(unsigned char position) override {
    // Positions count from 0; one beyond the list throws std::out_of_range. The text belongs to
    // the list and is lost with the next `GetUSBDiskList`.
    return sticks_.at(position).volumeLabel.c_str();
  }
  const wchar_t* GetUSBDriveInfo(unsigned char position) override {
    return sticks_.at(position).drive.c_str();
  }
  unsigned GetPhysicalDriveNum(unsigned char position) override {
    return sticks_.at(position).diskNumber;
  }
  int MakeUSB(const wchar_t*, bool) override { return 0; }

  int EraseRIRA(unsigned char diskIndex) override {
    return AtBoundary(kModule, __func__, kNotTried, [&] { return Erase(diskIndex); });
  }

 private:
  eEraseResult Erase(unsigned char diskIndex) const {
    // Logs under the public method's name and gives the result for everything that goes wrong
    // before the drive is told to erase.
    auto failed = [](const char* text) {
      TP_LOG_AS("EraseRIRA", kModule, Failure, text);
      return kNotTried;
    };
    if (manager_ == nullptr || drives_ == nullptr) return failed("Invalid ZOR object");
    const ISILDevIndex* index = nullptr;
    if (drives_->GetDevIndex(&index, diskIndex) != ZOR_OK) return failed("Failed to GetDevIndex");
    const auto drive = Make<ISIL_PortableSSD>(*manager_, *index);
    if (!drive) return failed("Failed to get ZOR object");
    switch (drive->SecureErase()) {
      case ISIL_PortableSSD::eResult_Done:
        // The erase is done by now, so a name that can't be cleared is only logged and doesn't
        // change the result.
        ForgetOwner(*drive);
        return kErased;
      case ISIL_PortableSSD::eResult_Failed:
        return kRefused;
      // Only an outright failure counts as refused; every other answer is taken as not tried.
      default:
        return kNotTried;
    }
  }

  // The next owner would be greeted by his name. Who has a password stays the owner; on a drive
  // that isn't set up yet, even an empty name would count as the choice to have none.
  static void ForgetOwner(ISIL_PortableSSD& drive) {
    constexpr int kDone = ISIL_PortableSSD::eResult_Done;
    // The mode is looked at only after both calls have succeeded; an unread state must not pass
    // for a drive without a password.
    const bool isKnown = drive.Init(false) == kDone && drive.CheckStatus() == kDone;
    if (isKnown && drive.GetMode() != ISIL_PortableSSD::eMode_SecurityOff) return;
    if (isKnown && drive.SetMasterUserNameWithoutPassword("") == kDone) return;
    // Reached when the state couldn't be read or the drive didn't take the empty name, but not
    // when the name was left on purpose.
    TP_LOG_AS("EraseRIRA", kModule, Failure, "Failed to clear the owner's name");
  }

  std::function<void(unsigned char)> progress_;
  std::vector<CPLUSBDiskInfo> sticks_;
  // These three are borrowed: they are never freed here and must outlive the calls that use them.
  const ISILManager* manager_ = nullptr;
  const ISILDevIndexList* drives_ = nullptr;
  const ICPLManager* platform_ = nullptr;
};

}  // namespace

// The caller owns the object and ends it by `Release`, which deletes it.
extern "C" EXPORTED IERASELOGIC* CreateNew_SecureErase() { return new SecureErase; }
