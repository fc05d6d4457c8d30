/*
 * Walks the comma-separated items from left to right and returns the first match.
 */
#include "Dev/Foun/device_path.h"

#include <algorithm>

std::optional<std::string> DevPathValue(const char* path, const std::string& key) {
  const std::string items = path ? path : "";
  for (size_t start = 0; start < items.size();) {
    const size_t end = std::min(items.find(',', start), items.size());
    // Compared at an item's start only, so "num:" doesn't match "disk_num:4".
    if (items.compare(start, key.size(), key) == 0) {
      start += key.size();
      return items.substr(start, end - start);
    }
    start = end + 1;
  }
  return {};
}
