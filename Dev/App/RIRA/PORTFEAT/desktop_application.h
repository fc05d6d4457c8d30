// The desktop application, which asks the owner of a drive for its password.

#pragma once

#include <string>

#include "Dev/CPL/manager.h"

bool IsRunningTalUI(const ICPLManager& platform);

// Starts it with this one argument, and doesn't wait for it: it may stay open for days.
void StartTalUI(const std::string& argument);
