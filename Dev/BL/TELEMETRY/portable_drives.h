// The file that remembers the maker's portable drives: those that were attached since the last
// report, with what was known of them then. Any thread may call.

#pragma once

#include <json/json.h>

#include <cstdint>
#include <vector>

// Records of drives (drive_records.h).
using DriveRecords = std::vector<Json::Value>;

// These, and the drives that the file remembers beside them. Drives are told by family and serial
// number.
DriveRecords WithRememberedDrives(DriveRecords records);

// One array, in which the SATA family comes first; null for no records.
Json::Value InArray(DriveRecords records);

// Remembers these as well, or anew. False: the file stays as it was.
bool RememberPortableDrives(DriveRecords attached);

// Forgets what a report has told: the drives that were seen before it began, except for those that
// were attached then.
bool ForgetPortableDrivesBefore(int64_t report, DriveRecords attached);
