// The export of the library, and its manager.

#include <exception>

#include "Dev/BL/SYSINFO/drive_links.h"
#include "Dev/BL/SYSINFO/host_collector.h"
#include "Dev/BL/SYSINFO/host_summary.h"
#include "Dev/BL/SYSINFO/manager.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"

namespace {

constexpr wchar_t kModule[] = L"SYSINFO";

// Keeps what the collectors find in host_ and summary_, and lends both out by pointer: the
// pointers hold until Release, and a later update changes what they show. SetHOSTOPS comes before
// the calls that need the platform, which is not owned.
class SysInfoManager : public ISIM {
 public:
  // The object comes from new in GetNewSysInfoManager, so nothing may touch it after this.
  void Release() override { delete this; }
  void Init() override {}
  void SetHOSTOPS(const ICPLManager* platform) override { platform_ = platform; }

  void GetSataToCtrlInfo(SATAProperties*, unsigned int) override {}
  void GetNVMeToCtrlInfo(NVMeProperties* link, const char* devicePath) override {
    AtBoundary(kModule, __func__, [&] { FillNVMeToCtrlInfo(link, devicePath); });
  }
  void GetUSBToCtrlInfo(USBProperties* link, unsigned int disk) override {
    AtBoundary(kModule, __func__, [&] { FillUsbToCtrlInfo(link, disk); });
  }

  eSIM_Err UpdateSysInfo() override {
    AtBoundary(kModule, __func__, [&] { FillSysInfo(host_); });
    return SIM_OK;
  }
  eSIM_Err UpdateSysInfoForUPPLC(SysInfoForUPPLC* record, unsigned char disk) override {
    AtBoundary(kModule, __func__, [&] { FIllSysInfoUPPLC(disk, record); });
    return SIM_OK;
  }
  eSIM_Err UpdateSysInfoForUPPLC_NoneDevice() override {
    AtBoundary(kModule, __func__, [&] {
      FIllSysInfoUPPLC_NoneDevice(platform_, &summary_);
      // GetSysInfo shows these three as well. If the filling throws, they aren't copied and host_
      // keeps its former values.
      host_.os = summary_.os;
      host_.motherboard = summary_.motherboard;
      host_.memory = summary_.memory;
    });
    return SIM_OK;
  }

  const SysInfo* GetSysInfo() const override { return &host_; }
  const SysInfoUPPLCNonDevice* GetSysInfoForUPPLC_NonDevice() const override { return &summary_; }

  int ReadTrim() override {
    const auto system = System();
    // 0 stands for false and also for a system object that couldn't be made.
    return system && system->ReadTrim();
  }
  int SetTrim(bool enable) override {
    const auto system = System();
    return system && system->SetTrim(enable);
  }

 private:
  Owned<ICPLSystem> System() const {
    // Each call makes its own object; before SetHOSTOPS there is none.
    auto system = platform_ ? Make<ICPLSystem>(*platform_) : nullptr;
    if (!system) TP_LOG(kModule, Failure, L"Failed to create CPL object");
    return system;
  }

  SysInfo host_;
  SysInfoUPPLCNonDevice summary_;
  const ICPLManager* platform_ = nullptr;
};

}  // namespace

extern "C" EXPORTED int GetNewSysInfoManager(ISIM** out) {
  // No exception may pass into a caller across the C interface. On 2, `out` isn't written.
  try {
    *out = new SysInfoManager;
    return 1;
  } catch (const std::exception& error) {
    TP_LOG(kModule, Caught, L"std::exception[" << error.what() << L"]");
    return 2;
  }
}
