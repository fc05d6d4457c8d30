// Updates of the drive acceleration's module, the service's side. The module can only be replaced
// while the acceleration is off, so an update that the user asks for has two steps: download, then,
// when the performance optimisation has answered that it is off, install.
//
// All operations but `Ask` wait for the server or for files: call them after the first scan, on one
// thread, and `CheckAndUpdate` on another.

#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include "Dev/Pres/UIMGR/ui_manager.h"
#include "mac/clock.h"

class VardenUpdates {
 public:
  // How an update that the user asked for has ended; `error` is the user interface's own code.
  using Report = std::function<void(bool done, unsigned error)>;

  explicit VardenUpdates(Report report) : report_(std::move(report)) {}

  // The user asks for an update; any thread. False: one is under way, and its result is his, too.
  bool Ask();
  void VardenUpdateThread(IUIManager& uiManager);
  // The answer of the performance optimisation, a JSON text.
  void OnDisabled(IUIManager& uiManager, const std::string& answer);

  // For the performance optimisation itself, which goes on when this has ended. Nobody else hears
  // of it. Leaves the module to an update that the user has asked for.
  void CheckAndUpdate(IUIManager& uiManager, const std::string& serialNumber);

 private:
  bool IsUnderWay() const;  // with the mutex locked
  void Download(IUIManager& uiManager);
  void GiveUp(INotifyUIM& module);
  void Tell(bool done, unsigned error);

  const Report report_;
  std::mutex mutex_;
  // Until when the one that is under way may have its result. The optimisation may owe its answer.
  std::optional<mac::Deadline> underWay_;
  std::string serialNumber_;     // the drive of the last update,
  std::string previousVersion_;  // and the module that it had
};
