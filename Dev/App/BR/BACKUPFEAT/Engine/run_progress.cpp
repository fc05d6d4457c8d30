#include "Dev/App/BR/BACKUPFEAT/Engine/run_progress.h"

#include <algorithm>

void RunProgress::Expect(uint64_t files, uint64_t bytes) {
  totalFiles_ += files;
  totalBytes_ += bytes;
}

// One thread tells at a time. The others go on copying, and it then tells what they have reached.
void RunProgress::Copied(size_t bytes) {
  copiedBytes_ += bytes;
  while (percent_ < Reached()) {
    const std::unique_lock turn(telling_, std::try_to_lock);
    if (!turn) return;
    if (percent_ < Reached()) Announce(static_cast<int>(++percent_), copiedFiles_);
  }
}

unsigned RunProgress::Reached() const {
  if (totalBytes_ == 0) return 0;
  // 100 is for the end of the run. Files may have grown meanwhile.
  return static_cast<unsigned>(std::min<uint64_t>(copiedBytes_ * 100 / totalBytes_, 99));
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
