#include "Dev/Foun/json_utility.h"

#include <gtest/gtest.h>

#include "Dev/Foun/json.h"

namespace {

using Bytes = std::vector<uint8_t>;

TEST(JsonUtility, BytesComeBack) {
  for (const Bytes& bytes : {Bytes{}, Bytes{0, 97, 255}}) {
    const Json::Value numbers = JsonUtility::MakeJsonFromByteVector(bytes);
    Bytes back = {7};
    JsonUtility::MakeByteVectorFromJson(back, numbers);
    EXPECT_EQ(JsonText(numbers), bytes.empty() ? "null\n" : "[0,97,255]\n");
    EXPECT_EQ(back.size(), bytes.size() + 1);
    EXPECT_TRUE(std::equal(bytes.begin(), bytes.end(), back.begin() + 1));
  }
}

TEST(JsonUtility, WhatIsNoByteEndsThem) {
  const std::pair<const char*, Bytes> kCases[] = {
      {"[65,256,321]", {65, 0, 65}}, {"[1,-1,2]", {1}},
      {"[1,\"2\",3]", {1}},          {"[true,null,2.9]", {1, 0, 2}},
      {"{\"b\":2,\"a\":1}", {1, 2}}, {"\"text\"", {}},
  };
  for (const auto& [numbers, expected] : kCases) {
    Bytes bytes;
    JsonUtility::MakeByteVectorFromJson(bytes, *ParseJson(numbers));
    EXPECT_EQ(bytes, expected) << numbers;
  }
}

}  // namespace
