// The export of the library, and what its operations share.

#include <algorithm>
#include <string_view>

#include "Dev/BL/DIAGLOGIC/diagnosis_manager.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/factory.h"
#include "mac/clock.h"

extern "C" EXPORTED int GetNewDIAGLOGIC(IDIS** out) {
  return GiveNew<DiagnosisManager>(out, kModule, __func__);
}

// An index alone isn't enough, as another drive may have it after a rescan. So the device path
// must also be the one that the entry had when it was found.
bool ListedDrive::IsStillThere() const {
  const ISILDevIndex* now = nullptr;
  const auto path = [](const ISILDevIndex& index) {
    // A string_view can't be made from null, so a missing path counts as an empty one.
    return std::string_view(index.DevPath() ? index.DevPath() : "");
  };
  // In this order: a rescan may put the returned drive into the list in between.
  return list_->IsThere(disk_) && list_->GetDevIndex(&now, disk_) == ZOR_OK &&
         path(*now) == path(*index_);
}

// None before SetZOR has given a list, or when the list doesn't know the index. The failure is
// logged under the name of the calling operation.
std::optional<ListedDrive> DiagnosisManager::Find(unsigned disk, const char* operation) const {
  const ISILDevIndex* index = nullptr;
  if (list_ != nullptr && list_->GetDevIndex(&index, disk) == ZOR_OK) {
    return ListedDrive(*list_, *index, disk);
  }
  TP_LOG_AS(operation, kModule, Failure, L"Failed to get DevIndex");
  return std::nullopt;
}

void DiagnosisManager::GetReadScanErrStatus(unsigned disk, std::vector<DIS_ExecResult>& errors) {
  // The lambda returns by value, so the caller gets a copy, which replaces what was in its list.
  errors = With(disk, [](const Findings& findings) { return findings.readErrors; });
}

void DiagnosisManager::GetIntegrityCheckErrStatus(unsigned disk,
                                                  std::vector<DIS_ExecResult>& errors) {
  errors = With(disk, [](const Findings& findings) { return findings.check.errors; });
}

void DiagnosisManager::RemoveRecoveredErr(unsigned disk, bool readScan) {
  With(disk, [&](Findings& findings) {
    auto& errors = readScan ? findings.readErrors : findings.check.errors;
    // Places found sound go as well as cured ones; DAMAGED and NOT_CURED stay, in their order.
    errors.erase(std::remove_if(errors.begin(), errors.end(),
                                [](const DIS_ExecResult& error) {
                                  return error.state == DIS_ExecResult::CURED ||
                                         error.state == DIS_ExecResult::SOUND;
                                }),
                 errors.end());
  });
}

// Counted from mac::Uptime and not from a calendar date, so it serves to measure the time between
// two calls.
uint64_t GetTimeNowInMilliSeconds() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(mac::Uptime()).count();
}
