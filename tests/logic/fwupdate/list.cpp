// Which image a package's list names for a drive.

#include <gmock/gmock.h>

#include "Dev/BL/BFWPM/package_list.h"

namespace {

using testing::ElementsAre;
using Names = std::vector<std::string>;

struct Drive {
  std::string model = "Orvenda SSD 901", firmware = "SSD90101", readBuffer = "01000000";
};

// Its lines, with "|" between them.
std::string Text(const std::string& lines) {
  std::string text;
  for (const char letter : lines) text += letter == '|' ? "\r\n" : std::string(1, letter);
  return text + "\r\n";
}

std::vector<FWPackageManager::DSRDInfo> Records(const std::string& text) {
  std::vector<FWPackageManager::DSRDInfo> records;
  for (const auto& record : FWPackageManager::SSDListParser(text)) records.emplace_back(record);
  return records;
}

// Empty when there is none.
std::wstring ImageFor(const Drive& drive, const std::string& lines) {
  FWPackageManager matcher(Records(Text(lines)), drive.model, drive.firmware, drive.readBuffer);
  matcher.SSDScanDiskManager();
  std::wstring path;
  matcher.FindBinary(L"folder", path);
  return path;
}

TEST(PackageList, ChoosesTheLastRecordThatFits) {
  const auto record = [](const std::string& fields, char mark) {
    return "<SSD>|" + fields + "|<IFW>REVISION_0100000" + mark + ".bin</IFW>|</SSD>";
  };
  const struct {
    const char* model;
    const char* firmware;
    bool fits;
  } cases[] = {
      {"ALL", "all", true},
      {"all", "ALL", false},
      {"ORVENDA ssd 901", "ssd90101", true},
      {"SSD 9", "SSD9", true},
      {"ssd 9", "ALL", false},
      {"", "ALL", true},
      {"Orvenda SSD 901", "SSD90102", false},
  };
  for (const auto& [model, firmware, fits] : cases) {
    const std::string fields = std::string("<MOD>") + model + "</MOD>|<CURFW>" + firmware;
    EXPECT_EQ(ImageFor({}, record("<MOD>ALL</MOD>|<CURFW>ALL</CURFW>", 'A') + "|" +
                               record(fields + "</CURFW>", 'B')),
              fits ? L"folder/REVISION_0100000B.enc" : L"folder/REVISION_0100000A.enc")
        << model << " " << firmware;
  }
  EXPECT_EQ(ImageFor({}, record("<MOD>Another</MOD>", 'A')), L"");
}

TEST(PackageList, ChoosesTheImageOfTheVariant) {
  const std::string lines =
      "<SSD>|<MOD>ALL</MOD>|<CURFW>ALL</CURFW>|<IFW>short.bin</IFW>|<AFW>REVISION_02.bin</AFW>|"
      "<IFW>REVISION_01.bin</IFW>|<MFW>REVISION_02</MFW>|<IFW>REVISION_01again.bin</IFW>|"
      "<IFW>../../../_03.bin</IFW>|</SSD>";
  EXPECT_EQ(ImageFor({}, lines), L"folder/REVISION_01.enc");
  EXPECT_EQ(ImageFor({.readBuffer = "02"}, lines), L"folder/REVISION_02.enc");
  for (const char* none : {"03000000", "04000000", "0", ""})
    EXPECT_EQ(ImageFor({.readBuffer = none}, lines), L"") << none;
}

TEST(PackageList, EndsAtTheFirstLineThatIsNotWhole) {
  const std::string record = "<MOD>A</MOD>|</SSD>", longest(159, '-');
  const auto count = [](const std::string& text) { return Records(text).size(); };
  EXPECT_EQ(count(Text(record + "|" + longest + "||" + record)), 2u);
  EXPECT_EQ(count(Text(record + "|-" + longest + "|" + record)), 1u);
  EXPECT_EQ(count(Text(record + "|@|" + record)), 1u);
  EXPECT_EQ(count(Text(record) + '\0' + Text(record)), 1u);
  EXPECT_EQ(count("</SSD>\r\n</SSD>\r"), 1u);
  EXPECT_EQ(count(""), 0u);
}

TEST(PackageList, RecordInheritsWhatItDoesNotSay) {
  const auto records =
      Records(Text("<SSD>|<MOD>A</MOD>|<CURFW>B</CURFW>|<NEWFW>C</NEWFW>|<IFW>a.bin</IFW>|</SSD>|"
                   "<SSD>|<MOD>D</MOD>|<IFW>.bin</IFW>|</SSD>"));
  ASSERT_EQ(records.size(), 2u);
  EXPECT_THAT((Names{records[1].MOD, records[1].CURFW, records[1].NEWFW}),
              ElementsAre("D", "B", "C"));
  EXPECT_EQ(records[0].files.size(), 1u);
  EXPECT_TRUE(records[1].files.empty());
}

}  // namespace
