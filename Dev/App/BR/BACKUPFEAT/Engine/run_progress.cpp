#include "Dev/App/BR/BACKUPFEAT/Engine/run_progress.h"

#include <algorithm>

void RunProgress::Expect(uint64_t files, uint64_t bytes) {
  totalFiles_ += files;
  totalBytes_ += bytes;
}

void RunProgress::Copied(size_t bytes) {
  const uint64_t copied = copiedBytes_ += bytes;
  if (totalBytes_ == 0) return;
  // 100 is for the end of the run. Files may have grown meanwhile.
  const auto reached = static_cast<unsigned>(std::min<uint64_t>(copied * 100 / totalBytes_, 99));
  for (unsigned told = percent_; told < reached;) {
    if (!percent_.compare_exchange_weak(told, told + 1)) continue;
    Announce(static_cast<int>(++told), copiedFiles_);
  }
}

void RunProgress::Finish() { Announce(100, totalFiles_); }

void RunProgress::Announce(int percent, uint64_t files) {
  BRFeatMsg answer(BRFeatMsg::BR_RESP_PROGRESS);
  answer.progress = percent;
  answer.copiedFilesCount = files;
  answer.totalFilesCount = totalFiles_;
  announce_(answer);
}

void RunProgress::End(BRFeatMsg::Error reason) {
  BRFeatMsg::Error none = BRFeatMsg::kDone;
  reason_.compare_exchange_strong(none, reason);
  stop_ = true;
}
