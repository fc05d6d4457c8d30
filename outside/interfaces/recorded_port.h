// What both user interfaces do: they note how they were started and every message that they get, so
// that a test can look it up.

#pragma once

#include <string>

#include "mac/message_port.h"

// Null when the name is taken. `kind` is that of the records.
mac::CFMessagePortRef RecordedPort(const std::string& name, const std::string& kind,
                                   mac::CFMessagePortCallBack answer);

void RecordStart(const std::string& kind, int count, char** arguments);
