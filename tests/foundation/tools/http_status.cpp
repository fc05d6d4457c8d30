#include "Dev/Foun/http_status.h"

#include <gtest/gtest.h>

TEST(HttpStatus, Phrases) {
  EXPECT_EQ(HttpStatus::GetReasonPhrase(306), "Switch Proxy");
  EXPECT_EQ(HttpStatus::GetReasonPhrase(422), "Unprocessable Entity");
  EXPECT_EQ(HttpStatus::GetReasonPhraseW(404), L"Not Found");
}

TEST(HttpStatus, CodesWithoutPhraseBelongToNoClass) {
  EXPECT_TRUE(HttpStatus::IsSuccess(226));
  EXPECT_TRUE(HttpStatus::IsServerErrors(500));
  EXPECT_FALSE(HttpStatus::IsClientErrors(500));
  for (const int code : {-1, 0, 299, 427, 509, 600}) {
    EXPECT_EQ(HttpStatus::GetReasonPhrase(code), "");
    EXPECT_FALSE(HttpStatus::IsOfficialValid(code) || HttpStatus::IsSuccess(code) ||
                 HttpStatus::IsClientErrors(code) || HttpStatus::IsServerErrors(code))
        << code;
  }
}
