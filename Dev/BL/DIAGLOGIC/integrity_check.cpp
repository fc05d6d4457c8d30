// The integrity check: a file of one gigabyte is written and read back, and a digest of each of its
// blocks is compared. Blocks that have changed can be written again.

#include <algorithm>
#include <cerrno>

#include "Dev/BL/DIAGLOGIC/checked_file.h"
#include "Dev/BL/DIAGLOGIC/diagnosis_manager.h"
#include "Dev/BL/DIAGLOGIC/recovery.h"
#include "Dev/Foun/boundary.h"
#include "mac/clock.h"

namespace {

// How the file is divided. What is left over belongs to the last block.
class Blocks {
 public:
  explicit Blocks(unsigned count) : count_(count) {}

  // Rounded down. With 1000 blocks it is 1073741 bytes, and `Rest` gives 824 for block 999 and 0
  // for the others. That block starts at 1072667259, and length and rest together bring it to the
  // file's end at 1073741824.
  uint64_t Length() const { return kFile / count_; }
  uint64_t Rest(unsigned block) const { return block + 1 == count_ ? kFile % count_ : 0; }
  uint64_t Offset(unsigned block) const { return block * Length(); }

 private:
  static constexpr uint64_t kFile = 1 << 30;
  const unsigned count_;
};

// The values are reckoned with: in `Pass`, `half_` shifts the count of blocks and the percentage
// by one whole half when reading.
enum Half : unsigned { kWriting = 0, kReading = 1 };

// One half of a check. `time` is what the check has taken so far, in milliseconds.
class Pass {
 public:
  Pass(Half half, const DIS_Run& run, const ListedDrive& drive, unsigned blocks, uint64_t& time,
       const Reports& reports)
      : half_(half), run_(run), drive_(drive), blocks_(blocks), time_(time), reports_(reports) {}

  // `handle` takes the blocks one after another, and gives their states; none after a failure.
  template <class Handle>
  eDIS_Result Execute(Handle handle) {
    // Stop and drive are asked before each block, so after a stop at most the block in hand is
    // finished. The sleep lies within the measured time, so the estimate allows for it. A block
    // that fails adds no time and isn't reported.
    for (unsigned block = 0; block < blocks_; ++block) {
      const uint64_t begun = GetTimeNowInMilliSeconds();
      mac::Sleep(std::chrono::milliseconds(2));
      if (run_.IsStopped()) return DIS_STOPPED;
      if (!drive_.IsStillThere()) return DIS_FAILED;
      const std::optional<DIS_ExecResult::eState> state = handle(block);
      if (!state) return DIS_FAILED;
      time_ += GetTimeNowInMilliSeconds() - begun;
      reports_.Block(block, *state);
      Report(block);
    }
    return DIS_COMPLETED;
  }

  // For both halves, in seconds.
  uint64_t Estimate(unsigned block) const {
    // The mean per block so far, times the blocks of both halves. With 100 blocks and 2000 ms
    // after block 9 of the writing: 2000 / 10 * 2 * 100 = 40000 ms, so 40 seconds. In the reading
    // half the 100 written blocks count too, since `time_` includes them.
    return ConvertToSeconds(time_ / (half_ * blocks_ + block + 1) * 2 * blocks_);
  }

 private:
  void Report(unsigned block) {
    constexpr unsigned kReports = 50, kReserve = 5;
    // With 1000 blocks each 20th one reports, which makes 50 reports. With fewer than 100 each
    // block does.
    if (block % std::max(blocks_ / kReports, 1u) != 0) return;
    reports_.EstimatedTime(Estimate(block) + kReserve);
    // Writing gives 0 to 49 and reading 50 to 99; 100 is left to `ReadFileAndCheck`. The cap is
    // needed when the division leaves a rest: 120 blocks report at every second one, 60 times, and
    // the last ten stay at 49 or 99.
    reports_.Progress(half_ * kReports + std::min(reported_++, kReports - 1));
  }

  const Half half_;
  const DIS_Run& run_;
  const ListedDrive& drive_;
  const unsigned blocks_;
  // Belongs to the caller's `Check`, which carries it from the writing half to the reading half.
  uint64_t& time_;
  const Reports& reports_;
  unsigned reported_ = 0;
};

// Whether the drive gives back what was written. False also for sectors that can't be read; none
// when the file has gone with its volume, whose reads fail in the same way.
std::optional<bool> IsUnchanged(CheckedFile& file, const std::string& path, uint64_t offset,
                                uint64_t length, const Digest& written) {
  std::optional<CheckedFile> anew;
  // At most two rounds: through the given file, then, after EIO, through one opened anew. If the
  // path no longer opens, the loop ends and the answer is none.
  for (CheckedFile* from = &file; *from; from = &anew.emplace(path)) {
    DigestMaker read;
    // Otherwise an EIO left from an earlier call could make a short file look like a damaged one.
    errno = 0;  // the file's end sets none
    if (from->Read(offset, length, read)) return read.Finish() == written;
    if (errno != EIO) return std::nullopt;
    // The path could just be opened again, so the file is still there, and the second EIO is put
    // down to the sectors.
    if (anew) return false;
  }
  return std::nullopt;
}

}  // namespace

int DiagnosisManager::WriteFileAndCheck(DIS_Run& run, unsigned blocks, const std::string& path) {
  return AtBoundary(kModule, __func__, DIS_FAILED, [&]() -> int {
    // Comes before all that can fail, so that after a failed or stopped writing no older digests
    // are left for `ReadFileAndCheck`.
    With(run.disk, [](Findings& findings) { findings.check = {}; });
    const auto drive = Find(run.disk, "WriteFileAndCheck");
    if (!drive) return DIS_FAILED;
    CheckedFile file(path);
    if (!file) {
      TP_LOG_AS("WriteFileAndCheck", kModule, Failure, L"Failed to open file");
      return DIS_FAILED;
    }

    const Blocks layout(blocks);
    Check check;
    const eDIS_Result result =
        Pass(kWriting, run, *drive, blocks, check.time, reports_)
            .Execute([&](unsigned block) -> std::optional<DIS_ExecResult::eState> {
              const uint64_t offset = layout.Offset(block), length = layout.Length();
              DigestMaker digest;
              // One digest runs over both pieces, because the reading half takes length and rest
              // as a single piece. The second is empty for all but the last block.
              if (!file.Fill(offset, length, digest) ||
                  !file.Fill(offset + length, layout.Rest(block), digest)) {
                return std::nullopt;
              }
              // Now and then, or a slow drive would be waited for at the end.
              const bool isDue = block % 32 == 31 || block + 1 == blocks;
              if (isDue && !file.WriteOut()) return std::nullopt;
              // Blocks come in order, so the digest's index is the block's number.
              check.written.push_back(digest.Finish());
              return DIS_ExecResult::WRITTEN;
            });
    // An incomplete check is dropped with the local variable. A complete one takes its time along,
    // from which the reading half goes on counting.
    if (result == DIS_COMPLETED) {
      With(run.disk, [&](Findings& findings) { findings.check = std::move(check); });
    }
    return result;
  });
}

int DiagnosisManager::ReadFileAndCheck(DIS_Run& run, unsigned blocks, const std::string& path) {
  return AtBoundary(kModule, __func__, DIS_FAILED, [&]() -> int {
    // Taken out, so the digests serve for one reading; another needs a new writing first. It also
    // lets the long reading go on without the mutex.
    Check check = With(run.disk, [](Findings& f) { return std::exchange(f.check, {}); });
    const auto drive = Find(run.disk, "ReadFileAndCheck");
    // The count has to be that of the writing: with another one the digests would belong to other
    // ranges. Missing digests are refused here too.
    if (!drive || check.written.size() != blocks) return DIS_FAILED;
    CheckedFile file(path);
    if (!file) {
      TP_LOG_AS("ReadFileAndCheck", kModule, Failure, L"Failed to open file");
      return DIS_FAILED;
    }

    const Blocks layout(blocks);
    Pass pass(kReading, run, *drive, blocks, check.time, reports_);
    const eDIS_Result result =
        pass.Execute([&](unsigned block) -> std::optional<DIS_ExecResult::eState> {
          const uint64_t length = layout.Length() + layout.Rest(block);
          const auto isSame =
              IsUnchanged(file, path, layout.Offset(block), length, check.written[block]);
          if (!isSame) return std::nullopt;
          if (*isSame) return DIS_ExecResult::SOUND;
          TP_LOG_AS("ReadFileAndCheck", kModule, Failure,
                    L"Integrity check error : data has been changed");
          // A damaged block doesn't end the pass. The blocks after it are still compared, and the
          // result is DIS_COMPLETED all the same; only the list of errors tells of the damage.
          check.errors.push_back({0, block, DIS_ExecResult::DAMAGED});
          return DIS_ExecResult::DAMAGED;
        });
    if (result != DIS_COMPLETED) return result;

    With(run.disk, [&](Findings& findings) { findings.check.errors = std::move(check.errors); });
    // With the last block the divisor equals the factor, so this is the time really taken, but for
    // rounding, and without the reserve.
    reports_.EstimatedTime(pass.Estimate(blocks - 1));
    reports_.Progress(100);
    return DIS_COMPLETED;
  });
}

int DiagnosisManager::RecovIntegrityCheckErr(DIS_Run& run, unsigned blocks,
                                             const std::string& path) {
  return AtBoundary(kModule, __func__, DIS_FAILED, [&]() -> int {
    // A copy, since the mutex can't be held while blocks are written. With no errors the file
    // isn't even opened.
    auto errors = With(run.disk, [](const Findings& findings) { return findings.check.errors; });
    if (errors.empty()) return DIS_COMPLETED;
    const auto drive = Find(run.disk, "RecovIntegrityCheckErr");
    if (!drive) return DIS_FAILED;
    CheckedFile file(path);
    if (!file) {
      TP_LOG_AS("RecovIntegrityCheckErr", kModule, Failure, L"Failed to open file");
      return DIS_FAILED;
    }

    const Blocks layout(blocks);
    const eDIS_Result result = CureAll(errors, [&](const DIS_ExecResult& error) {
      if (run.IsStopped()) return DIS_STOPPED;
      if (!drive->IsStillThere()) return DIS_FAILED;
      // An error holds only its block's number, so `blocks` has to be the same as in the check
      // that found it.
      const uint64_t offset = layout.Offset(error.block);
      const uint64_t length = layout.Length() + layout.Rest(error.block);
      DigestMaker written;
      // The block gets new contents and a digest of its own; that of the check is no longer
      // needed. `WriteOut` comes before the reading back, which is to judge what the drive holds.
      if (!file.Fill(offset, length, written) || !file.WriteOut()) return DIS_FAILED;
      const auto isSame = IsUnchanged(file, path, offset, length, written.Finish());
      if (!isSame) return DIS_FAILED;
      if (*isSame) return DIS_COMPLETED;
      TP_LOG_AS("RecovIntegrityCheckErr", kModule, Failure,
                L"Integrity Check error recovery failed. (" << offset << L")");
      // Lets `CureAll` go on with the next block, whereas DIS_FAILED would end the recovery.
      return DIS_NOT_CURED;
    });
    // Also after a stop or a failure, so that blocks cured until then aren't written again next
    // time.
    With(run.disk, [&](Findings& findings) { findings.check.errors = std::move(errors); });
    return result;
  });
}
