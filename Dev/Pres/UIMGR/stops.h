// What must not be interrupted, what is told to stop, and whether the service may end.

#pragma once

class UIMgr;

class Stops {
 public:
  explicit Stops(UIMgr& manager) : manager_(manager) {}

  // False at once while a scan runs. When the application is being uninstalled, it may take 30 s.
  bool PrepareExit();
  // The service's word of a scan that has started or ended. Scans are counted where they run.
  void SetBlockingOperation(bool running);
  void SetUIBlockingOperation();
  void ClearUIBlockingOperation();
  void OnUILeft();
  void OnShutdown();

  // Each tells one feature to stop what it does: the benchmark, the diagnostic scan, the data
  // migration, the backup.
  void StopPB();
  void StopDIS();
  void StopDM();
  void StopBR();

  // The download of the application's installer, and a reset that hasn't reached its drive yet,
  // with its download.
  void StopFilefetcherIfRunning();

 private:
  void CancelRevert();
  bool IsScanning() const;
  void StopAllLongRunning();
  void StopDownloads(bool all);

  UIMgr& manager_;
};
