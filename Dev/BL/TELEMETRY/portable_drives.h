// The file that remembers the maker's portable drives: those that were attached since the last
// report, with what was known of them then. Any thread may call.

#pragma once

#include <json/json.h>

#include <vector>

// Records of drives (drive_records.h).
using DriveRecords = std::vector<Json::Value>;

DriveRecords RememberedDrives();

// These, and those of the others that aren't among them. Drives are told by family and serial
// number.
DriveRecords WithMissing(DriveRecords records, const DriveRecords& others);

// One array, in which the SATA family comes first; null for no records.
Json::Value InArray(DriveRecords records);

// Remembers these as well, or anew. False: the file stays as it was.
bool RememberPortableDrives(DriveRecords attached);

// Forgets the records that a report has told, except for the drives that were attached then. What
// has been remembered meanwhile stays.
bool ForgetPortableDrives(const DriveRecords& told, const DriveRecords& attached);
