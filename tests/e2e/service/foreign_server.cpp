// An update server in foreign hands. Whoever hasn't got the maker's signing key gets nothing into
// the user's Mac and nothing out of it, and keeps nothing of the maker's out.

#include <gmock/gmock.h>

#include <map>

#include "Dev/Foun/ProductData/features.h"
#include "outside/talpack/packages.h"
#include "tests/e2e/service/installed.h"
#include "tests/support/ordinary_user.h"

using testing::ElementsAre;

namespace {

// A failed ASSERT_TRUE leaves only this helper: the test is marked as failed, but the caller goes
// on.
void Write(const fs::path& file, const std::string& content = "x") {
  ASSERT_TRUE(ReplaceFile(file, content));
}

// Signs last, since the signature has to fit the finished content. The team is fixed, so two calls
// can differ only in file, identifier and content.
void WriteSigned(const fs::path& file, const std::string& identifier,
                 const std::string& content = "mac-code-version=1.0.0;") {
  Write(file, content);
  control::Sign(file, product::kSigningTeam, identifier);
}

class ForeignServer : public Installed {
 protected:
  // The product installs it unasked, in its next scan.
  void Offer(const std::string& function, const std::function<void(const Archive&)>& fill) {
    const Archive archive;
    fill(archive);
    MakePackage(servers_.catalogue, function, "1.0.0", archive);
    Json::Value entry;
    entry["FUNCNAME"] = entry["ORINAME"] = function;
    entry["VER"] = "1.0.0";
    entry["ONLYBL"] = true;
    // The list grows with each call and is handed over whole: the seventh call offers seven
    // entries. A test that wants only new offers clears it first.
    offers_.append(entry);
    servers_.Offer("COMMON", offers_);
  }
  // What the server hears of the installations in one scan.
  std::vector<int> Scan() {
    // Counted before the refresh, so that reports of earlier scans can be cut off below: with
    // seven old ones and one new one, the first seven of eight numbers are erased.
    const size_t known = servers_.Requests("T3").size();
    AnswerTo("refresh");
    Overview();
    std::vector<int> results;
    for (const mac::Value& report : servers_.Requests("T3"))
      results.push_back(report["RESULT"].asInt());
    results.erase(results.begin(), results.begin() + known);
    return results;
  }

  // All files of the user's and the product's, but those that the running service writes.
  std::map<std::string, std::string> Files() const {
    std::map<std::string, std::string> files;
    const fs::path home = fs::path(*mac::UserDirectory(mac::Directory::kLibrary)).parent_path();
    for (const auto& file : fs::recursive_directory_iterator(home)) {
      const std::string path = file.path();
      // rfind(text, 0) == 0 asks whether the path begins with the text. The application lies
      // inside support_ and needs the exception, or a file installed there would go unnoticed.
      const bool isStored = path.rfind(support_, 0) == 0 && path.rfind(applicationFolder_, 0) != 0;
      if (isStored || path.rfind(home / "Library/Logs", 0) == 0) continue;
      // Folders are entered with empty content, so that a new empty folder counts as a difference
      // too.
      files[path] = fs::is_regular_file(file) ? ReadWholeFile(file).value() : "";
    }
    return files;
  }

  // Must stay above service_, which is built from it: members are initialised in the order of
  // their declaration.
  const std::string applicationFolder_ = support_ + "/OrvendaTalveron.app";
  const fs::path service_ = applicationFolder_ + "/Contents/Service";
  Json::Value offers_{Json::arrayValue};
};

}  // namespace

TEST_F(ForeignServer, GetsNothingInWithoutTheMakersKey) {
  mac::NSTask service = Start();
  Overview();
  Offer("a-link", [](const Archive& archive) {  // leads out of the place where it is installed
    Write(archive / "a/b/file.txt");
    fs::create_directory_symlink("../a/b", archive / "Resources/link");
  });
  Offer("b-old-files", [](const Archive& archive) {
    Write(archive / "x_AC0C5EC9278B4ECDB6A62EFD8F32147F/Resources/a.png");
  });
  Offer("certificate", [](const Archive& archive) { Write(archive / "z.crt"); });
  Offer("older", [](const Archive& archive) {
    WriteSigned(archive / "libdashfeat.dylib", "com.orvenda.dashfeat");
  });
  Offer("other", [](const Archive& archive) {
    WriteSigned(archive / "libdashfeat.dylib", "com.orvenda.other");
  });
  Offer("script", [](const Archive& archive) { Write(archive / "Resources/main.js"); });
  Offer("settings", [](const Archive& archive) { Write(archive / "installation.json", "{}"); });
  const auto before = Files();
  // The offers are in alphabetical order as well, so the fourth number is that of "older". It and
  // "other" have the same file name, content and team, and differ only in the identifier they are
  // signed with.
  EXPECT_THAT(Scan(), ElementsAre(109, 109, 109, 123, 109, 109, 109));
  const auto after = Files();
  for (const auto* files : {&before, &after}) {
    // Walking both snapshots finds what was added as well as what was removed. The counts come
    // first because at() throws for a missing path.
    for (const auto& [file, content] : *files)
      EXPECT_TRUE(before.count(file) && after.count(file) && before.at(file) == after.at(file))
          << file;
  }

  offers_.clear();
  // The counterpart: a signed module does get in by the same way, so the refusals above aren't due
  // to a server that delivers nothing.
  Offer("good",
        [](const Archive& archive) { WriteSigned(archive / "libgood.dylib", "com.orvenda.good"); });
  EXPECT_THAT(Scan(), ElementsAre(100));
  EXPECT_TRUE(fs::exists(service_ / "libgood.dylib"));
  service.endGroup();
}

TEST_F(ForeignServer, KeepsNothingOfTheMakersOut) {
  // "locked" and "unable" rest on file permissions, most of which wouldn't stop a superuser.
  ObeyRightsOfFiles();
  mac::NSTask service = Start();
  Overview();
  Offer("folder", [](const Archive& archive) { Write(archive / "tool/readme.txt"); });
  Offer("locked", [](const Archive& archive) {
    Write(archive / "folder/readme.txt");
    fs::permissions(archive / "folder", fs::perms::owner_read | fs::perms::owner_exec);
  });
  Offer("old-add-on", [](const Archive& archive) {
    WriteSigned(archive / "Resources/addon.node", "com.orvenda.addon", "without a version");
  });
  Offer("picture", [](const Archive& archive) {
    // Looks like a version far above the 1.0.0 that comes later, but stands in a picture. The good
    // package must still be able to replace it.
    Write(archive / "Resources/a.png", "mac-code-version=999;");
  });
  Offer("words", [](const Archive& archive) {
    Write(archive / "libgood.dylib.txt", "mac-code-version=999;");
  });
  Offer("unable", [&](const Archive& archive) {  // to be started, or read
    fs::copy_file(service_ / "filefetcher", archive / "filefetcher");
    fs::permissions(archive / "filefetcher", fs::perms::owner_read);
  });
  EXPECT_THAT(Scan(), ElementsAre(100, 121, 122, 100, 100, 100));
  service.endGroup();

  offers_.clear();
  // Collides with what the first round brought: "tool" was a folder and is now a file, the add-on
  // had no version, and the picture claimed 999.
  Offer("good", [](const Archive& archive) {
    WriteSigned(archive / "libgood.dylib", "com.orvenda.good");
    WriteSigned(archive / "tool", "com.orvenda.tool");
    WriteSigned(archive / "Resources/addon.node", "com.orvenda.addon");
    Write(archive / "Resources/a.png");
  });
  service = Start();
  Overview();
  // No refresh is needed: the scan at the start has installed the package, and its report is the
  // last one.
  EXPECT_EQ(servers_.Requests("T3").back()["RESULT"].asInt(), 100);
  EXPECT_TRUE(fs::is_regular_file(service_ / "tool"));
  EXPECT_THAT(Scan(), ElementsAre()) << "it is installed";
  service.endGroup();
}

// A file server that is slow beyond all patience costs an update its download, and nobody else
// anything.
TEST_F(ForeignServer, HoldsUpNobodyButItsUpdate) {
  MakePackage(servers_.catalogue, "HOME", {{"version", "99.0.0"}});
  mac::NSTask service = Start();
  Overview();
  Macctl("fault server files trickle times=always");
  Ask("registerName", R"("params":{"uiMsgServerName":"TalUI"})");
  Ask("registerFeatCB",
      std::string(R"("params":{"uiMsgServerName":"TalUI","featMsgCallbacks":[")") +
          product::FeatureId("RIRA") + "\"]}");
  Ask("doUpdate_Feat", R"("param":"HOME")");
  while (!fs::exists(service_ / "Feature/HOME.99.0.0.zip")) std::this_thread::sleep_for(10ms);

  Macctl("attach usb-sata mode=4");
  const Json::Value told = Next("featCMD_Result", 0);
  EXPECT_EQ(ParseJson(told["param"]["msg"].asString()).value_or("")["RESP_TYPE"], 14) << told;

  // The clock stops only after StatusOf, which waits for the process to end.
  const auto begin = std::chrono::steady_clock::now();
  kill(service.processIdentifier(), SIGUSR1);
  EXPECT_EQ(StatusOf(service), 0);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, kPatience) << "the download takes hours";
}
