#include "Dev/Foun/installation.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "Dev/Foun/host.h"
#include "mac/control/control.h"
#include "mac/host.h"
#include "tests/support/freed_memory.h"

// The settings that the build wrote beside the libraries.
TEST(Installation, KeysAndTexts) {
  const mac::control::TestMachine machine;
  EXPECT_TRUE(InstallationKey("SAreaKey", 32));
  EXPECT_TRUE(InstallationKey("AtaVendorEnable", 3));
  EXPECT_NE(InstallationKey("SAreaKey", 32), InstallationKey("DriveAuthKey", 32));
  EXPECT_FALSE(InstallationKey("SAreaKey", 16));
  EXPECT_FALSE(InstallationKey("PackageKeyMember", 3));
  EXPECT_EQ(InstallationText("PackageKeyMember"), "KEY");
  EXPECT_FALSE(InstallationText("Missing"));
}

TEST(Installation, OnlyItsOwnerReadsIt) {
  const mac::control::TestMachine machine;
  using OSAL::SystemUtilsImplMac;
  struct stat file {};
  const std::wstring path = SystemUtilsImplMac::GetCurrentExeDir() + L"/installation.json";
  ASSERT_EQ(stat(tp_strutils::WideToUTF8(path).c_str(), &file), 0);
  EXPECT_EQ(file.st_mode & 0777, 0600u);
}

TEST(Installation, ReadsWhateverTheFileHolds) {
  const mac::control::TestMachine machine;
  const std::filesystem::path folder = *mac::UserDirectory(mac::Directory::kApplicationSupport);
  std::filesystem::create_directories(folder / "Tests/foundation/bin");
  setenv("MAC_EXECUTABLE", (folder / "Tests/foundation/bin/test").c_str(), 1);

  const std::string longText(1 << 20, 'a');
  std::ofstream(folder / "installation.json")
      << R"({"Number": 1, "Other": "Text", "Text" : "one", "Long": ")" << longText
      << R"(", "Escaped": "a\"b", "Cut": "off)";
  EXPECT_EQ(InstallationText("Text"), "one");
  EXPECT_EQ(InstallationText("Long"), longText);
  for (const char* none : {"Number", "Escaped", "Cut"})
    EXPECT_FALSE(InstallationText(none)) << none;
}

#ifdef WATCHES_FREED_MEMORY
TEST(Installation, KeysLeaveNoTraceInMemory) {
  const mac::control::TestMachine machine;
  const auto key = InstallationKey("SAreaKey", 32);
  ASSERT_TRUE(key);
  std::string digits(64, '0');
  for (size_t i = 0; i < 64; ++i) {
    digits[i] = "0123456789abcdef"[(*key)[i / 2] >> (i % 2 ? 0 : 4) & 15];
  }
  const FreedMemory freed(digits);
  EXPECT_EQ(InstallationKey("SAreaKey", 32), key);
  EXPECT_EQ(InstallationText("PackageKeyMember"), "KEY");
  EXPECT_EQ(freed.Traces(), 0);
}
#endif
