// Drives that have proved that they are genuine, so that they needn't at every scan. Each is kept
// with its firmware revision: after an update it proves it anew.

#pragma once

#include <string>

bool IsRecordedAsGenuine(const std::string& serialNumber, const std::string& firmwareRevision);

// Until the process ends also when it can't be stored, which is logged. A file that can't be read
// is replaced: its drives prove themselves once more.
void RecordAsGenuine(const std::string& serialNumber, const std::string& firmwareRevision);
