#include <vector>

#include "Dev/BL/REVERTLOGIC/manager.h"
#include "Dev/CPL/disk.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/factory.h"
#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

namespace {

constexpr wchar_t kModule[] = L"REVERTLOGIC";

// By which road a drive can be reverted.
enum class Road { kNone, kTcg, kClass0, kUnknown };

class PSIDRevertMgr : public IREVERTLOGIC {
 public:
  ~PSIDRevertMgr() override { Wipe(psid_); }
  void Release() override { delete this; }

  int CheckPSIDRevertSupported() override;
  bool CheckPSIDRevertSupportedForRIRA() override;
  int DoPSIDRevert() override;
  void SetDiskIndex(unsigned char disk) override { disk_ = disk; }
  int SetPSID(const unsigned char* psid) override;
  void SetZOR(const ISILDevIndexList* drives, const ISILManager* manager) override {
    drives_ = drives;
    manager_ = manager;
  }
  void SetCPL(const ICPLManager* platform) override { platform_ = platform; }

 private:
  const ISILDevIndex* Drive(const char* function, const char* failure) const;
  template <class Interface>
  Owned<Interface> MakeFor(const char* function, const ISILDevIndex& drive) const;

  Road _GetSecurityStatus() const;
  bool _Class0RevertImp() const;
  bool _TCGRevertImp() const;
  uint16_t _GetBaseComID() const;

  const ISILDevIndexList* drives_ = nullptr;
  const ISILManager* manager_ = nullptr;
  const ICPLManager* platform_ = nullptr;
  unsigned char disk_ = 255;
  std::vector<uint8_t> psid_;  // capitals and digits
};

}  // namespace

extern "C" EXPORTED int GetNewREVERTLOGIC(IREVERTLOGIC** out) {
  return GiveNew<PSIDRevertMgr>(out, kModule, __func__);
}

int PSIDRevertMgr::SetPSID(const unsigned char* psid) {
  constexpr size_t kLength = 32;
  Wipe(psid_);
  psid_.clear();
  psid_.reserve(kLength);
  for (; *psid != 0 && psid_.size() < kLength; ++psid) {
    const bool isSmall = *psid >= 'a' && *psid <= 'z';
    const auto capital = static_cast<uint8_t>(isSmall ? *psid - 'a' + 'A' : *psid);
    const bool isDigit = capital >= '0' && capital <= '9';
    if (!isDigit && (capital < 'A' || capital > 'Z')) return kInvalidCharacter;
    psid_.push_back(capital);
  }
  return kAccepted;
}

// ---- What can be done ----

int PSIDRevertMgr::CheckPSIDRevertSupported() {
  const Road road = _GetSecurityStatus();
  return road == Road::kTcg || road == Road::kClass0;
}

Road PSIDRevertMgr::_GetSecurityStatus() const {
  const ISILDevIndex* drive = Drive(__func__, "Failed to get devIndex");
  if (drive == nullptr) return Road::kUnknown;
  const auto security = Make<ISILDevSecurityStatus>(*manager_, *drive);
  if (!security) {
    TP_LOG(kModule, Failure, "Failed to create the object");
    return Road::kUnknown;
  }
  if (security->Query() != 1) {
    TP_LOG(kModule, Failure, "Failed to Security status");
    return Road::kUnknown;
  }
  if (!security->IsSecuritySupported()) return Road::kNone;
  if (security->IsTCGSupported()) return Road::kTcg;
  return security->IsClass0Supported() == 1 ? Road::kClass0 : Road::kNone;
}

bool PSIDRevertMgr::CheckPSIDRevertSupportedForRIRA() {
  const auto failed = [](const char* text) {
    TP_LOG_AS("CheckPSIDRevertSupportedForRIRA", kModule, Failure, text);
    return false;
  };
  const ISILDevIndex* drive = Drive(__func__, "Failed to get devIndex");
  if (drive == nullptr) return false;
  const auto security = Make<ISIL_PortableSSD>(*manager_, *drive);
  if (!security) return failed("Failed to get dev object");
  if (security->Init(false) != 1) return failed("Failed to initialize");
  if (security->CheckStatus() != 1) return failed("Failed to check the status");
  return security->GetMode() == ISIL_PortableSSD::eMode_Locked;
}

// ---- The revert ----

int PSIDRevertMgr::DoPSIDRevert() {
  switch (_GetSecurityStatus()) {
    case Road::kClass0:
      if (!_Class0RevertImp()) return kFailed;
      return CheckPSIDRevertSupported() == 1 ? kNothingDone : kReverted;
    case Road::kTcg:
      return _TCGRevertImp() ? kReverted : kFailed;
    default:
      return kNothingDone;
  }
}

bool PSIDRevertMgr::_Class0RevertImp() const {
  const ISILDevIndex* drive = Drive(__func__, "Failed to get DevIndex");
  if (drive == nullptr) return false;
  const auto revert = MakeFor<ISILDevClass0Revert>(__func__, *drive);
  if (!revert) return false;
  revert->SetPSID(psid_);
  if (revert->Execute() != 1) {
    TP_LOG(kModule, Failure, "Class0 revert failed");
    return false;
  }
  const auto disk = platform_ ? Make<ICPLDisk>(*platform_) : nullptr;
  if (disk) return disk->RefreshDisk(drive->PhyDrvNo()) != 0;
  TP_LOG(kModule, Failure, "creation of HOSTOPS_CreateOSALObj Failed.");
  return false;
}

// The product has no payloads for such a session yet: nothing is sent to the drive.
bool PSIDRevertMgr::_TCGRevertImp() const {
  if (_GetBaseComID() != 0) TP_LOG(kModule, Failure, "Read Binary file for stack reset Failed.");
  return false;
}

// 0: none, or it can't be asked for.
uint16_t PSIDRevertMgr::_GetBaseComID() const {
  constexpr uint16_t kUsual = 0x1004;
  const ISILDevIndex* drive = Drive(__func__, "Failed to get DevIndex");
  if (drive == nullptr) return 0;
  if (drive->IntfType() != DeviceInterface::SATA) return kUsual;
  const auto address = MakeFor<ISILDevBaseComID>(__func__, *drive);
  if (!address) return 0;
  address->Discover();
  return address->GetBaseComID();
}

// ---- The drive ----

const ISILDevIndex* PSIDRevertMgr::Drive(const char* function, const char* failure) const {
  const ISILDevIndex* drive = nullptr;
  if (drives_ && manager_ && drives_->GetDevIndex(&drive, disk_) == ZOR_OK && drive) return drive;
  TP_LOG_AS(function, kModule, Failure, failure);
  return nullptr;
}

template <class Interface>
Owned<Interface> PSIDRevertMgr::MakeFor(const char* function, const ISILDevIndex& drive) const {
  void* object = nullptr;
  const eZOR_Err result = manager_->CreateObj(&object, &drive, Interface::kInterface);
  Owned<Interface> owned(static_cast<Interface*>(object));
  if (result == ZOR_OK && owned) return owned;
  TP_LOG_AS(function, kModule, Failure,
            "SILH CreateObj Failed with eZOR_Err code["
                << int{result == ZOR_OK ? ZOR_FAILED : result} << "]");
  return nullptr;
}
