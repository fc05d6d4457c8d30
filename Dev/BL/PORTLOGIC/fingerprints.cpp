// The fingerprints that open a drive beside its password.

#include <map>

#include "Dev/BL/PORTLOGIC/rira_manager.h"
#include "Dev/Foun/logger.h"
#include "mac/clock.h"

namespace {

using Reader = ISIL_PortableSSD;

// What the reader says of an enrolment, and what the user is told.
const std::map<uint32_t, IPSSD::eFpState> kStates = {
    {Reader::eFP_EnrollFailed, IPSSD::eFpState_Cancelled},
    {Reader::eFP_EnrollDone, IPSSD::eFpState_Done},
    {Reader::eFP_CommandDone, IPSSD::eFpState_Done},
    {Reader::eFP_EnrollStep1, IPSSD::eFpState_Progress},
    {Reader::eFP_EnrollStep2, IPSSD::eFpState_Progress},
    {Reader::eFP_EnrollStep3, IPSSD::eFpState_ThirdStep},
    {Reader::eFP_EnrollStep4, IPSSD::eFpState_Progress},
    {Reader::eFP_CommandRunning, IPSSD::eFpState_Progress},
};

// A slot without a name is free. That it keeps its name is no failure of the removal.
void ClearName(const char* operation, Drive& drive, unsigned slot) {
  Done(operation, "Failed to set fingerprint name",
       [&] { return drive->SetFingerprintInfo(slot, ""); });
}

// 1 also when there was none; `removed` tells.
int RemoveEnrolled(Drive& drive, unsigned slot, bool& removed) {
  bool enrolled = false;
  drive->GetFingerprintStatus(slot, enrolled);
  const int result = enrolled ? drive->RemoveFingerprint(slot) : 1;
  removed = enrolled && result == 1;
  return result;
}

// Ends at the first failure, before any name is cleared.
int RemoveAll(const char* operation, Drive& drive) {
  for (unsigned slot = 0; slot < Reader::kFingerprintSlots; ++slot) {
    bool removed = false;
    if (const int result = RemoveEnrolled(drive, slot, removed); result != 1) return result;
  }
  for (unsigned slot = 0; slot < Reader::kFingerprintSlots; ++slot) {
    ClearName(operation, drive, slot);
  }
  return 1;
}

int RemoveOne(const char* operation, Drive& drive, unsigned slot) {
  bool removed = false;
  const int result = RemoveEnrolled(drive, slot, removed);
  if (removed) ClearName(operation, drive, slot);
  return result;
}

}  // namespace

int RIRAMgr::FP_EnrollStart(unsigned char disk, uint8_t slot) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_EnrollStart(index, slot) : eResult_NoDisk;
}

int RIRAMgr::FP_EnrollStart(const ISILDevIndex* index, uint8_t slot) {
  return Run({__func__, kUnlocked}, index,
             {{eResult_EnrollFailed, "Failed to enroll the fingerprint", [&](Drive& drive) {
                 Enrolment& enrolment = EnrolmentAt(drive);
                 enrolment.lastStatus = 0;
                 const int result = drive->BeginToEnrollFingerprint(slot);
                 if (result == 1) enrolment = {slot, 0, true, false};
                 return result;
               }}});
}

int RIRAMgr::FP_EnrollState(unsigned char disk, eFpState& state) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_EnrollState(index, state) : eResult_NoDisk;
}

// Asks nothing but the reader, since it is called again and again.
int RIRAMgr::FP_EnrollState(const ISILDevIndex* index, eFpState& state) {
  return Run({__func__, kUnchecked}, index,
             {{eResult_EnrollStateFailed, "Failed to get enroll state",
               [&](Drive& drive) { return AwaitEnrolment(drive, state); }}});
}

// For a second at most. A status is told once, a new one that nobody knows not at all.
int RIRAMgr::AwaitEnrolment(Drive& drive, eFpState& state) {
  constexpr char kOperation[] = "FP_EnrollState";
  Enrolment& enrolment = EnrolmentAt(drive);
  if (enrolment.isBroken) {
    state = eFpState_Cancelled;
    return 1;
  }
  for (int reads = 10; reads > 0; --reads) {
    auto status = static_cast<Reader::eFP_Status>(0);
    if (const int result = drive->GetFingerprintEnrollStatus(status); result != 1) return result;
    if (status != enrolment.lastStatus) {
      enrolment.lastStatus = status;
      const auto known = kStates.find(status);
      if (known != kStates.end()) {
        EndEnrolment(kOperation, drive, known->second);
        state = known->second;
        return 1;
      }
      TP_LOG_AS(kOperation, kModule, Failure, L"Unknown FP status");
    }
    mac::Sleep(std::chrono::milliseconds(100));
  }
  state = eFpState_NoChange;
  return 1;
}

// What is left to do on the drive. If that fails, the enrolment has ended all the same.
void RIRAMgr::EndEnrolment(const char* operation, Drive& drive, eFpState state) {
  Enrolment& enrolment = EnrolmentAt(drive);
  if (state == eFpState_Cancelled || state == eFpState_Done) enrolment.isUnderWay = false;
  if (state == eFpState_Cancelled) {
    Done(operation, "Failed to cancel the enroll",
         [&] { return drive->CancelToEnrollFingerprint(); });
  }
  if (state == eFpState_Done && enrolment.slot >= 0) {
    const std::string name = "Fingerprint" + std::to_string(enrolment.slot + 1);
    Done(operation, "Failed to set fingerprint name",
         [&] { return drive->SetFingerprintInfo(static_cast<unsigned>(enrolment.slot), name); });
  }
}

// Before fingers are removed. The reader would report the removal's end as that of the enrolment,
// or go on and take a finger that outlives the password.
void RIRAMgr::BreakEnrolment(const char* operation, Drive& drive) {
  Enrolment& enrolment = EnrolmentAt(drive);
  if (!enrolment.isUnderWay) return;
  enrolment.isUnderWay = false;
  enrolment.isBroken = true;
  Done(operation, "Failed to cancel the enroll",
       [&] { return drive->CancelToEnrollFingerprint(); });
}

int RIRAMgr::FP_EnrollCancel(unsigned char disk) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_EnrollCancel(index) : eResult_NoDisk;
}

int RIRAMgr::FP_EnrollCancel(const ISILDevIndex* index) {
  return Run({__func__, kUnlocked}, index,
             {{eResult_EnrollCancelFailed, "Failed to cancel the enroll",
               [](Drive& drive) { return drive->CancelToEnrollFingerprint(); }}});
}

int RIRAMgr::FP_Remove(unsigned char disk, uint8_t slot) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_Remove(index, slot) : eResult_NoDisk;
}

// A drive that counted as one without a reader would have none to remove, and keep them all.
int RIRAMgr::FP_Remove(const ISILDevIndex* index, uint8_t slot) {
  constexpr bool kReaderUnlessKnown = true;
  const char* name = __func__;
  return Run(
      {name, kUnlocked, "Failed Init", kReaderUnlessKnown}, index,
      {{eResult_RemoveFingerprintFailed, "Failed to remove the fingerprint", [&](Drive& drive) {
          BreakEnrolment(name, drive);
          return slot == kAllFingerprints ? RemoveAll(name, drive) : RemoveOne(name, drive, slot);
        }}});
}

int RIRAMgr::FP_SetName(unsigned char disk, uint8_t slot, std::string& name) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_SetName(index, slot, name) : eResult_NoDisk;
}

int RIRAMgr::FP_SetName(const ISILDevIndex* index, uint8_t slot, const std::string& name) {
  return Run({__func__, kUnlocked}, index,
             {{eResult_NameFingerprintFailed, "Failed to set name of fingerprint",
               [&](Drive& drive) { return drive->SetFingerprintInfo(slot, name); }}});
}
