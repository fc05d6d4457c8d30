// Device paths: items of the form key:value, separated by commas, such as
// "entry_id:4294968001,disk_num:4". Scanners write them, transfers read them.

#pragma once

#include <optional>
#include <string>

// The value of `key`, which is given with its colon ("entry_id:"). None when the path has no such
// item, which is not the same as a value of "0". A null path has no items.
std::optional<std::string> DevPathValue(const char* path, const std::string& key);

inline std::optional<std::string> DevPathValue(const std::string& path, const std::string& key) {
  return DevPathValue(path.c_str(), key);
}
