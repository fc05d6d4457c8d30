#include "Dev/App/BR/BACKUPFEAT/Engine/record_writer.h"

#include <iterator>

#include "Dev/Foun/boundary.h"
#include "mac/clock.h"

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";
// A batch is written each second, or as soon as there is enough for one.
constexpr std::chrono::seconds kBetweenBatches{1};
constexpr size_t kEnough = 5000;

}  // namespace

RecordWriter::~RecordWriter() {
  {
    std::lock_guard lock(mutex_);
    ending_ = true;
  }
  changed_.notify_all();
  thread_.join();
}

void RecordWriter::Add(FileChange record) {
  std::lock_guard lock(mutex_);
  copiedRecords_.push_back(std::move(record));
  if (copiedRecords_.size() == kEnough) changed_.notify_all();
}

void RecordWriter::DBFlushThread() {
  AtBoundary(kModule, __func__, [&] {
    database_.Init();
    std::vector<FileChange> batch;
    for (bool isLast = false; !isLast;) {
      {
        std::unique_lock lock(mutex_);
        mac::WaitFor(changed_, lock, kBetweenBatches,
                     [&] { return ending_ || copiedRecords_.size() >= kEnough; });
        isLast = ending_;
        std::move(copiedRecords_.begin(), copiedRecords_.end(), std::back_inserter(batch));
        copiedRecords_.clear();
      }
      // What another connection keeps from being written goes with the next batch.
      if (batch.empty() || database_.AddOrUpdateRecords(batch)) {
        batch.clear();
      } else {
        TP_LOG_AS("DBFlushThread", kModule, Failure, "Failed to write batch to DB");
      }
    }
  });
}
