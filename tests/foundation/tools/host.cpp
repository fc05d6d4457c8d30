#include "Dev/Foun/host.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <fstream>

#include "mac/host.h"
#include "tests/support/listener.h"
#include "tests/support/macctl.h"

using mac::control::TestMachine;
using OSAL::SystemUtilsImplMac;
namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kKeyPath[] = L"SOFTWARE\\Orvenda Talveron";

}  // namespace

TEST(Host, FoldersOfAnInstalledProduct) {
  const TestMachine machine;
  const fs::path support = *mac::UserDirectory(mac::Directory::kApplicationSupport);
  const fs::path service = support / "Service";
  fs::create_directories(service / "SVC.app/Contents/MacOS");
  setenv("MAC_EXECUTABLE", (service / "SVC.app/Contents/MacOS/SVC").c_str(), 1);
  EXPECT_EQ(SystemUtilsImplMac::GetCommonAppStorageDir(), support.wstring());
  EXPECT_EQ(SystemUtilsImplMac::GetCurrentExeDir(), fs::canonical(service).wstring());
  EXPECT_EQ(SystemUtilsImplMac::GetSVCRunningDir(),
            fs::canonical(service).wstring() + L"/../../../");

  Macctl("fault executable");
  EXPECT_EQ(SystemUtilsImplMac::GetCurrentExeDir(), L"");
}

TEST(Host, FirstPreferredLanguageDecides) {
  const TestMachine machine;
  const struct {
    const char* languages;
    const wchar_t* word;
  } cases[] = {{R"(["ja-JP","en"])", L"Jap"},
               {R"(["zh-Hans"])", L"Chi"},
               {R"(["nl-NL"])", L"Eng"},
               {"[]", L"Eng"}};
  for (const auto& [languages, word] : cases) {
    Macctl(std::string("set locale.languages ") + languages);
    EXPECT_EQ(SystemUtilsImplMac::GetDefaultLanguage(), word) << languages;
  }
}

TEST(Host, BootedAfterHundredSeconds) {
  const TestMachine machine;
  mac::control::Reboot();
  mac::control::AdvanceClock(std::chrono::seconds(98));
  EXPECT_FALSE(SystemUtilsImplMac::IsMachineBooted());
  mac::control::AdvanceClock(std::chrono::seconds(2));
  EXPECT_TRUE(SystemUtilsImplMac::IsMachineBooted());
}

TEST(Host, EachStartAddsItsTime) {
  const TestMachine machine;
  const fs::path folder =
      SystemUtilsImplMac::GetCommonAppStorageDir() + L"/Orvenda/Orvenda Talveron";
  SystemUtilsImplMac::MarkLastUpTime();
  EXPECT_FALSE(fs::exists(folder)) << "made by whoever installs";

  fs::create_directories(folder);
  const int64_t before = SystemUtilsImplMac::GetCurSystemTimeInMilliSeconds();
  SystemUtilsImplMac::MarkLastUpTime();
  SystemUtilsImplMac::MarkLastUpTime();
  int64_t times[3];
  std::ifstream file(folder / "FITStartUpData", std::ios::binary);
  file.read(reinterpret_cast<char*>(times), sizeof times);
  ASSERT_EQ(file.gcount(), 16);
  EXPECT_NEAR(times[0] / 1000000, before, 10000);
  EXPECT_GE(times[1], times[0]);
}

TEST(Host, FilesOpenByWidePathOrNotAtAll) {
  const TestMachine machine;
  const std::wstring base = SystemUtilsImplMac::GetCommonAppStorageDir() + L"/";
  const auto opens = [](FILE* file) { return file && fclose(file) == 0; };
  EXPECT_TRUE(opens(SystemUtilsImplMac::OpenWriteFile((base + L"gr\u00fcn").c_str())));
  EXPECT_TRUE(opens(SystemUtilsImplMac::OpenReadFile((base + L"gr\u00fcn").c_str())));

  // Cut at the character that is none, the path would name the other file.
  const std::wstring bad = base + L"gr\u00fcn" + wchar_t(0xD800);
  EXPECT_FALSE(opens(SystemUtilsImplMac::OpenWriteFile(bad.c_str())));
  const std::wstring tooLong = base + std::wstring(255 - base.size(), L'a');
  EXPECT_FALSE(opens(SystemUtilsImplMac::OpenWriteFile(tooLong.c_str())));
  EXPECT_TRUE(opens(SystemUtilsImplMac::OpenWriteFile(tooLong.substr(0, 254).c_str())));
}

TEST(Settings, KnownByNameAloneAndReadInEitherForm) {
  const TestMachine machine;
  std::wstring text = L"old";
  unsigned long number = 7;
  EXPECT_FALSE(SystemUtilsImplMac::GetRegistryAppDataValue(kKeyPath, L"Index", text));
  EXPECT_FALSE(SystemUtilsImplMac::GetRegistryAppDataValue(kKeyPath, L"Index", number));
  EXPECT_EQ(text, L"old");
  EXPECT_EQ(number, 7u);

  EXPECT_TRUE(
      SystemUtilsImplMac::SetRegistryAppDataValue<std::wstring>(kKeyPath, L"Index", L"12", false));
  EXPECT_TRUE(SystemUtilsImplMac::GetRegistryAppDataValue(L"elsewhere", L"Index", number));
  EXPECT_EQ(number, 12u);

  const unsigned long long large = ~0ull;
  unsigned long long read = 0;
  EXPECT_TRUE(SystemUtilsImplMac::SetRegistryAppDataValue(kKeyPath, L"Index", large));
  EXPECT_TRUE(SystemUtilsImplMac::GetRegistryAppDataValue(kKeyPath, L"Index", read));
  EXPECT_EQ(read, large);

  EXPECT_FALSE(SystemUtilsImplMac::DelRegistryAppDataValue(kKeyPath, L"Index"));
  EXPECT_TRUE(SystemUtilsImplMac::GetRegistryAppDataValue(kKeyPath, L"Index", read));
}

TEST(Settings, WhatCouldNotBeStoredIsAFailure) {
  const TestMachine machine;
  Macctl("fault settings.write");
  EXPECT_FALSE(SystemUtilsImplMac::SetRegistryAppDataValue<std::wstring>(kKeyPath, L"A", L"b"));
}

TEST(HostQueries, SystemSpeaksOfItself) {
  const TestMachine machine;
  EXPECT_EQ(SystemUtilsImplMac::GetOSName(), "macOS Sonoma 14.5");
  EXPECT_EQ(SystemUtilsImplMac::GetOSAppThemeMode(), "Light");
  Macctl("set appearance Dark");
  EXPECT_EQ(SystemUtilsImplMac::GetOSAppThemeMode(), "Dark");
  Macctl("set platform.uuid 00000000-0000-4000-8000-000000000007");
  std::wstring uuid;
  SystemUtilsImplMac::GetHostUUID(uuid);
  EXPECT_EQ(uuid, L"00000000-0000-4000-8000-000000000007");
}

TEST(HostQueries, RemoteFileSize) {
  const TestMachine machine;
  const std::string url = "http://files.orvenda.example/file";
  const struct {
    const char* announced;
    uint32_t size;
  } cases[] = {{"length=4294967301", 5}, {"length=-1", 0xFFFFFFFF}, {"length=none", 0}};
  for (const auto& [announced, size] : cases) {
    Macctl("fault url " + url + " " + announced);
    EXPECT_EQ(SystemUtilsImplMac::GetRemoteFileSize(tp_strutils::UTF8ToWide(url)), size);
  }

  // The end of the service may wait for it.
  const Listener silent;
  Macctl("set net.hosts {\"silent.example:80\":" + silent.port + "}");
  const auto begin = std::chrono::steady_clock::now();
  EXPECT_EQ(SystemUtilsImplMac::GetRemoteFileSize(L"http://silent.example/file"), 0u);
  EXPECT_TRUE(silent.Await(std::chrono::seconds(0)));
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(40));
}
