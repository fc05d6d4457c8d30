// What kind of media a file holds, judged by its extension.

#pragma once

#include <cstdint>
#include <map>
#include <string>

enum eMIME_TYPE : uint8_t {
  MIME_ALL = 0,  // only where kinds are chosen: every file
  MIME_IMAGE = 1,
  MIME_VIDEO = 2,
  MIME_AUDIO = 3,
  MIME_DOCUMENT = 4,
  MIME_ETC = 5,  // any other file
};

// Any number of threads may ask. Make one and keep it: the table is built anew each time.
class MimeTypes {
 public:
  MimeTypes();

  // Of a path or a file name; upper and lower case are the same.
  eMIME_TYPE GetMimeType(const std::wstring& path) const;

 private:
  // What follows the last dot of the whole path, in lower case.
  static std::wstring _GetFileExtension(const std::wstring& path);

  std::map<std::string, eMIME_TYPE> types_;  // by extension
};
