// The last good answer to the system report, kept for the time without a server.

#pragma once

#include <functional>
#include <string>

// As it came. A failure leaves the one before, and is logged.
void WriteConfigFile(const std::string& answer);

// Gives it to `parse`, and what that says. False when there is none, or none that can be read. One
// that is damaged, or was written under another key, is deleted.
bool ReadConfigFile(const std::function<bool(const std::string&)>& parse);
