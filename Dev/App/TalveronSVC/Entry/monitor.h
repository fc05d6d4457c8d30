// What keeps the service running as a program: whether it may run at all, what it needs of the
// platform meanwhile, and how it ends.

#pragma once

#include <memory>
#include <optional>
#include <string>

#include "Dev/App/TalveronSVC/Devices/notification_controller.h"
#include "Dev/App/TalveronSVC/Devices/volume_monitor.h"
#include "Dev/App/TalveronSVC/talsvc.h"
#include "Dev/Foun/loop_thread.h"
#include "mac/run_loop.h"

// All operations belong to the main thread. 1 is success.
class ITalSVCMonitor {
 public:
  virtual ~ITalSVCMonitor() = default;
  virtual int Init() = 0;
  // Drives that come and go from now on are reported to the service as soon as it runs.
  virtual int RegisterDevNotification() = 0;
  // Returns when the service has ended.
  virtual int Run(std::shared_ptr<TalSVC> service) = 0;
  virtual bool IsAppAlreadyRunning() = 0;
};

class TalSVCMonitorMac : public ITalSVCMonitor {
 public:
  int Init() override;
  int RegisterDevNotification() override;
  int Run(std::shared_ptr<TalSVC> service) override;
  // True when another one runs for this user, or for somebody else from an installed application.
  bool IsAppAlreadyRunning() override;

 private:
  void CheckDeviceAttachDetach(_eDeviceNotificationType type, const std::string& deviceText);
  void HandleSVCGracefulExit();
  static void HandleTermination(const std::weak_ptr<TalSVC>& service);
  static void CreateShortcut();

  std::shared_ptr<TalveronSVCNotificationController> notificationController_;
  TalSVC* service_ = nullptr;  // while it runs
  std::optional<VolumeMonitor> volumes_;
  // Kept until the service is gone: without it another SIGUSR1 would cut its end short.
  mac::CFRunLoopSourceRef exit_;
  // The main thread may be waiting for a drive.
  LoopThread terminations_;
};

// The service with its monitor, which outlives it.
class TalSVCInterface {
 public:
  explicit TalSVCInterface(std::unique_ptr<ITalSVCMonitor> monitor)
      : monitor_(std::move(monitor)), service_(std::make_shared<TalSVC>()) {}

  int Init() { return monitor_->IsAppAlreadyRunning() ? 0 : monitor_->Init(); }
  int RegisterDevNotification() { return monitor_->RegisterDevNotification(); }
  int Run() { return monitor_->Run(service_); }

 private:
  std::unique_ptr<ITalSVCMonitor> monitor_;
  std::shared_ptr<TalSVC> service_;
};
