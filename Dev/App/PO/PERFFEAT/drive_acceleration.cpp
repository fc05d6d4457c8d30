// The maker's drive acceleration: whether it is on and for which drive, and its changes. Its
// library is only loaded for each of them, since the service replaces it in between.

#include <cstdio>
#include <optional>

#include "Dev/App/PO/PERFFEAT/log.h"
#include "Dev/App/PO/PERFFEAT/perf_feat.h"
#include "Dev/BL/ACCELERATION/acceleration.h"

namespace {

// What changes answer, beside AccelerationStatus::eState.
enum eChange : uint32_t { kDisabledForUpdate = 3, kNoSuchDrive = 6, kNotEnabled = 8 };

Loaded<IVARDENLOGIC> _LoadVARDENLibrary() {
  return LoadAcceleration(kModule, __func__, &GetTalErrorCode);
}

// The last of the drives that have this name and serial number.
std::optional<unsigned> Find(const IDIM& drives, const AccelerationStatus& target) {
  std::optional<unsigned> found;
  for (unsigned index = 0; index < drives.GetDiskCount(); ++index) {
    const Owned<IDIComm> drive(drives.GetNewDiskInfo_Common(index));
    if (drive && drive->GetSerialNo() == target.serialNumber &&
        drive->GetModelName() == target.model) {
      found = index;
    }
  }
  return found;
}

bool IsDisabled(IVARDENLOGIC& acceleration) {
  acceleration.Disable();
  return acceleration.GetResponseCode() == 3 && acceleration.GetStatusCode() == 5;
}

// What a change answers before it has changed anything: without the acceleration, that it is
// missing.
POFeatMsg AnswerOf(const Loaded<IVARDENLOGIC>& acceleration) {
  POFeatMsg answer(POFeatMsg::kAccelerationChanged);
  if (!acceleration) answer.vardenInfo.state = AccelerationStatus::kMissing;
  return answer;
}

}  // namespace

POFeatMsg PERFFEAT::_GetVARDENStatus() const {
  const auto acceleration = _LoadVARDENLibrary();
  const AccelerationStatus status = StatusOf(acceleration.get());
  POFeatMsg answer(POFeatMsg::kAccelerationStatus);
  POFeatMsg::VARDEN_INFO& info = answer.vardenInfo;
  info.state = status.state;
  info.errorCode = status.error;
  if (status.state == AccelerationStatus::kFailed || status.state == AccelerationStatus::kFaulty) {
    TP_LOG(kModule, Failure, "Varden Status Error. Response code : " << unsigned{status.response});
    TP_LOG(kModule, Failure, "Varden Status Error. Error code : " << status.error);
  }
  if (!status.HasDrive()) return answer;

  if (const auto index = Find(*host_->GetDIM(), status)) {
    info.index = *index;
    info.serialNo = status.serialNumber;
  } else if (status.state == AccelerationStatus::kOnUnsupported) {
    info.state = AccelerationStatus::kUnsupported;
  } else {
    info.state = kNoSuchDrive;
    TP_LOG(kModule, Failure,
           "Failed to detect VARDEN enabled disk, Error code:" << GetTalErrorCode(113));
  }
  return answer;
}

// The drive may have gone since its record was read: then nothing is enabled.
POFeatMsg PERFFEAT::_EnableVARDEN(uint8_t diskIndex) const {
  TP_LOG(kModule, Info, "VARDEN enable requested [DISK " << unsigned{diskIndex} << "]");
  const auto acceleration = _LoadVARDENLibrary();
  POFeatMsg answer = AnswerOf(acceleration);
  POFeatMsg::VARDEN_INFO& info = answer.vardenInfo;
  info.index = diskIndex;
  if (!acceleration) return answer;

  if (diskIndex >= host_->GetDIM()->GetDiskCount()) {
    TP_LOG(kModule, Failure,
           "Wrong disk index to enable VARDEN, error code:" << GetTalErrorCode(102));
    return answer;
  }
  const auto drive = Record(diskIndex);
  const auto disk = DiskNumber(diskIndex);
  if (!drive || !disk) {
    TP_LOG(kModule, Failure, "Disk object not found, Error code:" << GetTalErrorCode(112));
    return answer;
  }
  info.state = kNotEnabled;
  if (acceleration->CreateREMLFile() != 1) {
    TP_LOG(kModule, Failure,
           "Failed to Create REML.enc. VARDEN Enable failed, error code:" << GetTalErrorCode(115));
    return answer;
  }
  constexpr double kGibibyte = 1 << 30;
  constexpr int kMode = 2;
  char capacity[256];
  std::snprintf(capacity, sizeof capacity, "%.2f",
                static_cast<double>(drive->GetCapacity()) / kGibibyte);
  if (acceleration->Enable(drive->GetModelName(), drive->GetSerialNo(), capacity, *disk, kMode) ==
      1) {
    TP_LOG(kModule, Info, "Success to enable VARDEN");
    info.state = AccelerationStatus::kOn;
  } else {
    info.errorCode = acceleration->GetStatusCode();
    TP_LOG(kModule, Failure, "Failed to enable VARDEN. Error code : " << info.errorCode);
  }
  return answer;
}

POFeatMsg PERFFEAT::_DisableVARDEN() const {
  TP_LOG(kModule, Info, "VARDEN disable requested");
  const auto acceleration = _LoadVARDENLibrary();
  POFeatMsg answer = AnswerOf(acceleration);
  POFeatMsg::VARDEN_INFO& info = answer.vardenInfo;
  if (!acceleration) return answer;
  if (IsDisabled(*acceleration)) {
    TP_LOG(kModule, Info, "Success to disable VARDEN");
    info.state = AccelerationStatus::kOff;
  } else {
    info.errorCode = acceleration->GetStatusCode();
    TP_LOG(kModule, Failure, "Failed to disable VARDEN. Error Codes : " << info.errorCode);
  }
  return answer;
}

POFeatMsg PERFFEAT::_DisableVARDENForUpdate() const {
  const auto acceleration = _LoadVARDENLibrary();
  POFeatMsg answer = AnswerOf(acceleration);
  POFeatMsg::VARDEN_INFO& info = answer.vardenInfo;
  if (!acceleration) return answer;
  if (IsDisabled(*acceleration)) {
    info.state = kDisabledForUpdate;
  } else {
    const std::string code = std::to_string(acceleration->GetStatusCode());
    info.description = "VARDEN Disable failed. Please try again. Error code : " + code;
    TP_LOG(kModule, Failure, "Failed to disable VARDEN. Error code: " << code);
  }
  return answer;
}

void PERFFEAT::_PreCheckVardenUpdateBeforeEnable(const std::string& serialNo) {
  Json::Value message;
  message["cmd"] = "checkAndUpdateVarden";
  message["sn"] = serialNo;
  PushToService(GetRespGUID(), message);
}
