// What the server offers goes its whole way, or is refused and leaves nothing behind.

#include <future>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/SRVCOMM/fetch_file.h"
#include "Dev/BL/VERMGR/downloaded_files.h"
#include "mac/bundle.h"
#include "tests/logic/funcman/product.h"
#include "tests/support/child_process.h"
#include "tests/support/machine.h"
#include "tests/support/ordinary_user.h"
#include "tests/support/patience.h"
#include "tests/support/server.h"

using namespace std::string_literals;

namespace {

// Runs downloads and installations of modules, firmware and the application's installer against a
// stubbed server and checks both the result and what is left on disk. A test usually sets
// server_.answer, lets SendT2AndParseData() read it, builds a package and passes its URL and
// digest to a download, which stages the content for a later install step. Results and detail
// codes tell where a refusal happened, and a listing of libraries_ taken beforehand shows that
// nothing remained. Application carries the same setup on to the five steps of an installer
// update.
constexpr char kModuleOffer[] = R"({"COMMON":[{"FUNCNAME":"PB","VER":"99.0.0"}]})";

class Roads : public Product {
 protected:
  // Looks only at the first entry, which is enough for kModuleOffer because it lists a single
  // module. It reflects the last answer that was parsed, so SendT2AndParseData() has to come
  // first.
  bool IsOffered(IVM& versions) {
    IVM::AddFeatsForSSD common;
    versions.GetBasicSpecific(common);
    return common.feats.at(0).updateAvail;
  }
  // Where the module "PB" waits.
  const fs::path staged_ = libraries_ / (std::string("PB") + kStagingMark);
};

TEST_F(Roads, ModuleIsInstalledAndNoLongerOffered) {
  // canonical() follows a link to the real library, and the rename then puts the copy in place of
  // the name itself. The module to be replaced is thus a file of its own, and its former target
  // stays out of the installation.
  fs::copy_file(fs::canonical(libraries_ / "libPBF.dylib"), libraries_ / "copy");
  fs::rename(libraries_ / "copy", libraries_ / "libPBF.dylib");
  server_.answer = [](const std::string&) { return kModuleOffer; };
  const Owned<IVM> versions = Versions();
  versions->SendT2AndParseData();
  ASSERT_TRUE(IsOffered(*versions));

  // Taken before the staging folder exists. A number is enough here, since the new library
  // replaces one of the same name: the content changes, the count must not.
  const size_t before = TreeOf(libraries_).size();
  const Offer offer = Package("PB", {{"version", "99.0.0"}});
  // If the download unpacked over this leftover instead of clearing it away, data.txt would be
  // installed too and the count below would be one too high.
  Write(staged_ / "data.txt", "left by an earlier download");
  // Here 1 is success and 2 a refusal. The download only stages the module; ChangeFeatureFile()
  // puts it in place.
  ASSERT_EQ(versions->DownloadFeatureFromServer(offer.url.c_str(), offer.digest.c_str()), 1);
  ASSERT_EQ(versions->ChangeFeatureFile(true, false), 1);
  EXPECT_EQ(mac::CodeVersion(libraries_ / "libPBF.dylib"), "99.0.0");
  EXPECT_EQ(TreeOf(libraries_).size(), before);
  // Has to withdraw the offer without another answer from the server.
  versions->SetUpdateStatusComplete();
  EXPECT_FALSE(IsOffered(*versions));

  // The version is read from disk again and the server repeats its offer of 99.0.0. Now that
  // 99.0.0 is installed, an equal version must not count as an update.
  versions->SetTalveronVersionLocal();
  versions->SendT2AndParseData();
  EXPECT_FALSE(IsOffered(*versions));
}

TEST_F(Roads, BadModulesAreRefused) {
  server_.answer = [](const std::string&) { return kModuleOffer; };
  const Owned<IVM> versions = Versions();
  versions->SendT2AndParseData();
  // A flaw may be noticed by either step. If the download lets the module pass, the installation
  // has to refuse it with 2; in both cases the detail code names the reason.
  const auto code = [&](const Offer& offer) {
    if (versions->DownloadFeatureFromServer(offer.url.c_str(), offer.digest.c_str()) == 1) {
      EXPECT_EQ(versions->ChangeFeatureFile(true, false), 2);
    }
    return versions->GetDetailErrorCode();
  };
  const auto before = TreeOf(libraries_);
  // The codes keep the reasons apart: "digest" must end in 5, while "archive" and "path" share 7,
  // and what is wrong with the files inside gives 9, or 23 for "version".
  const struct {
    const char* flaw;
    int code;
  } kFlaws[] = {{"digest", 5},   {"archive", 7}, {"path", 7},    {"link", 9},
                {"unsigned", 9}, {"foreign", 9}, {"changed", 9}, {"version", 23}};
  // One IVM object serves all rounds, so a refusal also must not disturb the next download. The
  // listing is compared after each, so that a leftover is blamed on the flaw that caused it.
  for (const auto& [flaw, expected] : kFlaws) {
    EXPECT_EQ(code(Package("PB", {{"version", "99.0.0"}, {"bad", flaw}})), expected) << flaw;
    EXPECT_EQ(TreeOf(libraries_), before) << flaw;
  }

  const Archive nested, empty;
  // The library lies two folders deep and has its extension in capitals. It must still be
  // recognised as code and refused like the flaw "unsigned", with 9.
  Write(nested / "Resources/bin/libx.DYLIB", "unsigned");
  EXPECT_EQ(code(Package("PB.zip", nested)), 9);
  // "file" is a folder, so the archive holds entries but no file at all, which has a code of its
  // own, 15.
  fs::create_directories(empty / "Resources/bin/file");
  EXPECT_EQ(code(Package("PB.zip", empty)), 15);
  EXPECT_EQ(TreeOf(libraries_), before);
}

TEST_F(Roads, ATextIsNoModuleAndNoCopyUnderAnotherName) {
  const Owned<IVM> versions = Versions();
  server_.answer = [](const std::string&) {
    return R"({"COMMON":[{"FUNCNAME":"good","VER":"1.0.0"}]})";
  };
  // Both files carry the version 1.0.0 that the server offers, but neither is named libgood.dylib:
  // this one goes on after the extension, the next lacks the "lib". Were one of them taken,
  // loVersion would be "1.0.0".
  Write(libraries_ / "libgood.dylib.txt", "mac-code-version=1.0.0;");
  WriteCode(libraries_ / "good.dylib", "1.0.0");
  versions->SetTalveronVersionLocal();
  versions->SendT2AndParseData();
  IVM::AddFeatsForSSD common;
  versions->GetBasicSpecific(common);
  EXPECT_EQ(common.feats.at(0).loVersion, "");
}

// An archive says which rights its folders get.
TEST_F(Roads, AReadOnlyFolderStopsNoLaterUpdate) {
  server_.answer = [](const std::string&) { return kModuleOffer; };
  const Owned<IVM> versions = Versions();
  versions->SendT2AndParseData();
  // Without the right to write, an ordinary user can't delete what is in a folder. If unpacking
  // keeps these rights, clearing the staging folder fails unless the right is given back first,
  // and each later download would find the old content in its way.
  const Archive locked;
  Write(locked / "outer/inner/readme.txt", "");
  for (const char* folder : {"outer/inner", "outer"})
    fs::permissions(locked / folder, fs::perms::owner_read | fs::perms::owner_exec);
  const Offer bad = Package("PB.zip", locked), module = Package("PB", {{"version", "99.0.0"}}),
              firmware =
                  Package("FWUP", {{"model", "Orvenda SSD 901"}, {"flasher", "recordflash"}});
  // Root isn't held back by such rights, so the steps run in a child that obeys them, which leaves
  // this process as it was. Failed expectations in the child are not counted here; its exit status
  // has to carry them over.
  const int status = StatusOf(Child([&] {
    ObeyRightsOfFiles();
    EXPECT_EQ(versions->DownloadFeatureFromServer(bad.url.c_str(), bad.digest.c_str()), 1);
    // The result is left open on purpose: what counts is that the next download and installation
    // succeed.
    versions->ChangeFeatureFile(true, false);
    EXPECT_EQ(versions->DownloadFeatureFromServer(module.url.c_str(), module.digest.c_str()), 1);
    EXPECT_EQ(versions->ChangeFeatureFile(true, false), 1);

    // The same archive by the firmware's way: it contains no firmware and gives no path, and again
    // the next one must not suffer from it.
    EXPECT_EQ(versions->DownloadFirmwareFromServer(bad.url.c_str(), bad.digest), L"");
    EXPECT_NE(versions->DownloadFirmwareFromServer(firmware.url.c_str(), firmware.digest), L"");
  }));
  EXPECT_EQ(status, 0);
}

// Neither a server nor an archive is believed about it.
TEST_F(Roads, NothingGetsLargerThanItMay) {
  const Archive archive;
  // 4 << 20 is 4,194,304 bytes, but zeros pack so well that the archive stays below 1 << 20, or
  // 1,048,576. One file thus serves both limits: small enough to fetch, too large to unpack.
  Write(archive / "zeros.txt", std::string(4 << 20, '\0'));
  Package("a.zip", archive);
  const fs::path file = product_ / "a.zip";
  const auto fetch = [&](uint64_t mostBytes) {
    return FetchFile(platform_.get(), "http://server/a.zip", file, mostBytes, Waiting(1min));
  };
  // FetchFile() returns nullptr for success and something else for a failure. The archive is
  // larger than 10 bytes and smaller than 1,048,576, so only the first limit stops it.
  EXPECT_NE(fetch(10), nullptr);
  EXPECT_EQ(fetch(1 << 20), nullptr);

  const Owned<ICPLSystem> system = Make<ICPLSystem>(*platform_);
  // The first run has no limit set here and succeeds, which shows that the second fails because of
  // mostWritten alone: 4,194,304 bytes would be written where 1,048,576 are allowed.
  CPLProcessInfo unzip = UnzipProcess(file.wstring(), (product_ / "unpacked").wstring(), 60);
  EXPECT_TRUE(system->ExecuteProcess(unzip, nullptr));
  unzip.mostWritten = 1 << 20;
  EXPECT_FALSE(system->ExecuteProcess(unzip, nullptr));
}

TEST_F(Roads, ModuleIsCheckedAgainWhenItIsInstalled) {
  server_.answer = [](const std::string&) { return kModuleOffer; };
  const Owned<IVM> versions = Versions();
  versions->SendT2AndParseData();
  // The staging folder lies inside libraries_ and doesn't exist yet, so the comparison at the end
  // also demands that the refusal removes it.
  const auto before = TreeOf(libraries_);
  const Offer offer = Package("PB", {{"version", "99.0.0"}});
  ASSERT_EQ(versions->DownloadFeatureFromServer(offer.url.c_str(), offer.digest.c_str()), 1);
  // Added after the download has checked everything. The file names a fitting version but is plain
  // text, so the installation must look at each staged library again and not rely on the earlier
  // result.
  Write(staged_ / "libother.dylib", "mac-code-version=99.0.0;");
  EXPECT_EQ(versions->ChangeFeatureFile(true, false), 2);
  EXPECT_EQ(versions->GetDetailErrorCode(), 9);
  EXPECT_EQ(TreeOf(libraries_), before);
}

TEST_F(Roads, AFailedDownloadIsTriedSevenTimes) {
  const Owned<IVM> versions = Versions();
  std::wstring folder, image;
  EXPECT_EQ(versions->DownloadFeatureFromServer(L"http://server/none.zip", ""), 2);
  // Each call of Tries() starts the count anew: it gives 7 after each of the three downloads and
  // not 7, 14 and 21.
  EXPECT_EQ(Tries(), 7u);
  EXPECT_EQ(versions->GetDetailErrorCode(), 4);
  EXPECT_EQ(versions->DownloadFirmwareFromServer(L"http://server/none.zip", ""), L"");
  EXPECT_EQ(Tries(), 7u);
  EXPECT_EQ(versions->DownloadPortableImageFromServer(L"http://server/none.zip", "", folder, image),
            2);
  EXPECT_EQ(Tries(), 7u);
  const std::wstring server = L"http://server/";
  // No usable file name can be had from these URLs; the last one has 256 characters, one more than
  // common file systems allow. Five URLs by three kinds of download make 15 refusals, and the
  // count of 0 below shows that none of them reached the server.
  for (const std::wstring& url :
       {L""s, server, server + L"..", server + L"PB_ac0c5ec9278b4ecdb6a62efd8f32147f.zip",
        server + std::wstring(256, L'x')}) {
    EXPECT_EQ(versions->DownloadFeatureFromServer(url.c_str(), ""), 2);
    EXPECT_EQ(versions->DownloadFirmwareFromServer(url.c_str(), ""), L"");
    EXPECT_EQ(versions->DownloadPortableImageFromServer(url.c_str(), "", folder, image), 2);
  }
  EXPECT_EQ(Tries(), 0u);
}

TEST_F(Roads, NoDownloadOutlastsItsTimeOrTheService) {
  const Offer offer = Package("PB", {{"version", "99.0.0"}});
  Write(hold_, "");  // the server never ends
  FunctionManager functions;
  functions.SetCPL(platform_.get());
  std::wstring folder, name;
  // The 100 ms are for the download as a whole. Were they for each try, Tries() would give more
  // than 1.
  EXPECT_EQ(functions.FunctionDownloadAndUnzipExecute(offer.url, offer.digest, folder, name,
                                                      Waiting(100ms)),
            FAIL_DOWNLOAD);
  EXPECT_EQ(Tries(), 1u);

  // Declared before versions, which keeps a pointer to it, so that it is destroyed later.
  std::atomic<bool> stop{false};
  const Owned<IVM> versions = Versions();
  versions->SetStopFlag(&stop);
  EXPECT_EQ(
      versions->DownloadFeatureFromServer(offer.url.c_str(), offer.digest.c_str(), Waiting(100ms)),
      2);
  EXPECT_EQ(Tries(), 1u);
  // A thread of its own is needed, as this one has to set the flag while the download is still
  // under way. The loop below waits for the first try; a flag set earlier could prevent it, and
  // Tries() would not give 1.
  auto running = std::async(std::launch::async, [&] {
    return versions->DownloadFeatureFromServer(offer.url.c_str(), offer.digest.c_str());
  });
  while (!fs::exists(tries_)) std::this_thread::yield();
  stop = true;
  // hold_ still exists, so the server can't have ended the download: if it is ready, the flag did
  // it.
  EXPECT_EQ(running.wait_for(kPatience), std::future_status::ready);
  // Comes before get(), which would otherwise wait for good if the flag had no effect.
  fs::remove(hold_);
  EXPECT_EQ(running.get(), 2);
  EXPECT_EQ(Tries(), 1u);
}

// With the maker's own download program and server.
TEST_F(Roads, UpdatesComeOverTheNetwork) {
  fs::remove(libraries_ / "filefetcher");
  for (const char* name : {"filefetcher", "Tools"})
    fs::create_symlink(built_ / name, libraries_ / name);
  const Servers servers;
  server_.answer = [](const std::string&) { return kModuleOffer; };
  const Owned<IVM> versions = Versions();
  versions->SendT2AndParseData();

  const Offer module = OfferOf(MakePackage(servers.catalogue, "PB", {{"version", "99.0.0"}}));
  ASSERT_EQ(versions->DownloadFeatureFromServer(module.url.c_str(), module.digest.c_str()), 1);
  EXPECT_EQ(versions->ChangeFeatureFile(true, false), 1);
  const Offer firmware = OfferOf(MakePackage(
      servers.catalogue, "FWUP", {{"model", "Orvenda SSD 901"}, {"flasher", "recordflash"}}));
  EXPECT_NE(versions->DownloadFirmwareFromServer(firmware.url.c_str(), firmware.digest), L"");
  // One for the module and one for the firmware; a repeated try would add a third.
  EXPECT_EQ(control::Records("fetch").size(), 2u);
}

// Also one that comes while the last try succeeds.
TEST_F(Roads, AStopIsForOneDownload) {
  const Owned<IVM> versions = Versions();
  const Offer offer = Package("PB", {{"version", "99.0.0"}});
  std::wstring folder, image;
  const auto download = [&] {
    return versions->DownloadPortableImageFromServer(offer.url.c_str(), offer.digest, folder,
                                                     image);
  };
  // A stop that comes before its download ends it without a single try.
  versions->SetDownloadRetryFlag(false, kImageDownload);
  EXPECT_EQ(download(), 2);
  EXPECT_EQ(versions->GetDetailErrorCode(), 5);
  EXPECT_EQ(Tries(), 0u);

  versions->SetDownloadRetryFlag(false, kInstallerDownload);
  // Also shows that the first stop was used up by the download it ended.
  EXPECT_EQ(download(), 1) << "it was meant for another one";

  EXPECT_EQ(Tries(), 1u);
  Write(hold_, "");
  auto running = std::async(std::launch::async, download);
  while (!fs::exists(tries_)) std::this_thread::yield();
  // hold_ keeps the download inside its try, so the stop surely comes in the middle. The try may
  // then finish, and its success counts.
  versions->SetDownloadRetryFlag(false, kImageDownload);
  fs::remove(hold_);
  EXPECT_EQ(running.get(), 1);
  // The late stop stopped nothing, and must not be kept for this download either.
  EXPECT_EQ(download(), 1);
  EXPECT_EQ(versions->ValidateZipFile(image.c_str(), offer.digest), 1);
  EXPECT_EQ(versions->ValidateZipFile(image.c_str(), ""), 2);
}

TEST_F(Roads, FirmwareComesWithItsFlasher) {
  const Owned<IVM> versions = Versions();
  const auto download = [&](const Offer& offer) {
    return fs::path(versions->DownloadFirmwareFromServer(offer.url.c_str(), offer.digest));
  };
  const PackageOptions options = {{"model", "Orvenda SSD 901"}, {"flasher", "recordflash"}};
  const fs::path package = download(Package("FWUP", options));
  EXPECT_TRUE(fs::is_regular_file(package));
  // The folder of the last package is used again. The second download has to give the same path,
  // in spite of the leftover.
  Write(package.parent_path() / "libold.dylib", "left by an earlier download");
  EXPECT_EQ(download(Package("FWUP", options)), package);
  EXPECT_FALSE(fs::is_symlink(libraries_ / "librecordflash.dylib")) << "is the old one";

  // Taken only now, because the flasher that came with the good package belongs to the expected
  // state.
  const auto before = TreeOf(libraries_);
  PackageOptions foreign = options;
  foreign["bad"] = "foreign";
  EXPECT_EQ(download(Package("FWUP", foreign)), "");
  EXPECT_EQ(versions->GetDetailErrorCode(), 9);
  const Archive without, same;
  // A sound library alone is no firmware. It must not be installed, and its folder has to
  // disappear as well.
  WriteCode(without / "libnew.dylib", "1.0.0");
  EXPECT_EQ(download(Package("a.zip", without)), "") << "without a package";
  EXPECT_EQ(versions->GetDetailErrorCode(), 15);
  EXPECT_FALSE(fs::exists(package.parent_path()));
  EXPECT_EQ(TreeOf(libraries_), before);

  // The file inside has the name of the archive itself. Reading "firmware" proves that the path
  // leads to the unpacked file and not to the downloaded archive.
  Write(same / "a.zip", "firmware");
  EXPECT_EQ(ReadWholeFile(download(Package("a.zip", same))), "firmware");

  const Offer older = Package("FWUP", options);
  // The installed flasher is now newer than the packaged one. The firmware is still delivered, but
  // the newer library stays.
  WriteCode(libraries_ / "librecordflash.dylib", "99.0.0");
  EXPECT_EQ(download(older), package);
  EXPECT_EQ(mac::CodeVersion(libraries_ / "librecordflash.dylib"), "99.0.0");
}

// Adds an installer to what the server offers and plays the update through. The server's answer
// reads offer_ at the time of each request, so a test may change it between two updates. Members
// are initialised before the constructor's body runs, so versions_ is ready for its first request
// there.
class Application : public Roads {
 protected:
  Application() {
    server_.answer = [this](const std::string& request) -> std::string {
      // Only the request "U1" asks for the package itself; any other gets the list of versions.
      if (Parsed(request)["MSG"] != "U1")
        return R"({"COMMON":[{"FUNCNAME":"INSTALLER","VER":"99.0.0"},
                             {"FUNCNAME":"PB","VER":"99.0.0"}]})";
      Json::Value answer;
      answer["MSG"] = "V1";
      answer["UPDATERES"].append(offer_);
      return JsonText(answer);
    };
    versions_->SendT2AndParseData();
  }

  // Inside this class the name hides the type Offer, so tests of this fixture write auto for what
  // Package() returns. AVAIL has to be 0 for an offer that may be taken; with 1, the first
  // operation ends in 6.
  void Offer(const PackageOptions& options) {
    offer_ = MakePackage(catalogue_, "INSTALLER", options);
    offer_["AVAIL"] = 0;
  }
  // The operation that fails, from 1 on, and its result; {0, 0} when the installer runs.
  std::pair<int, int> Update() {
    int step = 0;
    // The order is fixed, as each operation uses what the one before has left. The first result
    // other than 1 ends the update: {3, 8} means that TalveronValidateHash() returned 8 and
    // nothing was unpacked or opened.
    for (const auto operation :
         {&IVM::GetV1FromServer, &IVM::DownloadTalveronFromServer, &IVM::TalveronValidateHash,
          &IVM::TalveronUnZip, &IVM::ExecuteTalveronInstaller}) {
      ++step;
      const int result = (versions_.get()->*operation)();
      if (result != 1) return {step, result};
    }
    return {0, 0};
  }

  const Owned<IVM> versions_ = Versions();
  const fs::path folder_ = product_ / "Site Link";
  Json::Value offer_;
};

TEST_F(Application, InstallerIsOpened) {
  const PackageOptions options = {{"version", "99.0.0"}};
  Write(folder_ / ".DS_Store", "left by others");
  Offer(options);
  EXPECT_EQ(Update(), std::pair(0, 0));
  const auto opened = control::Records("open");
  ASSERT_EQ(opened.size(), 1u);
  EXPECT_EQ(opened[0]["path"].asString(), folder_ / "Orvenda_Talveron_Installer.pkg");
  EXPECT_EQ(Reports(), std::vector({400}));

  const struct {
    const char* flaw;
    std::pair<int, int> result;
  } kFlaws[] = {{"digest", {3, 8}}, {"archive", {4, 9}}, {"link", {4, 9}}, {"unsigned", {4, 9}}};
  // Each round meets a folder that the one before has left, at first the one with the opened
  // installer. It must be empty after a refusal, .DS_Store included.
  for (const auto& [flaw, result] : kFlaws) {
    PackageOptions bad = options;
    bad["bad"] = flaw;
    Offer(bad);
    EXPECT_EQ(Update(), result) << flaw;
    EXPECT_TRUE(fs::is_empty(folder_)) << flaw;
  }
  // The list still promises 99.0.0, so the update starts and passes three operations; only the
  // unpacked installer shows its real version.
  Offer({{"version", "5.0.0"}});  // older than the application, whatever the server says
  EXPECT_EQ(Update(), std::pair(4, 9));
  offer_["AVAIL"] = 1;
  EXPECT_EQ(Update(), std::pair(1, 6));
  EXPECT_EQ(Reports().size(), 1u);
}

TEST_F(Application, InstallerIsCheckedAgainWhenItIsOpened) {
  Offer({{"version", "99.0.0"}});
  // All but the last operation, so that the file can be exchanged between the check and the
  // opening.
  for (const auto operation : {&IVM::GetV1FromServer, &IVM::DownloadTalveronFromServer,
                               &IVM::TalveronValidateHash, &IVM::TalveronUnZip})
    ASSERT_EQ((versions_.get()->*operation)(), 1);
  Write(folder_ / "Orvenda_Talveron_Installer.pkg", "another's");
  EXPECT_EQ(versions_->ExecuteTalveronInstaller(), 2);
  // Asked again with nothing written in between, it must still refuse; the report is 425 this time
  // instead of 409.
  EXPECT_EQ(versions_->ExecuteTalveronInstaller(), 2);
  WriteCode(folder_ / "Orvenda_Talveron_Installer.pkg", "5.0.0");  // older than the application
  EXPECT_EQ(versions_->ExecuteTalveronInstaller(), 2);
  EXPECT_TRUE(control::Records("open").empty());
  EXPECT_EQ(Reports(), std::vector({409, 425, 409}));
}

TEST_F(Application, AReadOnlyFolderStopsNoLaterInstaller) {
  const Archive locked;
  Write(locked / "folder/script", "it would be refused with each later installer, too");
  fs::permissions(locked / "folder", fs::perms::owner_read | fs::perms::owner_exec);
  // Offer() takes options and no archive of one's own, so the package and AVAIL are set by hand.
  offer_ = MakePackage(catalogue_, "INSTALLER", "99.0.0", locked);
  offer_["AVAIL"] = 0;
  const int status = StatusOf(Child([&] {
    ObeyRightsOfFiles();
    EXPECT_EQ(Update(), std::pair(4, 9));
    Offer({{"version", "99.0.0"}});
    EXPECT_EQ(Update(), std::pair(0, 0));
  }));
  EXPECT_EQ(status, 0);
}

// The Finder adds files of its own, and on exFAT each file may be executed.
TEST_F(Application, ArchivesThatWerePackedOnAMacAreTaken) {
  const auto rights = [](const fs::path& file) {
    return static_cast<unsigned>(fs::status(file).permissions());
  };
  // One archive for all three ways: it holds a module, an installer and a firmware package, so
  // each has to pick its own and put up with the rest.
  const Archive archive;
  WriteCode(archive / "libPBF.dylib", "99.0.0");
  WriteCode(archive / "Orvenda_Talveron_Installer.pkg", "99.0.0");
  // None of these is signed. The names with "._" are the Mac's companion files for metadata; two
  // of them end like a library or a package and must not be taken for one.
  for (const char* file :
       {"firmware.zip", "Resources/a.png", "Resources/.DS_Store", "__MACOSX/Resources/._a.png",
        ".DS_Store", "._libPBF.dylib", "._firmware.zip"})
    Write(archive / file, "unsigned");
  // As on exFAT, everything gets 0777, so the right to execute can't tell code from a picture.
  for (const auto& file : fs::recursive_directory_iterator(archive / ""))
    fs::permissions(file, fs::perms::all);

  const auto module = Package("PB.zip", archive);
  ASSERT_EQ(versions_->DownloadFeatureFromServer(module.url.c_str(), module.digest.c_str()), 1);
  EXPECT_EQ(versions_->ChangeFeatureFile(true, false), 1);
  const fs::path resources = libraries_.parent_path() / "Resources";
  // The picture arrived with 0777, and 0644 shows that the rights are set anew on installation.
  EXPECT_EQ(rights(resources / "a.png"), 0644u);
  EXPECT_FALSE(fs::exists(resources / ".DS_Store") || fs::exists(libraries_ / "__MACOSX"));
  EXPECT_NE(versions_->DownloadFirmwareFromServer(module.url.c_str(), module.digest), L"");
  offer_ = MakePackage(catalogue_, "INSTALLER", "99.0.0", archive);
  offer_["AVAIL"] = 0;
  EXPECT_EQ(Update(), std::pair(0, 0));

  // It reaches nothing outside.
  fs::remove_all(archive / "__MACOSX");
  // Whoever clears away __MACOSX through this link would delete the installed Resources, and
  // whoever sets the rights of b.png through its link would turn the 0700 of filefetcher into
  // 0644. The last two lines look for just that.
  fs::create_directory_symlink(resources, archive / "__MACOSX");
  fs::create_symlink(libraries_ / "filefetcher", archive / "b.png");
  const auto linked = Package("PB.zip", archive);
  EXPECT_EQ(versions_->DownloadFeatureFromServer(linked.url.c_str(), linked.digest.c_str()), 2);
  EXPECT_EQ(versions_->GetDetailErrorCode(), 9);
  EXPECT_EQ(rights(libraries_ / "filefetcher"), 0700u);
  EXPECT_TRUE(fs::exists(resources / "a.png"));
}

TEST_F(Application, FailedDownloadIsReported) {
  Offer({{"version", "99.0.0"}});
  // Removed only after the offer was made: the server still answers the first operation, and the
  // second finds nothing to fetch.
  fs::remove_all(catalogue_);
  EXPECT_EQ(Update(), std::pair(2, 2));
  EXPECT_EQ(Reports(), std::vector({404}));
}

}  // namespace
