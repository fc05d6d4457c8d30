#include "Dev/Foun/boundary.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

TEST(Boundary, WhateverIsThrownBecomesTheFailure) {
  EXPECT_EQ(AtBoundary(L"TEST", "f", 2, [] { return 1; }), 1);
  EXPECT_EQ(AtBoundary(L"TEST", "f", 2, []() -> int { throw std::runtime_error("x"); }), 2);
  EXPECT_EQ(AtBoundary(L"TEST", "f", "failed", []() -> std::string { throw 7; }), "failed");
  EXPECT_TRUE(AtBoundary(L"TEST", "f", [] {}));
  EXPECT_FALSE(AtBoundary(L"TEST", "f", [] { throw 7; }));
}
