#include "Dev/BL/PERFLOGIC/manager.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/factory.h"
#include "Dev/Foun/filesystem.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"

namespace {

constexpr wchar_t kModule[] = L"PERFLOGIC";

class PERFLOGICImp : public IPERFLOGIC {
 public:
  void Release() override { delete this; }
  void SetDiskIndex(uint32_t diskIndex) override { diskIndex_ = diskIndex; }
  void SetZOR(const ISILManager* manager, const ISILDevIndexList* devices) override {
    manager_ = manager;
    devices_ = devices;
  }
  void SetCPL(const ICPLManager* manager) override { platform_ = manager; }

  bool RetrieveDiskInfo() override {
    return Ask<ISILDevIdentify>(__func__, L"Failed to GetDevIndex", [this](auto& drive) {
      const int result = drive.Execute();
      if (result == ZOR_OK) {
        trimSupported_ = drive.IsTrimSupported();
        securityLocked_ = drive.IsSecurityLocked();
      } else {
        TP_LOG_AS("RetrieveDiskInfo", kModule, Failure, L"Failed to execute identify device");
      }
      return result;
    });
  }
  bool IsDiskSupportTrim() override { return trimSupported_; }
  bool IsDiskSecurityLocked() override { return securityLocked_; }
  bool DoDiskIdentify() override {
    return Ask<ISILDevIdentify>(__func__, L"Failed to Do Disk Identify",
                                [](auto& drive) { return drive.Identify(); });
  }

  bool DoEnableLPM() override {
    return Ask<ISILDevLPM>(__func__, L"Failed to do Enabling Low Power Mode",
                           [](auto& mode) { return mode.Enable(); });
  }
  bool DoDisableLPM() override {
    return Ask<ISILDevLPM>(__func__, L"Failed to do Disabling Low Power Mode",
                           [](auto& mode) { return mode.Disable(); });
  }
  bool IsLPMEnabled(bool& enabled) override {
    return Ask<ISILDevLPM>(__func__, L"Failed to get Low Power Mode status",
                           [&](auto& mode) { return mode.IsEnabled(enabled); });
  }

  bool GetPowerLevelingSupported(bool& supported) override {
    constexpr int kNoLevels = 9;
    return Ask<ISILDevMaxPower>(__func__, L"Failed to get Power Leveling Support",
                                [&](auto& power) {
                                  const int result = power.IsPowerLevelingSupported(supported);
                                  if (result != kNoLevels) return result;
                                  supported = false;
                                  return int{ZOR_OK};
                                });
  }
  bool GetMaxPower(uint8_t& level) override {
    return Ask<ISILDevMaxPower>(__func__, L"Failed to get MaxPower",
                                [&](auto& power) { return power.GetMaxPower(level); });
  }
  bool SetMaxPower(uint8_t level) override {
    return Ask<ISILDevMaxPower>(__func__, L"Failed to set MaxPower",
                                [&](auto& power) { return power.SetMaxPower(level); });
  }

  bool DeleteTempfiles(const wchar_t* volume) override {
    if (volume == nullptr) return false;
    return AtBoundary(kModule, __func__, false, [&] {
      const std::wstring file = FileOn(volume);
      const bool removed = ghc::filesystem::remove(tp_strutils::WideToUTF8(file));
      if (!removed) TP_LOG_AS("DeleteTempfiles", kModule, Info, L"file not present: " << file);
      return removed;
    });
  }
  bool CreateFilesAndFlushInVolume(const wchar_t* volume) override {
    if (volume == nullptr) return false;
    return AtBoundary(kModule, __func__, false, [&] {
      const auto disk = platform_ ? Make<ICPLDisk>(*platform_) : nullptr;
      if (!disk) {
        TP_LOG_AS("CreateFilesAndFlushInVolume", kModule, Failure, L"Failed to create CPL object");
        return false;
      }
      const bool created = disk->CreateFilesAndFlushInVolume(volume, FileOn(volume));
      if (!created) {
        TP_LOG_AS("CreateFilesAndFlushInVolume", kModule, Failure,
                  L"Failed create file and flush volumes");
      }
      return created;
    });
  }

 private:
  static std::wstring FileOn(const std::wstring& volume) {
    return volume + STR_PO_FILE_NAME + STR_PO_FILE_EXT;
  }

  // Lets `ask` put its question to the drive's object for this interface. Its answer is 1 for
  // success.
  template <class Interface, class Question>
  bool Ask(const char* function, const wchar_t* failure, Question ask) const {
    if (manager_ == nullptr || devices_ == nullptr) {
      TP_LOG_AS(function, kModule, Failure, L"Invalid ZOR object");
      return false;
    }
    const bool done = AtBoundary(kModule, function, false, [&] {
      const ISILDevIndex* drive = nullptr;
      if (devices_->GetDevIndex(&drive, diskIndex_) != ZOR_OK) return false;
      const auto object = Make<Interface>(*manager_, *drive);
      return object && ask(*object) == ZOR_OK;
    });
    if (!done) TP_LOG_AS(function, kModule, Failure, failure);
    return done;
  }

  static constexpr wchar_t STR_PO_FILE_NAME[] = L"://Talveron_Tmp";
  static constexpr wchar_t STR_PO_FILE_EXT[] = L".tmp";

  uint32_t diskIndex_ = ~0u;  // no drive's
  const ISILManager* manager_ = nullptr;
  const ISILDevIndexList* devices_ = nullptr;
  const ICPLManager* platform_ = nullptr;
  bool trimSupported_ = false, securityLocked_ = false;
};

}  // namespace

extern "C" EXPORTED int GetNewPERFLOGIC(IPERFLOGIC** out) {
  return GiveNew<PERFLOGICImp>(out, kModule, __func__);
}
