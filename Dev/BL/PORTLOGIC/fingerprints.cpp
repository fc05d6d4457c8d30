// The fingerprints that open a drive beside its password.

#include <map>
#include <mutex>

#include "Dev/BL/PORTLOGIC/relinks.h"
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

// The last enrolment at a reader. The reader says the same when it rests and when it has just taken
// a finger, so somebody has to know which it is.
class Enrolment {
 public:
  Enrolment() = default;
  explicit Enrolment(unsigned slot) : slot_(slot), isUnderWay_(true), lastAsked_(mac::Uptime()) {}

  // What a status of the reader means. None: the same as before. No change: nobody knows it.
  std::optional<IPSSD::eFpState> Follow(uint32_t status) {
    lastAsked_ = mac::Uptime();
    if (isBroken_) return IPSSD::eFpState_Cancelled;
    if (std::exchange(lastStatus_, status) == status) return std::nullopt;
    const auto known = kStates.find(status);
    if (known == kStates.end()) {
      const bool isOver = !isUnderWay_ && status == Reader::eFP_CommandEnded;
      return isOver ? IPSSD::eFpState_Cancelled : IPSSD::eFpState_NoChange;
    }
    if (IsProgress(known->second)) return known->second;
    return std::exchange(isUnderWay_, false) ? known->second : IPSSD::eFpState_Cancelled;
  }

  // Another request ends it.
  void Break() { isBroken_ |= std::exchange(isUnderWay_, false); }

  bool IsFollowed() const {
    constexpr std::chrono::seconds kPatience{5};  // with one who asks no more
    return isUnderWay_ && mac::Uptime() - lastAsked_ < kPatience;
  }
  bool IsUnderWay() const { return isUnderWay_; }
  std::optional<unsigned> Slot() const { return slot_; }  // none: nobody here has begun one

  static bool IsProgress(IPSSD::eFpState state) {
    return state == IPSSD::eFpState_Progress || state == IPSSD::eFpState_ThirdStep;
  }

 private:
  std::optional<unsigned> slot_;
  uint32_t lastStatus_ = 0;
  bool isUnderWay_ = false, isBroken_ = false;
  std::chrono::microseconds lastAsked_{};
};

// Of all managers of the process, by device: a drive that comes back from a relink has none.
std::mutex s_mutex;
std::map<std::string, Enrolment> s_enrolments;

template <class Work>
auto AtReader(const Drive& drive, Work work) {
  const std::lock_guard lock(s_mutex);
  return work(s_enrolments[DeviceOf(drive.index)]);
}

// Ends it at the reader. That may have taken the finger just before: it would open the drive, and
// no list would show it, since its slot counts as free.
int Cancel(const char* operation, Drive& drive) {
  const int result = drive->CancelToEnrollFingerprint();
  if (result != 1 || drive->CheckStatus() != 1) return result;
  const auto enrolled = AtReader(drive, [](const Enrolment& ended) { return ended.Slot(); });
  for (unsigned slot = 0; slot < Reader::kFingerprintSlots; ++slot) {
    bool isListed = true;
    if (enrolled.value_or(slot) != slot || drive->GetFingerprintStatus(slot, isListed) != 1 ||
        isListed) {
      continue;
    }
    Done(operation, "Failed to remove the fingerprint",
         [&] { return drive->RemoveFingerprint(slot); });
  }
  return result;
}

// A slot without a name is free.
bool SetName(const char* operation, Drive& drive, unsigned slot, const std::string& name) {
  return Done(operation, "Failed to set fingerprint name",
              [&] { return drive->SetFingerprintInfo(slot, name); });
}

// Does what is left to do on the drive, and answers how the enrolment has ended. A finger doesn't
// stay when its slot can't be marked as used: no list would show it.
IPSSD::eFpState EndEnrolment(const char* operation, Drive& drive, Reader::eFP_Status status,
                             IPSSD::eFpState state) {
  if (status == Reader::eFP_EnrollFailed) {
    Done(operation, "Failed to cancel the enroll", [&] { return Cancel(operation, drive); });
  }
  if (state != IPSSD::eFpState_Done) return state;
  const unsigned slot = *AtReader(drive, [](const Enrolment& ended) { return ended.Slot(); });
  const std::string name = "Fingerprint" + std::to_string(slot + 1);
  if (SetName(operation, drive, slot, name) || SetName(operation, drive, slot, name)) return state;
  Done(operation, "Failed to remove the fingerprint",
       [&] { return drive->RemoveFingerprint(slot); });
  SetName(operation, drive, slot, "");
  return IPSSD::eFpState_Cancelled;
}

// For a second at most. A status is told once, a new one that nobody knows not at all.
int AwaitEnrolment(Drive& drive, IPSSD::eFpState& state) {
  constexpr char kOperation[] = "FP_EnrollState";
  for (int reads = 10; reads > 0; --reads) {
    auto status = static_cast<Reader::eFP_Status>(0);
    if (const int result = drive->GetFingerprintEnrollStatus(status); result != 1) return result;
    const auto news = AtReader(drive, [&](Enrolment& followed) { return followed.Follow(status); });
    if (news && *news != IPSSD::eFpState_NoChange) {
      state = EndEnrolment(kOperation, drive, status, *news);
      return 1;
    }
    if (news) TP_LOG_AS(kOperation, kModule, Failure, L"Unknown FP status");
    mac::Sleep(std::chrono::milliseconds(100));
  }
  state = IPSSD::eFpState_NoChange;
  return 1;
}

// Whether the reader waits for a finger, maybe for a process that has ended.
bool IsEnrolling(Drive& drive) {
  if (AtReader(drive, [](const Enrolment& last) { return last.IsUnderWay(); })) return true;
  auto status = Reader::eFP_CommandEnded;
  if (drive->GetFingerprintEnrollStatus(status) != 1) return false;
  const auto known = kStates.find(status);
  return known != kStates.end() && Enrolment::IsProgress(known->second);
}

// False: the drive has no reader.
bool HasSlot(Drive& drive, unsigned slot) {
  bool isMarked = false;
  return drive->GetFingerprintStatus(slot, isMarked) == 1;
}

// Whether the slot is marked as used or not: the drive's table misses a finger whose enrolment
// nobody followed to its end. That a slot keeps its name is no failure of the removal.
int RemoveOne(const char* operation, Drive& drive, unsigned slot) {
  if (!HasSlot(drive, slot)) return 1;
  const int result = drive->RemoveFingerprint(slot);
  if (result == 1) SetName(operation, drive, slot, "");
  return result;
}

}  // namespace

// Ends at the first failure, before any name is cleared.
int RemoveAllFingerprints(const char* operation, Drive& drive) {
  for (unsigned slot = 0; slot < Reader::kFingerprintSlots; ++slot) {
    const int result = HasSlot(drive, slot) ? drive->RemoveFingerprint(slot) : 1;
    if (result != 1) return result;
  }
  for (unsigned slot = 0; slot < Reader::kFingerprintSlots; ++slot) {
    SetName(operation, drive, slot, "");
  }
  return 1;
}

// The reader would go on and take a finger that outlives the password, or report the end of a
// removal as that of the enrolment.
void BreakEnrolment(const char* operation, Drive& drive) {
  if (!drive.hasReader || !IsEnrolling(drive)) return;
  AtReader(drive, [](Enrolment& broken) { broken.Break(); });
  Done(operation, "Failed to cancel the enroll", [&] { return Cancel(operation, drive); });
}

int RIRAMgr::FP_EnrollStart(unsigned char disk, uint8_t slot) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_EnrollStart(index, slot) : eResult_NoDisk;
}

int RIRAMgr::FP_EnrollStart(const ISILDevIndex* index, uint8_t slot) {
  const char* name = __func__;
  return Run({name, kUnlocked}, index,
             {{eResult_EnrollFailed, "Failed to enroll the fingerprint", [&](Drive& drive) {
                 if (AtReader(drive, [](const Enrolment& last) { return last.IsFollowed(); })) {
                   return 2;
                 }
                 BreakEnrolment(name, drive);  // nobody follows it any more
                 const int result = drive->BeginToEnrollFingerprint(slot);
                 if (result == 1) {
                   AtReader(drive, [&](Enrolment& started) { started = Enrolment(slot); });
                 }
                 return result;
               }}});
}

int RIRAMgr::FP_EnrollState(unsigned char disk, eFpState& state) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_EnrollState(index, state) : eResult_NoDisk;
}

// Asks nothing but the reader, since it is called again and again.
int RIRAMgr::FP_EnrollState(const ISILDevIndex* index, eFpState& state) {
  return Run({__func__, kUnchecked, "Failed Init", kReaderUnlessKnown}, index,
             {{eResult_EnrollStateFailed, "Failed to get enroll state",
               [&](Drive& drive) { return AwaitEnrolment(drive, state); }}});
}

int RIRAMgr::FP_EnrollCancel(unsigned char disk) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_EnrollCancel(index) : eResult_NoDisk;
}

int RIRAMgr::FP_EnrollCancel(const ISILDevIndex* index) {
  const char* name = __func__;
  return Run({name, kUnlocked, "Failed Init", kReaderUnlessKnown}, index,
             {{eResult_EnrollCancelFailed, "Failed to cancel the enroll", [&](Drive& drive) {
                 const int result = Cancel(name, drive);
                 if (result == 1) AtReader(drive, [](Enrolment& broken) { broken.Break(); });
                 return result;
               }}});
}

int RIRAMgr::FP_Remove(unsigned char disk, uint8_t slot) {
  const ISILDevIndex* index = IndexOf(__func__, disk);
  return index ? FP_Remove(index, slot) : eResult_NoDisk;
}

// A drive that counted as one without a reader would have none to remove, and keep them all.
int RIRAMgr::FP_Remove(const ISILDevIndex* index, uint8_t slot) {
  const char* name = __func__;
  return Run(
      {name, kUnlocked, "Failed Init", kReaderUnlessKnown}, index,
      {{eResult_RemoveFingerprintFailed, "Failed to remove the fingerprint", [&](Drive& drive) {
          BreakEnrolment(name, drive);
          return slot == kAllFingerprints ? RemoveAllFingerprints(name, drive)
                                          : RemoveOne(name, drive, slot);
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
