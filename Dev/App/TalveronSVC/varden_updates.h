// Updates of the drive acceleration's module, the service's side. The module can only be replaced
// while the acceleration is off, so an update that the user asks for has two steps: download, then,
// when the performance optimisation has answered that it is off, install.
//
// All operations wait for the server or for files: call them on one thread, after the first scan.

#pragma once

#include <functional>
#include <string>

#include "Dev/Pres/UIMGR/ui_manager.h"

class VardenUpdates {
 public:
  // How an update that the user asked for has ended; `error` is the user interface's own code.
  using Report = std::function<void(bool done, unsigned error)>;

  explicit VardenUpdates(Report report) : report_(std::move(report)) {}

  void VardenUpdateThread(IUIManager& uiManager);
  // The answer of the performance optimisation, a JSON text.
  void OnDisabled(IUIManager& uiManager, const std::string& answer);

  // For the performance optimisation itself, which goes on when this has ended. Nobody else hears
  // of it.
  static void CheckAndUpdate(IUIManager& uiManager, const std::string& serialNumber);

 private:
  void GiveUp(INotifyUIM& module);

  const Report report_;
  std::string serialNumber_;     // the drive of the last update,
  std::string previousVersion_;  // and the module that it had
};
