/*
 * Sends values through property lists and JSON and back, and feeds the property list reader
 * broken, very deep and foreign text. One dictionary of awkward values serves both the round trip,
 * which compares it whole, and the test that cuts its written form short.
 */
#include <gtest/gtest.h>

#include <cstdint>
#include <limits>

#include "mac/machine/machine.h"

using mac::Value;

namespace {

// One of each kind, with the numbers and texts at which conversions break.
Value Everything() {
  return Value::dictionary({
      {"truth", true},
      {"least", std::numeric_limits<std::int64_t>::min()},
      {"greatest", std::numeric_limits<std::uint64_t>::max()},
      {"whole real", 2.0},
      {"real", -0.1},
      {"text", "<a> & \"b\"\n\\ \xC3\xA4 \xF0\x9F\x92\xBE"},
      {"empty", ""},
      {"bytes", Value::data(std::string("\0\xFF\x01\x80", 4))},
      {"array", Value::array({1, Value::array(), Value::dictionary()})},
      {"", Value::data("x")},
  });
}

}  // namespace

TEST(Values, SurviveBothForms) {
  Value all = Everything();
  // Starts at a value other than 0, so that the check below shows that the reader has set it.
  int error = -1;
  Value read = mac::CFPropertyListCreateWithData(mac::CFPropertyListCreateData(all), &error);
  EXPECT_EQ(read, all);
  EXPECT_EQ(error, 0);
  EXPECT_EQ(mac::machine::FromJson(mac::machine::Json(all)), all);
  // A real written without its fraction could come back as an integer.
  EXPECT_EQ(read["whole real"].kind(), Value::Real);
}

TEST(Values, NumbersAndTruthsReadAsOneAnother) {
  EXPECT_EQ(Value(true).asInt(), 1);
  EXPECT_TRUE(Value(-3).asBool());
  // Cuts toward zero; rounding down would give -4.
  EXPECT_EQ(Value(-3.7).asInt(), -3);
  EXPECT_EQ(Value(-3).asReal(), -3.0);
  // Texts are not parsed as numbers, nor numbers written out as texts: both give the empty value
  // of the kind asked for.
  EXPECT_EQ(Value("7").asInt(), 0);
  EXPECT_EQ(Value(7).asString(), "");
  EXPECT_FALSE(Value::dictionary()["absent"].exists());
  EXPECT_TRUE(Value(false).exists());
}

TEST(PropertyList, WhatBreaksOffIsNone) {
  std::string whole = mac::CFPropertyListCreateData(Everything());
  std::size_t end = whole.rfind("</plist>");
  // Begins with the empty text and stops short of the closing tag, so that no piece is complete.
  for (std::size_t length = 0; length < end; length += 7) {
    int error = 0;
    EXPECT_FALSE(mac::CFPropertyListCreateWithData(whole.substr(0, length), &error).exists());
    EXPECT_EQ(error, 3840) << whole.substr(0, length);
  }
}

TEST(PropertyList, DepthHasAnEnd) {
  std::string deep;
  // Seven million characters of open arrays: a reader that calls itself for each level without a
  // limit would run out of stack instead of refusing.
  for (int i = 0; i < 1'000'000; ++i) deep += "<array>";
  EXPECT_FALSE(mac::CFPropertyListCreateWithData(deep).exists());
}

TEST(PropertyList, ReadsWhatOthersWrite) {
  Value read = mac::CFPropertyListCreateWithData(
      "\n<?xml version=\"1.0\"?><!-- by hand --><plist version=\"1.0\"><dict ><key>a&#x41;</key>"
      "<string><![CDATA[<1>]]></string><key>d</key><data>\n\tAQID\n\tBA==\n</data>"
      "<key>n</key><integer> 12 </integer></dict></plist>");
  // The reference &#x41; is the letter A, which makes the key aA, and CDATA keeps the angle
  // brackets as text.
  EXPECT_EQ(read["aA"].asString(), "<1>");
  // The line breaks and tabs within the base64 do not count: AQID gives the bytes 1 to 3 and BA==
  // the byte 4.
  EXPECT_EQ(read["d"].asString(), "\x01\x02\x03\x04");
  EXPECT_EQ(read["n"].asInt(), 12);
}
