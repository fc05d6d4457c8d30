// The dashboard's performance monitor, which has the history open while it runs.
//
// The dashboard is told to stop or start it, and says so when it has. Several may want it to rest
// at the same time: each pause makes sure that it rests, and only the last resume starts it.

#pragma once

#include <condition_variable>
#include <mutex>

class FeatureMessages;

class PerfMonitor {
 public:
  explicit PerfMonitor(FeatureMessages& messages) : messages_(messages) {}

  // Both wait up to 10 s for the dashboard. False: it may still run. Each pause needs a resume.
  bool Pause();
  void Resume();

  void OnPerfMonStopped() { Answer(kStopped); }
  void OnPerfMonStarted() { Answer(kRunning); }

  bool RemovePerfHistory();

 private:
  enum State { kUnknown, kRunning, kStopped };

  void Tell(std::unique_lock<std::mutex>&);
  void Answer(State);

  FeatureMessages& messages_;
  std::mutex perfMonMut_;  // guards what follows; not held while the dashboard is told
  std::condition_variable answered_;
  int pauses_ = 0;
  State state_ = kUnknown;   // as the dashboard said last
  State wanted_ = kRunning;  // as it was told last
  bool telling_ = false;
};

// Keeps it at rest, as far as it obeys.
class PerfMonPause {
 public:
  explicit PerfMonPause(PerfMonitor& monitor) : monitor_(monitor) { monitor_.Pause(); }
  ~PerfMonPause() { monitor_.Resume(); }
  PerfMonPause(const PerfMonPause&) = delete;
  PerfMonPause& operator=(const PerfMonPause&) = delete;

 private:
  PerfMonitor& monitor_;
};
