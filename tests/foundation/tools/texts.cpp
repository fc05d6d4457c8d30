#include "Dev/Foun/texts.h"

#include <gmock/gmock.h>

#include <clocale>

using namespace tp_strutils;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(Texts, ConversionsNeedAndChangeNoLocale) {
  const std::string before = setlocale(LC_ALL, nullptr);
  ASSERT_EQ(before, "C");
  const std::string narrow = "a\xC3\xBC\xE6\x97\xA5\xF0\x9F\x92\xBE";
  const std::wstring wide = L"a\u00fc\u65e5\U0001F4BE";
  EXPECT_EQ(UTF8ToWide(narrow), wide);
  EXPECT_EQ(WideToUTF8(wide), narrow);
  EXPECT_EQ(setlocale(LC_ALL, nullptr), before);
}

TEST(Texts, InvalidUtf8IsNoText) {
  for (const char* bad : {"a\x80", "a\xC3", "a\xC0\xAF", "a\xE0\x80\xAF", "a\xED\xA0\x80",
                          "a\xF4\x90\x80\x80", "a\xFF", "a\xE6\x97z"})
    EXPECT_EQ(UTF8ToWide(bad), L"") << bad;
  EXPECT_EQ(UTF8ToWide(std::string("ab\0\xFF", 4)), L"ab");
}

TEST(Texts, WideTextEndsBeforeWhatIsNoCharacter) {
  for (const unsigned bad : {0u, 0xD800u, 0x110000u, 0xFFFFFFFFu})
    EXPECT_EQ(WideToUTF8({L'a', static_cast<wchar_t>(bad), L'b'}), "a") << bad;
}

TEST(Texts, Split) {
  EXPECT_THAT(Split(std::string("a,,b"), ','), ElementsAre("a", "", "b"));
  EXPECT_THAT(Split(std::string(",a"), ','), ElementsAre("", "a"));
  EXPECT_THAT(Split(std::wstring(L"a,"), L','), ElementsAre(L"a"));
  EXPECT_THAT(Split(std::string(), ','), IsEmpty());
}

TEST(Texts, Trim) {
  std::string text = "\t a b \r\n", blank = "  ";
  EXPECT_EQ(TrimStrRight(text), "\t a b");
  EXPECT_EQ(TrimStr(text), "a b");
  EXPECT_EQ(TrimStr(blank), "");
}

TEST(Texts, CharacterVectors) {
  std::vector<char> chars = {'x'};
  StrToChVec(chars, "abc");
  EXPECT_THAT(chars, ElementsAre('a', 'b', 'c', '\0'));
  StrToChVec(chars, "");
  EXPECT_THAT(chars, IsEmpty());
}

TEST(Texts, HexStringToUint) {
  const struct {
    const char* text;
    unsigned int number;
  } cases[] = {{"1A", 26},
               {" 0x1A", 26},
               {"1AZ", 26},
               {"zz", 0},
               {"", 0},
               {"FFFFFFFF", 0xFFFFFFFF},
               {"100000000", 0xFFFFFFFF}};
  for (const auto& [text, number] : cases) EXPECT_EQ(HexStringToUint(text), number) << text;
}

TEST(Texts, ComparingIgnoresTheCaseOfLetters) {
  EXPECT_EQ(StrCmpICase(L"Disk\u00fc", L"dISK\u00fc"), 0);
  EXPECT_LT(StrCmpICase(L"disk", L"DISK1"), 0);
  // No character at all, yet not the same text.
  const wchar_t left[] = {wchar_t(0xD800), L'a', 0}, right[] = {wchar_t(0xD800), L'b', 0};
  EXPECT_NE(StrCmpICase(left, right), 0);
}

TEST(Texts, BoundedCopiesIgnoreTheCount) {
  char narrow[4];
  EXPECT_EQ(StrNCpySecure(narrow, sizeof narrow, "abcdef", 1), 6u);
  EXPECT_STREQ(narrow, "abc");
  wchar_t wide[8];
  EXPECT_EQ(WStrNCpySecure(wide, 8, L"abcdef", 1), 6u);
  EXPECT_STREQ(wide, L"abcdef");
}
