// Whether a drive is locked. The ATA security state decides, unless it says that the drive is open;
// then the TCG state does.

#include "Dev/BL/DIAGLOGIC/diagnosis_manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"

// The answer tells whether the state could be found out, not whether the drive is locked. That is
// kept in `isLocked_`, one value for the whole manager, so `IsDiskSecurityLocked` speaks of the
// drive asked about last.
bool DiagnosisManager::RetrieveDiskInfo(unsigned disk) {
  const auto fail = [](const wchar_t* text) {
    TP_LOG_AS("RetrieveDiskInfo", kModule, Failure, text);
    return false;
  };
  return AtBoundary(kModule, __func__, false, [&] {
    constexpr int kDone = 1;
    if (storage_ == nullptr || list_ == nullptr) return fail(L"Invalid ZOR object");
    const ISILDevIndex* index = nullptr;
    if (list_->GetDevIndex(&index, disk) != ZOR_OK) return fail(L"Failed to GetDevIndex");

    const auto identity = ::Make<ISILDevIdentify>(*storage_, *index);
    if (identity && identity->ExecIdentify() == kDone) {
      isLocked_ = identity->IsSecurityLocked();
      if (isLocked_) return true;
    } else if (identity) {
      // For SATA a failed identify is final. On other interfaces it is only logged, the value of
      // `fail` is ignored, and the TCG state decides alone.
      if (index->IntfType() == ISILDevIndex::SATA)
        return fail(L"Failed to execute identify device");
      fail(L"Failed to retrieve Lock info");
    }

    // Reached as well when the drive has no identify object.
    const auto security = ::Make<ISILDevTCGStatus>(*storage_, *index);
    if (!security) return fail(L"Failed to GetDevIndex");
    const auto status =
        HandedOut<ITCGStatus>([&](ITCGStatus** out) { return security->GetStatus(out); });
    if (!status) return fail(L"Failed to get TCG Status");
    isLocked_ = status->IsLocked();
    return true;
  });
}
