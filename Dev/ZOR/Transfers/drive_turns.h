// The turns at this transfer layer's drives (ZORCommon/drive_turn.h).

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommon/drive_turn.h"

// Waits until nobody else has the drive of this device path or disk node. Null, and logged: others
// keep it too long.
IDriveTurn* TakeTurnAt(const std::string& devicePath);
