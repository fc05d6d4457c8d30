/*
 * Converts file details between the system's stat, the records used for copying and the JSON that
 * carries them. Times are cut to whole microseconds at the start, so they come back from JSON
 * unchanged and can be compared.
 */
#include "Dev/App/BR/BRC/file_change.h"

#include "Dev/Foun/boundary.h"

namespace {

FileInfo Parse(const Json::Value& json) {
  return {json["SIZE"].asUInt64(),
          FileTime(std::chrono::microseconds(json["MODIFIED_TIME"].asInt64())),
          json["ORIGINAL_FILE_NAME"].asString(), json["LOCAL_IDENTIFIER"].asString()};
}

}  // namespace

FileTime TimeOf(const struct timespec& time) {
  // The division drops the rest: 1999 nanoseconds become 1 microsecond.
  return FileTime(std::chrono::seconds(time.tv_sec) +
                  std::chrono::microseconds(time.tv_nsec / 1000));
}

FileInfo FileInfo::Of(const struct stat& file) {
  FileInfo info;
  info.size = static_cast<uint64_t>(file.st_size);
  info.modifiedTime = TimeOf(file.st_mtim);
  return info;
}

Json::Value FileChange::MakeJson() const {
  Json::Value info;
  info["SIZE"] = Json::UInt64(fileInfo.size);
  info["MODIFIED_TIME"] = Json::Int64(fileInfo.modifiedTime.time_since_epoch().count());
  info["ORIGINAL_FILE_NAME"] = fileInfo.originalFileName;
  info["LOCAL_IDENTIFIER"] = fileInfo.localIdentifier;

  Json::Value json;
  json["FILE_PATH"] = filePath.string();
  json["IS_SKIP"] = isSkip;
  json["FILE_INFO"] = info;
  return json;
}

bool FileChange::SetJson(const Json::Value& json) {
  return AtBoundary(L"BACKUPFEAT", __func__, [&] {
    filePath = json["FILE_PATH"].asString();
    isSkip = json["IS_SKIP"].asBool();
    // Parse builds the whole value first, so if a member in it doesn't fit, the old fileInfo
    // stays.
    fileInfo = Parse(json["FILE_INFO"]);
  });
}

// The identifier goes before the last extension only: a.tar.gz with 7F3A becomes a.tar_7F3A.gz.
ghc::filesystem::path MediaAssetInfo::getAssetName() const {
  return originalFileName.stem().string() + "_" + localIdentifier +
         originalFileName.extension().string();
}
