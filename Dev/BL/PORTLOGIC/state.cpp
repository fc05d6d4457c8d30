// What a drive says of itself.

#include "Dev/BL/PORTLOGIC/rira_manager.h"
#include "Dev/Foun/logger.h"
#include "mac/clock.h"

namespace {

// A `std::string` can't be made from a null pointer.
std::string Text(const char* text) { return text ? text : ""; }

// As far as they can be read.
std::vector<IPSSD::FPStatus> Fingerprints(const char* operation, Drive& drive) {
  std::vector<IPSSD::FPStatus> fingerprints;
  for (unsigned slot = 0; slot < ISIL_PortableSSD::kFingerprintSlots; ++slot) {
    IPSSD::FPStatus fingerprint;
    const auto read = [&] {
      fingerprint.name = Text(drive->GetFingerprintName(slot));
      return drive->GetFingerprintStatus(slot, fingerprint.enabled);
    };
    // Stops instead of skipping, because the place in the list is the slot number. If slot 2 can't
    // be read, slots 0 and 1 are reported; going on would put slot 3 in place 2.
    if (!Done(operation, "Failed to get fingerprint status", read)) break;
    fingerprints.push_back(fingerprint);
  }
  return fingerprints;
}

}  // namespace

int RIRAMgr::GetState(unsigned char disk, Status& status, bool& hasFingerprints) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? GetState(index, status, hasFingerprints) : eResult_NoDisk;
}

// A drive that has just come may need a moment. One that leaves the first two commands unanswered
// holds up the owners of all others, and isn't asked again.
int RIRAMgr::GetState(const ISILDevIndex* index, Status& status, bool& hasFingerprints) {
  if (index == nullptr) {
    TP_LOG(kModule, Failure, L"Invalid devIndex");
    return eResult_NoIndex;
  }
  constexpr std::chrono::seconds kUnanswered{40};  // they are waited for longer
  // Taken once, before the first attempt, so the limit holds for all attempts together.
  const auto begin = mac::Uptime();
  int result = eResult_StatusFailed;
  for (int attempts = 3; attempts > 0; --attempts) {
    result = GetStateInternal(index, status, hasFingerprints);
    // Asking again wouldn't make a drive portable; other failures may pass.
    if (result == eResult_Done || result == eResult_NotPortable) break;
    // A first attempt that fails to init after 10 s is followed by another half a second later;
    // one that took 45 s is the last.
    if (result == eResult_InitFailed && mac::Uptime() - begin > kUnanswered) break;
    mac::Sleep(std::chrono::milliseconds(500));
  }
  return result;
}

int RIRAMgr::GetStateInternal(const ISILDevIndex* index, Status& status,
                              bool& hasFingerprints) const {
  const char* name = __func__;
  const auto fill = [&](Drive& drive) {
    // Works on a copy, so an exception halfway leaves the caller's record whole. The copy brings
    // along the fingerprints that are already in it: a record with four could end up with eight.
    Status now = status;
    now.mode = drive->GetMode();
    now.masterUserName = Text(drive->GetMasterUserName());
    now.secureAreaVersion = drive->GetSAreaVersion();
    now.shadowImageValid = drive->IsShadowImageValid();
    bool any = false;
    if (drive.hasReader) {
      for (const FPStatus& fingerprint : Fingerprints(name, drive)) {
        now.fingerprints.push_back(fingerprint);
        // One enabled slot is enough; slots that are merely listed don't count.
        any |= fingerprint.enabled;
      }
    }
    // Both results are handed over together, after everything has been read.
    status = now;
    hasFingerprints = any;
    return 1;
  };
  // No mode is refused, but unlike with `kUnchecked` the status is asked for.
  return Run({name, kAnyMode}, index, {{eResult_StatusFailed, "Failed to get status", fill}});
}

int RIRAMgr::GetRbuf(unsigned char disk, unsigned int& value) {
  return Run({__func__, kAnyMode, "Failed to init"}, disk,
             {{eResult_ReadBufferFailed, "Failed to get data", [&](Drive& drive) {
                 // A read that fails doesn't leave the caller's old number behind. When the drive
                 // can't be opened this step isn't reached, and `value` stays as it was.
                 value = 0;
                 return drive->GetRbuf(value);
               }}});
}
