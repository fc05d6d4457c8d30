#include "Dev/BL/TELEMETRY/portable_drives.h"

#include <algorithm>
#include <mutex>
#include <string>

#include "Dev/BL/TELEMETRY/drive_records.h"
#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/whole_file.h"

namespace {

constexpr wchar_t kModule[] = L"TELEMETRY";
constexpr wchar_t kFile[] = L"/FITPSSD";

std::mutex fileIsUsed;

Json::Value ReadRIRAAllDiskInfoInFile() {
  const auto file = ProductFile(kFile);
  const auto text = ReadWholeFile(file);
  if (!text) {
    TP_LOG(kModule, Failure,
           L"Failed to Read FIT RIRA All Disk Info File:" << tp_strutils::UTF8ToWide(file));
    TP_LOG(kModule, Failure, L"Load RIRA All Disk Info Fail.");
    return {};
  }
  if (text->empty()) return {};
  const auto document = ParseJson(*text);
  if (!document) {
    TP_LOG(kModule, Failure, L"Fail to Parse FIT RIRA All Disk Info to Json");
    TP_LOG(kModule, Failure, L"Load RIRA All Disk Info Fail.");
  }
  return document.value_or(Json::Value());
}

// What is no record is passed over: the others are still good.
DriveRecords LoadRIRAAllDiskInfoInFile() {
  DriveRecords records;
  for (const Json::Value& stored : ReadRIRAAllDiskInfoInFile()) {
    if (!stored.isObject()) continue;
    try {
      records.push_back(StoredRecord(stored));
    } catch (const Json::Exception& e) {
      TP_LOG(kModule, Failure, L"Unexpected std exception, what: " << e.what());
    }
  }
  return records;
}

bool SaveRIRAAllDiskInfoInFile(DriveRecords records) {
  const Json::Value document = InArray(std::move(records));
  if (ReplaceFile(ProductFile(kFile), document.empty() ? "[]" : JsonText(document))) return true;
  TP_LOG(kModule, Failure, L"Write RIRA All Disk Info In File Fail.");
  TP_LOG(kModule, Failure, L"Save RIRA All Disk Info In File Fail.");
  return false;
}

bool IsSameDrive(const Json::Value& one, const Json::Value& other) {
  return IsOfSataFamily(one) == IsOfSataFamily(other) &&
         one["SerialNumber"] == other["SerialNumber"];
}

}  // namespace

DriveRecords RememberedDrives() {
  const std::lock_guard lock(fileIsUsed);
  return LoadRIRAAllDiskInfoInFile();
}

DriveRecords WithMissing(DriveRecords records, const DriveRecords& others) {
  for (const Json::Value& other : others) {
    const bool isThere = std::any_of(records.begin(), records.end(), [&](const Json::Value& one) {
      return IsSameDrive(one, other);
    });
    if (!isThere) records.push_back(other);
  }
  return records;
}

Json::Value InArray(DriveRecords records) {
  std::stable_partition(records.begin(), records.end(), IsOfSataFamily);
  Json::Value array;
  for (Json::Value& record : records) array.append(std::move(record));
  return array;
}

bool RememberPortableDrives(DriveRecords attached) {
  const std::lock_guard lock(fileIsUsed);
  return SaveRIRAAllDiskInfoInFile(WithMissing(std::move(attached), LoadRIRAAllDiskInfoInFile()));
}

bool ForgetPortableDrives(const DriveRecords& told, const DriveRecords& attached) {
  const std::lock_guard lock(fileIsUsed);
  DriveRecords seen = LoadRIRAAllDiskInfoInFile();
  const auto wasTold = [&](const Json::Value& record) {
    return std::find(told.begin(), told.end(), record) != told.end();
  };
  seen.erase(std::remove_if(seen.begin(), seen.end(), wasTold), seen.end());
  return SaveRIRAAllDiskInfoInFile(WithMissing(std::move(seen), attached));
}
