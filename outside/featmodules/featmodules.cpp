// The feature module manager: what callers see of it, and who owns what.

#include "outside/include/featmodules.h"

#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/SYSINFO/manager.h"
#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "mac/machine/machine.h"
#include "outside/featmodules/authentication.h"
#include "outside/featmodules/claims.h"
#include "outside/featmodules/lent.h"
#include "outside/featmodules/messages.h"
#include "outside/featmodules/plugins.h"
#include "outside/featmodules/storage.h"

namespace {

constexpr wchar_t kModule[] = L"FEATMODULES";

std::atomic<bool> exists = false;

// For a plug-in that can't be ended: it may use static objects of any library, so the process ends
// without destroying them.
void EndProcessAtOnce() {
  on_exit(
      [](int status, void*) {
        std::fflush(stdout);
        _exit(status);
      },
      nullptr);
}

// "PERFFEAT.dylib" and "PERFFEAT" are one. Empty for what is no name: plug-ins lie in one folder.
std::string PlugInName(const char* loadName) {
  const std::filesystem::path file(loadName ? loadName : "");
  if (file.has_parent_path()) return "";
  return (file.extension() == ".dylib" ? file.stem() : file).string();
}

class FeatureModules : public FEATMODULES, public IFeatCommonObjs {
 public:
  // False: a part is missing.
  bool Make() {
    if (GetFeatBehaviorManager(&policy_) != 1) return false;
    host_ = HandedOut<ISIM>(GetNewSysInfoManager);
    drives_ = HandedOut<IDIM>(GetNewDIM);
    return host_ && drives_;
  }

  void Release() override {
    ReceiveMessages(nullptr);
    const bool ended = plugins_.End() && claims_.End();
    platform_.StandFor(nullptr);
    scanLock_.StandFor(nullptr);
    if (ended) {
      delete this;
    } else {
      EndProcessAtOnce();
    }
    exists = false;
  }

  int Init(const ICPLManager* platform, IMutex* scanLock) override {
    platform_.StandFor(platform);
    scanLock_.StandFor(scanLock);
    host_->SetHOSTOPS(&platform_);
    drives_->SetHOSTOPS(&platform_);
    drives_->SetSIM(host_.get());
    drives_->SetZOR(&storage_.drives, &storage_.manager);
    return 1;
  }

  int LoadModule(unsigned featureNumber, const char* loadName) override {
    return AtBoundary(kModule, __func__, 2, [&] {
      const std::string name = PlugInName(loadName);
      return name.empty() ? 2 : plugins_.Load(featureNumber, name);
    });
  }
  int UnloadModule(unsigned featureNumber) override {
    return AtBoundary(kModule, __func__, 2, [&] { return plugins_.Unload(featureNumber); });
  }
  int SendP2FMessage(const char* featureId, const char* json) override {
    return AtBoundary(kModule, __func__, 2, [&] { return plugins_.Send(featureId, json); });
  }
  void SetMessageReceiver(const MessageReceiver& receiver) override { ReceiveMessages(receiver); }

  void ScanDevices(bool firstScan) override {
    AtBoundary(kModule, __func__, [&] {
      // The drives' records need the speeds of the USB ports.
      if (firstScan) UpdateHost(&ISIM::UpdateSysInfo);
      // Who has a drive relies on what is listed, and may send it away.
      const Held all = claims_.All();
      if (!all) return;
      storage_.Rescan([this] {
        const bool fails = mac::machine::Fault("featmodules", {"scan"}).has_value();
        return fails ? nullptr : HandedOut<ISILDevIndexList>([&](auto** list) {
          return storage_.manager.Scan(list);
        });
      });
      drives_->UpdateDiskInfo();
    });
  }
  void UpdateSysInfoNonDevice() override {
    AtBoundary(kModule, __func__, [&] { UpdateHost(&ISIM::UpdateSysInfoForUPPLC_NoneDevice); });
  }
  void FirstScanCompleted() override { TP_LOG(kModule, Info, L"First scan completed"); }

  int AuthenticateDrives(IAuthResult** out, const __IAuthRequired& targets) override {
    return AtBoundary(kModule, __func__, 2, [&] {
      auto result = Authenticate(targets, *drives_, storage_, claims_);
      if (!result) return 2;
      *out = result.release();
      return 1;
    });
  }

  IDIM* GetDIM() override { return drives_.get(); }
  ISIM* GetSIM() override { return host_.get(); }
  ISILManager* GetStorageManager() override { return &storage_.manager; }
  ISILDevIndexList* GetDevIndexList() override { return &storage_.drives; }

  int LoadZOR() override {
    return AtBoundary(kModule, __func__, 2, [&] { return storage_.Load() ? 1 : 2; });
  }
  int UnloadZOR() override {
    storage_.Unload();
    return 1;
  }
  int RefreshZOR() override {
    return AtBoundary(kModule, __func__, 2, [&] {
      if (!storage_.Load()) return 2;
      if (const Held all = claims_.All()) drives_->UpdateDiskInfoHome();
      return 1;
    });
  }

  void SetIsOrvendaSSD(unsigned disk, bool is) override { drives_->SetIsOrvendaSSD(disk, is); }
  void SetIsOrvendaUFD(unsigned disk, bool is) override { drives_->SetIsOrvendaUFD(disk, is); }
  void SetIsOrvendaSDC(unsigned disk, bool is) override { drives_->SetIsOrvendaSDC(disk, is); }
  void SetIsOrvendaSDXCNVMe(unsigned disk, bool is) override {
    drives_->SetIsOrvendaSDXCNVMe(disk, is);
  }
  void SetIsOrvendaSSDWithEnclosure(unsigned disk, bool is) override {
    drives_->SetIsOrvendaSSDWithEnclosure(disk, is);
  }
  void SetAuthMode(unsigned disk, eDIM_AuthMode mode) override { drives_->SetAuthMode(disk, mode); }
  void SetArrangedDiskIndex(unsigned disk) override { drives_->SetArrangedDiskIndex(disk); }
  void ResetArrangedDiskIndexVec() override { drives_->ResetArrangedDiskIndexVec(); }
  void SetBenchProfile(unsigned disk, int a, int b, int c, int d, int e, int f, int g, int h, int i,
                       int j, int k, int l, int m, int n) override {
    drives_->SetBenchProfile(disk, a, b, c, d, e, f, g, h, i, j, k, l, m, n);
  }
  void SetTempCriteria(unsigned disk, unsigned warning, unsigned critical) override {
    drives_->SetTempCriteria(disk, warning, critical);
  }
  void SetVardenSupported(unsigned disk, bool supported, const wchar_t* notice) override {
    drives_->SetVardenSupported(disk, supported, notice);
  }

  // What plug-ins are lent.
  IFEATPOLICY* GetFeatPolicy() override { return policy_; }
  ISILManager* GetZORManager() override { return &storage_.manager; }
  const ICPLManager* GetCPLManager() override { return &platform_; }
  IMutex* GetScanLock() override { return &scanLock_; }

 private:
  // One at a time: each writes the manager's own records.
  void UpdateHost(eSIM_Err (ISIM::*update)()) {
    const std::lock_guard turn(hostUpdate_);
    (host_.get()->*update)();
  }

  // They go in the opposite order.
  LentPlatform platform_;
  LentLock scanLock_;
  IFEATPOLICY* policy_ = nullptr;
  Storage storage_{drives_};
  std::mutex hostUpdate_;
  Owned<ISIM> host_;
  Owned<IDIM> drives_;
  Claims claims_{drives_};
  PlugIns plugins_{*this};
};

}  // namespace

extern "C" EXPORTED int GetNewFEATMODULES(FEATMODULES** out) {
  return AtBoundary(kModule, __func__, 2, [&] {
    if (exists) return 2;
    auto modules = std::make_unique<FeatureModules>();
    if (!modules->Make()) return 2;
    *out = modules.release();
    exists = true;
    return 1;
  });
}
