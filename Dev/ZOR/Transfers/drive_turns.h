// The turns at this transfer layer's drives (ZORCommon/drive_turn.h).

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommon/drive_turn.h"

// Waits until nobody else has the drive of this device path or disk node. Null, and logged: others
// keep it too long.
IDriveTurn* TakeTurnAt(const std::string& devicePath);

// A command of this thread, which may have the drive. One that may take longer than others wait
// for their turn keeps them waiting until it has ended.
class CommandInTurn {
 public:
  explicit CommandInTurn(unsigned timeout);  // seconds
  ~CommandInTurn();
  CommandInTurn(const CommandInTurn&) = delete;
  CommandInTurn& operator=(const CommandInTurn&) = delete;

 private:
  const bool isSlow_;
};
