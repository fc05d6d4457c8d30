// Drives that have proved that they are genuine, so that they needn't at every scan. Each is kept
// with its firmware revision: after an update it proves it anew.

#pragma once

#include <string>

bool IsRecordedAsGenuine(const std::string& serialNumber, const std::string& firmwareRevision);

// A failure is logged, and leaves the records as they were.
void RecordAsGenuine(const std::string& serialNumber, const std::string& firmwareRevision);
