// How far a run is, and why it ends early. Shared by all its threads.

#pragma once

#include <atomic>
#include <functional>
#include <mutex>

#include "Dev/App/BR/BRC/br_feat_msg.h"

class RunProgress {
 public:
  // `announce` sends the user interfaces a progress answer. Each percentage is told once, in order.
  RunProgress(std::atomic<bool>& stop, std::function<void(const BRFeatMsg&)> announce)
      : stop_(stop), announce_(std::move(announce)) {}

  void Expect(uint64_t files, uint64_t bytes);  // adds them
  void Copied(size_t bytes);                    // a piece of a file
  void FileCopied() { ++copiedFiles_; }
  // Whatever was to be copied and isn't: a file, a folder that can't be read, a whole volume. Also
  // what couldn't be stored about the backup.
  void FileLeftOut(uint64_t count = 1) { leftOutFiles_ += count; }
  void Finish();  // announces 100 percent

  // Ends the run, for the reason that comes first.
  void End(BRFeatMsg::Error reason);
  bool IsEnded() const { return stop_; }
  // kStopped when the user has ended it.
  BRFeatMsg::Error Reason() const { return reason_ ? reason_.load() : BRFeatMsg::kStopped; }

  const std::atomic<bool>& stop() const { return stop_; }
  uint64_t leftOutFiles() const { return leftOutFiles_; }

 private:
  unsigned Reached() const;
  void Announce(int percent, uint64_t files);

  std::atomic<bool>& stop_;
  const std::function<void(const BRFeatMsg&)> announce_;
  std::atomic<uint64_t> totalFiles_{0}, totalBytes_{0};
  std::atomic<uint64_t> copiedFiles_{0}, leftOutFiles_{0}, copiedBytes_{0};
  std::mutex telling_;  // nobody waits for it
  std::atomic<unsigned> percent_{0};
  std::atomic<BRFeatMsg::Error> reason_{BRFeatMsg::kDone};
};
