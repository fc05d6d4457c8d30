// What the bridge does on this Mac, without JavaScript: messages to and from the service, and the
// service's own life.
//
// Its log is the bridge's (ui_log.h). Any thread may call, but where a line says otherwise.

#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <thread>

#include "Dev/Pres/TalSVCLib/message.h"
#include "mac/message_port.h"

class UIBRIDGEImpl {
 public:
  ~UIBRIDGEImpl() { StopUIServer(); }

  // Messages.

  // Sends one request, and waits for the receipt. `reply` becomes its text; empty: there is none.
  Sent SendCMDDataToSVC(const std::string& port, const std::string& request, std::string& reply);

  // Serves a port; `heard` gets each message, one at a time, on a thread of the server. False: the
  // name is taken. Both on the JavaScript thread.
  bool StartUIServer(const std::string& port, std::function<void(const std::string&)> heard);
  // When it returns, nothing more is heard. Ends the monitor, too.
  void StopUIServer();

  // The service's life.

  // Restarts it, which takes two seconds or more. True: it is there afterwards.
  bool StartSVCService();
  void ForceKillService();
  bool CheckIsServiceRunning();         // for this user
  bool CheckIsSVCRunningInOtherUser();  // from the installed application
  bool CheckSVCPipeReadyToProcess(const std::string& port);

  // The monitor watches the process that took the last registration. False: one runs already. After
  // true, StartSVCMonitor has to follow.
  bool ClaimMonitor() { return !monitorRunning_.exchange(true); }
  // Returns when there is nothing to watch, or no longer. `running` is called when there is. True:
  // the service has died.
  bool StartSVCMonitor(const std::function<void()>& running);
  bool IsMonitorRunning() const { return monitorRunning_; }
  // Ends it, and all that start before the port is served again.
  void StopSVCMonitor() { stopMonitor_ = true; }
  void AwaitMonitorEnd();

  // Others.

  bool GetTalveronTaskStatus();  // false: the application's login item is disabled
  bool PingDevice(std::uint32_t disk);
  bool PingDeviceWithPath(const std::string& device);

  // The process is about to end: all that waits comes to its end soon.
  void Hurry();

 private:
  bool Watch(const std::function<void()>& running);

  mac::CFMessagePortRef port_;
  mac::CFRunLoopSourceRef stopServer_;
  std::thread server_;

  std::atomic<std::int64_t> service_ = -1;  // its process, as last seen; -1: never
  std::atomic<bool> monitorRunning_ = false;
  std::atomic<bool> stopMonitor_ = false;
  std::atomic<bool> hurry_ = false;
};
