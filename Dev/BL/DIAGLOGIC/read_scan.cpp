// The read scan: every sector of a range is read, in the longest reads that the drive takes, and
// one by one where such a read fails.
//
// The range is divided into blocks of equal length; what is left over belongs to the last one.

#include <algorithm>

#include "Dev/BL/DIAGLOGIC/diagnosis_manager.h"
#include "Dev/BL/DIAGLOGIC/sector.h"
#include "Dev/Foun/boundary.h"

namespace {

class ReadScan {
 public:
  // `errors`: what was found before a pause.
  ReadScan(ISILDevDMARead& reader, const DIS_Run& run, unsigned blocks, const Reports& reports,
           std::vector<DIS_ExecResult> errors)
      : reader_(reader),
        run_(run),
        blocks_(blocks),
        reports_(reports),
        errors_(std::move(errors)) {}

  // Finds out how much the drive gives at once. 1, or why it can't be read at all.
  int _PrepareReadScan();
  // `time`: what the drive's scan has taken before it was paused, in milliseconds; grows.
  eDIS_Result Read(uint64_t& time);

  uint64_t next() const { return next_; }  // the first sector not yet read
  const std::vector<DIS_ExecResult>& errors() const { return errors_; }

 private:
  uint64_t BlockLength() const { return run_.GetRangeEnd() / blocks_; }
  unsigned FirstBlock() const {
    const uint64_t length = BlockLength();
    return length == 0 ? blocks_ - 1 : std::min<uint64_t>(next_ / length, blocks_ - 1);
  }
  uint64_t EndOf(unsigned block) const {
    return block == blocks_ - 1 ? run_.GetRangeEnd() : (block + 1) * BlockLength();
  }

  bool ReadOn(uint64_t count, unsigned block, bool& isDamaged);
  bool _CheckErrRefinement(uint64_t count, unsigned block, bool& isDamaged);
  void Report(unsigned block, uint64_t time);

  ISILDevDMARead& reader_;
  const DIS_Run& run_;
  const unsigned blocks_;
  const Reports& reports_;

  const uint64_t sectorSize_ = reader_.GetSectorSize();
  uint64_t atOnce_ = std::max<uint64_t>(reader_.GetMaxXferLen() / sectorSize_, 1);  // sectors
  uint64_t next_ = run_.GetStartLBA();
  unsigned percent_ = 0;
  uint64_t estimate_ = 0;  // seconds for the whole
  std::vector<DIS_ExecResult> errors_;
};

int ReadScan::_PrepareReadScan() {
  for (uint64_t place = 0;;) {
    const int result = reader_.ExecDMARead(place, atOnce_, sectorSize_);
    const bool isFinal =
        result == SCAN_OK || result == SCAN_UNREACHABLE || result == SCAN_UNCORRECTABLE;
    if (isFinal || atOnce_ == 1) return result;
    if (run_.IsInterrupted()) return SCAN_OK;
    // A silent sector at the start is no reason for shorter reads.
    place = place == 0 ? FarFrom(0, reader_) : 0;
    if (place == 0) atOnce_ /= 2;
  }
}

eDIS_Result ReadScan::Read(uint64_t& time) {
  for (unsigned block = FirstBlock(); block < blocks_; ++block) {
    const uint64_t begun = GetTimeNowInMilliSeconds();
    bool isDamaged = !errors_.empty() && errors_.back().block == block;
    while (next_ < EndOf(block) && !run_.IsInterrupted()) {
      if (!ReadOn(std::min(atOnce_, EndOf(block) - next_), block, isDamaged)) return DIS_FAILED;
    }
    time += GetTimeNowInMilliSeconds() - begun;
    if (next_ >= EndOf(block)) {
      reports_.Block(block, isDamaged ? DIS_ExecResult::DAMAGED : DIS_ExecResult::SOUND);
      Report(block, time);
    }
    if (run_.IsInterrupted()) return run_.IsStopped() ? DIS_STOPPED : DIS_PAUSED;
  }
  reports_.EstimatedTime(estimate_);
  reports_.Progress(100);
  return DIS_COMPLETED;
}

// False: the drive no longer answers.
bool ReadScan::ReadOn(uint64_t count, unsigned block, bool& isDamaged) {
  const int result = reader_.ExecDMARead(next_, count, sectorSize_);
  if (result != SCAN_OK) return _CheckErrRefinement(count, block, isDamaged);
  next_ += count;
  return true;
}

// Goes on sector by sector, since one of the next `count` can't be read. `isDamaged` tells of these
// alone.
bool ReadScan::_CheckErrRefinement(uint64_t count, unsigned block, bool& isDamaged) {
  isDamaged = false;
  for (const uint64_t end = next_ + count; next_ < end && !run_.IsInterrupted(); ++next_) {
    const auto sector = AskForSector(reader_, next_, run_);
    if (sector == Sector::kUnknown) return run_.IsInterrupted();
    if (sector == Sector::kSound) continue;
    errors_.push_back({next_, block, DIS_ExecResult::DAMAGED});
    isDamaged = true;
  }
  return true;
}

void ReadScan::Report(unsigned block, uint64_t time) {
  constexpr uint64_t kReserve = 5;
  estimate_ = ConvertToSeconds(time / (block + 1) * blocks_);
  const unsigned percent = uint64_t{block} * 100 / blocks_;
  if (percent == percent_) return;
  percent_ = percent;
  reports_.EstimatedTime(estimate_ + kReserve);
  reports_.Progress(percent);
}

}  // namespace

Owned<ISILDevDMARead> DiagnosisManager::MakeReader(const ListedDrive& drive) const {
  auto reader = Make<ISILDevDMARead>(drive);
  if (!reader) {
    TP_LOG(kModule, Failure, L"Failed to create ZOR");
    return nullptr;
  }
  const int result = reader->ExecIdentifyDisk(drive.Index().PhyDrvNo());
  if (result == SCAN_OK) return reader;
  TP_LOG(kModule, Failure, L"Failed to execute Identify with err " << result);
  return nullptr;
}

int DiagnosisManager::ExecReadScan(DIS_Run& run, unsigned blocks) {
  return AtBoundary(kModule, __func__, DIS_FAILED, [&]() -> int {
    const uint64_t start = run.GetStartLBA(), end = run.GetRangeEnd();
    With(run.disk, [&](Findings& findings) {
      auto& errors = findings.readErrors;
      errors.erase(std::remove_if(errors.begin(), errors.end(),
                                  [&](const DIS_ExecResult& error) { return error.LBA >= start; }),
                   errors.end());
      if (start == 0) findings.scanTime = 0;
    });
    if (end == 0 || start > end || blocks == 0) return DIS_FAILED;

    const auto drive = Find(run.disk, "ExecReadScan");
    if (!drive) return DIS_FAILED;
    const auto reader = MakeReader(*drive);
    if (!reader) return DIS_FAILED;

    ReadScan scan(*reader, run, blocks, reports_,
                  With(run.disk, [](const Findings& findings) { return findings.readErrors; }));
    const int readable = scan._PrepareReadScan();
    if (readable == SCAN_UNCORRECTABLE) {
      TP_LOG_AS("ExecReadScan", kModule, Failure, L"Data contains an uncorrectable error");
    } else if (readable != SCAN_OK) {
      TP_LOG_AS("ExecReadScan", kModule, Failure,
                L"Failed to prepare read scan with err " << readable);
      return DIS_FAILED;
    }

    uint64_t time = With(run.disk, [](const Findings& findings) { return findings.scanTime; });
    const eDIS_Result result = scan.Read(time);
    if (result == DIS_FAILED) return result;
    With(run.disk, [&](Findings& findings) {
      findings.sectorSize = reader->GetSectorSize();
      findings.readErrors = scan.errors();
      if (result == DIS_PAUSED) findings.scanTime = time;
    });
    if (result == DIS_PAUSED) run.SetReadScanRange(end, scan.next());
    return result;
  });
}
