#include "Dev/Foun/device_path.h"

#include <gtest/gtest.h>

TEST(DevicePath, ValueOfAnItem) {
  const std::optional<std::string> none;
  const struct {
    const char *path, *key;
    std::optional<std::string> value;
  } cases[] = {
      {"entry_id:0,disk_num:4,", "entry_id:", "0"},
      {"entry_id:0,disk_num:4,", "disk_num:", "4"},
      {"entry_id:77", "entry_id:", "77"},
      {"entry_id:,disk_num:4", "entry_id:", ""},
      {"parent_entry_id:5,disk_num:4", "entry_id:", none},
      {"/dev/rdisk4", "entry_id:", none},
      {nullptr, "entry_id:", none},
  };
  for (const auto& [path, key, value] : cases)
    EXPECT_EQ(DevPathValue(path, key), value) << (path ? path : "null") << ' ' << key;
}
