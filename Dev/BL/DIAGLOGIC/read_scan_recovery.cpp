// The recovery of sectors that can't be read: a drive replaces such a sector when it is written.
//
// The scan may be hours old, and the sector may have been written since. So each one is read right
// before it is overwritten, and once more afterwards.

#include "Dev/BL/DIAGLOGIC/diagnosis_manager.h"
#include "Dev/BL/DIAGLOGIC/recovery.h"
#include "Dev/BL/DIAGLOGIC/sector.h"
#include "Dev/Foun/boundary.h"

namespace {

class ReadScanRecovery {
 public:
  ReadScanRecovery(const ListedDrive& drive, ISILDevDMARead& reader, ISILDevDMAWrite& writer,
                   const DIS_Run& run)
      : drive_(drive), reader_(reader), writer_(writer), run_(run) {}

  // Leaves a sector alone that can be read.
  eDIS_Result Cure(uint64_t lba) {
    if (run_.IsStopped()) return DIS_STOPPED;
    const Sector before = Ask(lba);
    if (before != Sector::kDamaged) return ResultOf(before);

    if (run_.IsStopped()) return DIS_STOPPED;
    if (!drive_.IsStillThere()) return DIS_FAILED;
    const int written = writer_.ExecDMAWrite(lba, 1, sectorSize_);
    if (written != SCAN_OK) return written == SCAN_UNREACHABLE ? DIS_FAILED : DIS_NOT_CURED;

    if (run_.IsStopped()) return DIS_STOPPED;
    return ResultOf(Ask(lba));
  }

 private:
  Sector Ask(uint64_t lba) { return AskForSector(reader_, lba, run_); }
  eDIS_Result ResultOf(Sector sector) const {
    if (sector == Sector::kUnknown) return run_.IsStopped() ? DIS_STOPPED : DIS_FAILED;
    return sector == Sector::kSound ? DIS_COMPLETED : DIS_NOT_CURED;
  }

  const ListedDrive& drive_;
  ISILDevDMARead& reader_;
  ISILDevDMAWrite& writer_;
  const DIS_Run& run_;
  const uint64_t sectorSize_ = reader_.GetSectorSize();
};

}  // namespace

int DiagnosisManager::RecovReadScanErr(DIS_Run& run) {
  return AtBoundary(kModule, __func__, DIS_FAILED, [&]() -> int {
    auto errors = With(run.disk, [](const Findings& findings) { return findings.readErrors; });
    if (errors.empty()) return DIS_COMPLETED;

    const auto drive = Find(run.disk, "RecovReadScanErr");
    if (!drive) return DIS_FAILED;
    const auto reader = MakeReader(*drive);
    const auto writer = Make<ISILDevDMAWrite>(*drive);
    if (!reader || !writer) return DIS_FAILED;
    // In sectors of another size these would be other places.
    const auto size = With(run.disk, [](const Findings& findings) { return findings.sectorSize; });
    if (reader->GetSectorSize() != size) return DIS_FAILED;

    ReadScanRecovery recovery(*drive, *reader, *writer, run);
    const eDIS_Result result =
        CureAll(errors, [&](const DIS_ExecResult& error) { return recovery.Cure(error.LBA); });
    With(run.disk, [&](Findings& findings) { findings.readErrors = std::move(errors); });
    return result;
  });
}
