// What is installed, beside what the server offers.

#include "mac/bundle.h"
#include "tests/logic/vermgr/installed.h"

namespace {

TEST(Modules, AFeatureIsItsPlugIn) {
  // Upper and lower case are the same in a module's name. Otherwise the match is narrow: PO
  // belongs to libPERFFEAT and not to libPORTFEAT, and a function without a name has no module,
  // though every text begins with "".
  const struct {
    const char *function, *module;
    bool is;
  } kCases[] = {{"HOME", "libdashfeat", true},  {"HOME", "libDASHFEAT", true},
                {"PO", "libPERFFEAT", true},    {"PO", "libPORTFEAT", false},
                {"PB", "libPBF", true},         {"VARDEN", "libVARDENLOGIC", true},
                {"LANGUAGE", "libLang", false}, {"", "libPBF", false}};
  for (const auto& c : kCases)
    EXPECT_EQ(IsModuleOf(c.function, c.module), c.is) << c.function << " " << c.module;
}

TEST(Modules, OnlyANewerApplicationIsAnUpdate) {
  const Installed installed;  // without a version, which counts as 5.0.0.45
  PlayedServer server;
  const Owned<IVM> versions = VersionsWith(server);
  versions->SetTalveronVersionLocal();
  // The parts are compared as numbers. As text, "9" would come after "45" and "100" before it, and
  // both results would be wrong. An equal version is no update.
  for (const auto& [offered, isUpdate] :
       {std::pair("5.0.0.9", false), {"5.0.0.45", false}, {"5.0.0.100", true}}) {
    server.answer = [version = std::string(offered)](const std::string&) {
      return R"({"COMMON":[{"FUNCNAME":"INSTALLER","VER":")" + version + "\"}]}";
    };
    // Replaces the offer of the round before, as the manager is the same for all three.
    versions->SendT2AndParseData();
    EXPECT_EQ(versions->IsTalveronUpdateAvailable(), isUpdate) << offered;
  }
}

TEST(Modules, OffersTellWhatIsInstalled) {
  const Installed installed;
  // Any real library will do as the plug-in of HOME, as long as it has a version to read. The
  // canonical path makes it a copy of the file itself and not of a link.
  fs::copy_file(fs::canonical(installed.libraries / "libLogger.dylib"),
                installed.libraries / "libDASHFEAT.dylib");
  PlayedServer server;
  server.answer = [](const std::string&) {
    return R"({"COMMON":[{"FUNCNAME":"HOME","VER":"99"},{"FUNCNAME":"DD","VER":"99"}]})";
  };
  const Owned<IVM> versions = VersionsWith(server);
  versions->SetTalveronVersionLocal();
  versions->SendT2AndParseData();
  IVM::AddFeatsForSSD common;
  versions->GetBasicSpecific(common);
  ASSERT_EQ(common.feats.size(), 2u);
  // The offers keep the server's order, so HOME is first. DD has no plug-in here, and its version
  // stays empty although the server offers one.
  EXPECT_EQ(common.feats[0].loVersion, mac::CodeVersion(installed.libraries / "libLogger.dylib"));
  EXPECT_EQ(common.feats[1].loVersion, "");
}

}  // namespace
