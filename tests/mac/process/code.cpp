// Settings, bundles, versions and signatures.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "mac/bundle.h"
#include "mac/control/control.h"
#include "mac/process.h"
#include "mac/settings.h"
#include "mac/signing/trailer.h"
#include "tests/support/child_process.h"
#include "tests/support/macctl.h"

namespace fs = std::filesystem;

namespace {

struct Folder {
  fs::path path = fs::path(getenv("MAC_MACHINE")) / "root/test";
  Folder() { fs::create_directories(path); }
  std::string Write(const std::string& name, const std::string& text) const {
    fs::create_directories((path / name).parent_path());
    std::ofstream(path / name) << text;
    return path / name;
  }
};

std::string InfoList(const std::string& key, const std::string& value) {
  return mac::CFPropertyListCreateData(mac::Value::dictionary({{key, value}}));
}

}  // namespace

TEST(Settings, KeepWhatWasWrittenForThisUserAndProgram) {
  mac::control::TestMachine machine;
  auto& settings = mac::NSUserDefaults::standardUserDefaults();
  EXPECT_EQ(settings.stringForKey("a"), std::nullopt);
  EXPECT_TRUE(settings.setString("a", ""));
  EXPECT_EQ(settings.stringForKey("a"), "");
  EXPECT_TRUE(settings.setString("text", "12 disks"));
  EXPECT_TRUE(settings.setInteger("number", -5));
  EXPECT_EQ(settings.integerForKey("text"), 12);
  EXPECT_EQ(settings.stringForKey("number"), "-5");

  setenv("MAC_USER", "second", 1);
  EXPECT_FALSE(settings.hasObject("text"));
  unsetenv("MAC_USER");
  Folder folder;
  folder.Write("S.app/Contents/Info.plist",
               InfoList("CFBundleIdentifier", "com.orvenda.talveronsvc"));
  setenv("MAC_EXECUTABLE", (folder.path / "S.app/Contents/MacOS/S").c_str(), 1);
  EXPECT_FALSE(settings.hasObject("text"));

  Macctl("fault settings.write b");
  EXPECT_FALSE(settings.setString("b", "1"));
  EXPECT_FALSE(settings.hasObject("b"));
}

TEST(Bundle, TellsVersionsWithoutLoading) {
  mac::control::TestMachine machine;
  Folder folder;
  folder.Write("X.app/Contents/Info.plist", InfoList("CFBundleVersion", "5.0.1"));
  EXPECT_EQ(mac::CodeVersion(folder.path / "X.app"), "5.0.1");
  for (size_t before : {2, 65530}) {  // libraries are read in pieces
    const std::string library = std::string(before, '.') + "mac-code-" + "version=8.3.0;..";
    EXPECT_EQ(mac::CodeVersion(folder.Write("lib", library)), "8.3.0") << before;
  }
  EXPECT_EQ(mac::CodeVersion(folder.Write("plain", "no stamp")), "");
  EXPECT_EQ(mac::CodeVersion(folder.path / "missing"), "");
}

TEST(Signature, HoldsOnlyForAnIntactFileOfThatTeamAndName) {
  mac::control::TestMachine machine;
  Folder folder;
  std::string file = folder.Write("package", "content");
  const char* const name = "com.example.package";
  EXPECT_FALSE(mac::VerifyCode(file, "TEAM", name));
  mac::control::Sign(file, "TEAM", name);
  auto size = fs::file_size(file);
  mac::control::Sign(file, "TEAM", name);
  EXPECT_EQ(fs::file_size(file), size) << "one signature replaces the other";
  EXPECT_TRUE(mac::VerifyCode(file, "TEAM", name));
  EXPECT_FALSE(mac::VerifyCode(file, "TEAM", "com.example.other"));
  EXPECT_FALSE(mac::VerifyCode(file, "OTHER", name));
  EXPECT_FALSE(mac::VerifyCode(file, "", name));

  std::fstream(file) << "C";
  EXPECT_FALSE(mac::VerifyCode(file, "TEAM", name));
}

TEST(Signature, OfABundleCoversAllItsFiles) {
  mac::control::TestMachine machine;
  Folder folder;
  std::string program = folder.Write("X.app/Contents/MacOS/X", "program");
  fs::path bundle = folder.path / "X.app";
  auto verified = [&] { return mac::VerifyCode(bundle, "TEAM", "com.example.x"); };
  mac::control::Sign(bundle, "TEAM", "com.example.x");
  EXPECT_TRUE(verified());

  folder.Write("X.app/Contents/more", "");
  EXPECT_FALSE(verified()) << "a file too many";
  fs::remove(bundle / "Contents/more");
  EXPECT_TRUE(verified());
  fs::create_directory_symlink("/tmp", bundle / "Contents/out");
  EXPECT_FALSE(verified()) << "a link that leads out";
  fs::remove(bundle / "Contents/out");
  folder.Write("X.app/Contents/MacOS/X", "Program");
  EXPECT_FALSE(verified()) << "a changed file";
}

TEST(Signature, IsCheckedUntilTheVeryEndOfAProcess) {
  for (int round = 0; round < 20; ++round) {
    const pid_t child = Child([] {
      for (int i = 0; i < 4; ++i) {
        std::thread([] {
          for (;;) mac::signing::Digest("content");
        }).detach();
      }
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      exit(0);
    });
    ASSERT_EQ(StatusOf(child), 0);
  }
}

TEST(Signature, GivesAProcessItsIdentity) {
  mac::control::TestMachine machine;
  const std::string team = "com.apple.developer.team-identifier";
  EXPECT_EQ(mac::TaskEntitlement(team), std::nullopt) << "this program is not signed";
  mac::control::SetIdentity("TEAM", "com.example.x");
  EXPECT_EQ(mac::TaskEntitlement(team), "TEAM");
  EXPECT_EQ(mac::TaskEntitlement("com.apple.application-identifier"), "TEAM.com.example.x");
  mac::control::SetIdentity("", "");
  EXPECT_EQ(mac::TaskEntitlement(team), std::nullopt);
}
