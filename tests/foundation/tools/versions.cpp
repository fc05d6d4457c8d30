/*
 * Checks IsOlder on pairs of versions, each asked both ways round, so that an answer that ignores
 * the order fails.
 */
#include "Dev/Foun/versions.h"

#include <gtest/gtest.h>

TEST(Versions, PartsAreNumbersAndAllElseIsText) {
  // "10" is expected before "9" because that is their order as text; with a dot, 5.9 comes before
  // 5.10.
  const struct {
    const char *older, *newer;
  } cases[] = {
      {"5.9", "5.10"},
      {"8.3.0", "8.3.1"},
      {"8.3", "8.3.0.1"},
      {"08.3.0", "8.4"},
      {"KES00101", "KES00102"},
      {"", "1.0"},
      {"10", "9"},
      {"4294967296.0", "4294967297.0"},
  };
  for (const auto& [older, newer] : cases) {
    EXPECT_TRUE(IsOlder(older, newer)) << older << " " << newer;
    EXPECT_FALSE(IsOlder(newer, older)) << older << " " << newer;
  }
  // Parts that are absent count as zeros, so neither of these is older than the other.
  EXPECT_FALSE(IsOlder("8.3", "8.3.0"));
  EXPECT_FALSE(IsOlder("8.3.0", "8.3"));
  EXPECT_TRUE(IsOlder(L"5.9", L"5.10"));
}
