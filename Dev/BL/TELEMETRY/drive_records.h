// A drive in the SMART report, which is also the form in which portable ones are remembered: a JSON
// object that always has all of its family's members.

#pragma once

#include <json/json.h>

// Fresh records: nothing is known yet. Only those of the SATA family have the member "SATAMode".
Json::Value FITSataDiskInfo();
Json::Value FITNvmeDiskInfo();

inline bool IsOfSataFamily(const Json::Value& record) { return record.isMember("SATAMode"); }

// The record that was stored as this object: what it lacks is empty, false or 0. Throws
// Json::Exception when a value can't be what it shall be.
Json::Value StoredRecord(const Json::Value& stored);
