// Jobs that follow each other on one thread, whoever asks for them.

#pragma once

#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>

class JobQueue {
 public:
  // `module` is the library's word in the log.
  explicit JobQueue(const wchar_t* module) : module_(module) {}
  ~JobQueue() { End(); }

  // Returns at once. The job runs after those that were asked for before. What it throws is logged.
  void Start(std::function<void()> job);

  // Waits for the job that runs. Those that wait behind it are dropped.
  void End();
  // Drops those that wait, and all later ones. Waits for nothing.
  void Refuse();
  // Both.
  void Close();

 private:
  void Run();

  const wchar_t* const module_;
  std::mutex mutex_;
  std::deque<std::function<void()>> waiting_;
  bool running_ = false;  // the thread will still look at `waiting_`
  bool closed_ = false;
  std::thread thread_;
};

// Queues of which none waits for another. Each is made when its name is first used.
class JobQueues {
 public:
  explicit JobQueues(const wchar_t* module) : module_(module) {}
  ~JobQueues() { Close(); }

  void Start(const std::string& queue, std::function<void()> job);
  // Waits for the jobs that run, all together. All others are dropped, also later ones.
  void Close();

 private:
  const wchar_t* const module_;
  std::mutex mutex_;
  std::map<std::string, JobQueue> queues_;
  bool closed_ = false;
};
