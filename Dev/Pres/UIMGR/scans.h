// The initialisation with the first scan, and rescans.

#pragma once

#include <thread>

class UIMgr;

class Scans {
 public:
  explicit Scans(UIMgr& manager) : manager_(manager) {}

  void Init();  // both return at once
  void Refresh();
  void End();  // waits for the scans that were asked for

 private:
  void _InitThread();
  void _NotifyBlockingOperationCompleted(unsigned operation);

  UIMgr& manager_;
  std::thread initThread_;
};
