// What a backup or a restore is to copy: files, folders without any, and names of their own for
// items of the media library.
//
// A changed file travels to the user interface and back:
//
//   {"FILE_INFO":{"LOCAL_IDENTIFIER":"","MODIFIED_TIME":1767225600000000,"ORIGINAL_FILE_NAME":"",
//                 "SIZE":5},
//    "FILE_PATH":"/Users/ann/notes.txt","IS_SKIP":false}
//
// Its time is in microseconds since 1970, both ways.

#pragma once

#include <json/json.h>
#include <sys/stat.h>

#include <chrono>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "Dev/Foun/filesystem.h"

using FileTime = std::chrono::time_point<std::chrono::system_clock, std::chrono::microseconds>;

FileTime TimeOf(const struct timespec& time);

struct FileInfo {
  static FileInfo Of(const struct stat& file);

  uint64_t size = 0;
  FileTime modifiedTime;
  std::string originalFileName;  // these two are empty but for items of the media library
  std::string localIdentifier;
};

struct FileChange {
  // Both never throw. What is missing becomes empty, false or 0. False: a member doesn't fit, which
  // is logged; those before it have changed then. The first and third member here don't travel.
  Json::Value MakeJson() const;
  bool SetJson(const Json::Value& json);

  ghc::filesystem::path rootPath;  // the chosen folder in which the file was found
  ghc::filesystem::path filePath;
  std::string volumeGuid;  // of the volume from which it comes
  bool isSkip = false;
  FileInfo fileInfo;
};

// By the chosen folder to which they belong.
using FileChangesBySource = std::map<std::string, std::vector<FileChange>>;

// A folder without files and folders. Nobody uses it.
struct DirectoryChange {
  ghc::filesystem::path rootPath;
  ghc::filesystem::path folderPath;
};

// Nobody uses it.
struct MediaAssetInfo {
  // IMG_0042.HEIC with the identifier 7F3A is called IMG_0042_7F3A.HEIC.
  ghc::filesystem::path getAssetName() const;

  ghc::filesystem::path originalFileName;
  std::string localIdentifier;
};
