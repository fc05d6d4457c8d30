// What users have started: one operation works at a time, on the worker's thread, and ends with a
// message that says what became of it.

#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "Dev/App/DIS/DISC/dis_feat_msg.h"
#include "Dev/BL/DIAGLOGIC/diagnosis.h"
#include "Dev/Foun/job_queue.h"

// From the user's command to the last message.
struct Operation : DIS_Run {
  Operation(unsigned disk, DISFeatMsg::eResponse response, DISFeatMsg::eScan scan)
      : DIS_Run(disk), scan(scan), last(response) {
    last.scanType = scan;
    last.diskIndex = disk;
  }

  bool IsSelfTest() const {
    return scan == DISFeatMsg::kShortSelfTest || scan == DISFeatMsg::kExtendedSelfTest;
  }

  const DISFeatMsg::eScan scan;
  bool canPause = false;
  bool fromStart = true;  // of a full scan: it doesn't go on where the last one was paused
  std::wstring volume;    // of a short scan, such as "disk4s1"

  DISFeatMsg last;  // the worker's own, once it has begun

  std::atomic<bool> isOver = false;
};

// Used by the thread of the plug-in's commands, but for `Running`.
class Operations {
 public:
  // `tell` gets the last messages.
  Operations(const wchar_t* module, std::function<void(const DISFeatMsg&)> tell)
      : module_(module), tell_(std::move(tell)), worker_(module) {}

  // Whether the one before has ended, or been told to end.
  bool CanStart() const;
  // Returns at once. `work` begins when the one before has ended, and completes the last message.
  void Start(std::shared_ptr<Operation> operation, std::function<void(Operation&)> work);

  Operation* Latest() const { return all_.empty() ? nullptr : all_.back().get(); }
  bool IsAtWork(unsigned disk) const;
  bool IsAtRest() const;  // none works or waits

  // The kind of the one that works now, for its thread.
  DISFeatMsg::eScan Running() const { return running_; }

  // Waits for the end of the one that works.
  void Close() { worker_.Close(); }

 private:
  const wchar_t* const module_;
  const std::function<void(const DISFeatMsg&)> tell_;
  std::vector<std::shared_ptr<Operation>> all_;  // that aren't over, and the latest
  std::atomic<DISFeatMsg::eScan> running_ = DISFeatMsg::kNoScan;
  JobQueue worker_;
};
