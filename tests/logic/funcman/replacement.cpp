// New files are put in place all at once, or not at all, whenever a file call fails or the process
// ends.

#include <sys/resource.h>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/VERMGR/downloaded_files.h"
#include "Dev/BL/VERMGR/file_replacement.h"
#include "Dev/BL/VERMGR/sign_checker.h"
#include "mac/bundle.h"
#include "tests/logic/funcman/product.h"
#include "tests/support/file_faults.h"
#include "tests/support/ordinary_user.h"

namespace {

// The target is removed first, so that no file of an earlier state remains in the copy. Links are
// copied as links, which matters because the product's own libraries are linked into the folder.
void Copy(const fs::path& from, const fs::path& to) {
  fs::remove_all(to);
  fs::create_directories(to.parent_path());
  fs::copy(from, to, fs::copy_options::recursive | fs::copy_options::copy_symlinks);
}

// A module of a library and a picture. The new one has a library, a program and a folder more.
// Somebody without a key has given the picture a version, and put a folder where the program
// belongs.
class Replacing : public Product {
 protected:
  Replacing() {
    WriteCode(libraries_ / "libmod.dylib", "1.0.0");
    // Its claim of version 999 is unsigned. If it counted, the new picture would look older than
    // the old one.
    Write(application_ / "Resources/a.png", "old, mac-code-version=999;");
    // `tool` is a folder here and a program in the new module, so a whole folder has to make room
    // for a file.
    WriteCode(libraries_ / "tool/more/libmod.dylib", "0.9.0");
    // This is the state that the tests go back to, so it must be taken after the old module is
    // complete and before anything is staged.
    Copy(application_, saved_);

    WriteCode(new_ / "libmod.dylib", "2.0.0");
    WriteCode(new_ / "libmore.dylib", "2.0.0");
    WriteCode(new_ / "tool", "1.0.0");
    Write(new_ / "Resources/a.png", "new");
    Write(new_ / "Resources/more/a.png", "new");

    R2 offer;
    offer.ParseJsonString(
        R"({"COMMON":[{"FUNCNAME":"MODE","VER":"1"},{"FUNCNAME":"MOD","VER":"2.0.0"}]})");
    // The offer tells which version MOD is to have. MODE stands before it with a name that begins
    // the same way, so a search by beginning would find the wrong one.
    functions_.SetUpdateFunction(offer);
    functions_.SetCPL(platform_.get());
  }

  eFM_Err Install() {
    return functions_.FunctionAllocateExecute(libraries_.wstring(), L"MOD", false);
  }
  // Does what a start of the product does before its first scan, for modules and for flashers. The
  // tests call it wherever leftovers must be repaired or cleared away before they look.
  void StartAgain() {
    EXPECT_TRUE(functions_.CheckRollbackModuleBeforeFirstScan());
    EXPECT_TRUE(functions_.CheckRollbackFWModuleBeforeFirstScan());
  }
  Tree Installed() const { return TreeOf(application_); }

  // Cuts `install` off at each file call in turn, after `prepare`.
  template <class Prepare, class Install>
  void CutOffEverywhere(Prepare prepare, Install install) {
    // `before` and `after` come from a run that isn't cut off. They are the only two states
    // allowed after any cut.
    const Tree before = Installed();
    prepare();
    install();
    StartAgain();
    const Tree after = Installed();
    // If the installation changed nothing, every comparison below would hold without proving
    // anything.
    ASSERT_NE(before, after);
    int cuts = 0;
    for (const char* kind : {"rename", "remove", "mkdir", "write", "open", "read", "close"}) {
      bool cut = true;
      // Step n cuts at the n-th call of this kind. The steps go up until a run gets through uncut,
      // which means that there are no more such calls.
      for (int step = 1; cut; ++step) {
        Copy(saved_, application_);
        prepare();
        cut = IsCutOff(kind, step, application_, install);
        // What a cut leaves may be incomplete. It is judged only after the next start, which has
        // to complete it or undo it.
        StartAgain();
        const Tree tree = Installed();
        ASSERT_TRUE(tree == before || tree == after) << kind << " " << step;
        cuts += cut;
      }
    }
    // Guards against a run in which the cuts never took hold and all comparisons were of whole
    // installations.
    EXPECT_GT(cuts, 10);
  }

  const fs::path application_ = libraries_.parent_path();
  const fs::path saved_ = product_.parent_path() / "saved", new_ = product_.parent_path() / "new";
  // Install() takes the new files from this folder beside the libraries, named after the module
  // and a mark.
  const fs::path staged_ = libraries_ / (std::string("MOD") + kStagingMark);
  FunctionManager functions_;
};

TEST_F(Replacing, APowerCutLeavesTheOldModuleOrTheNew) {
  CutOffEverywhere([&] { Copy(new_, staged_); }, [&] { Install(); });
}

TEST_F(Replacing, APowerCutLeavesTheOldFlasherOrTheNew) {
  const Archive archive;
  WriteCode(archive / "libmod.dylib", "2.0.0");
  WriteCode(archive / "libflash.dylib", "2.0.0");
  Write(archive / "firmware.zip", "firmware");
  const Offer offer = Package("f.zip", archive);
  // Nothing is prepared, because the call downloads and unpacks the package itself on each round.
  CutOffEverywhere([] {},
                   [&] {
                     std::wstring package;
                     functions_.FirmwareDownloadAndUnzipExecute(offer.url, offer.digest, package,
                                                                Waiting(1min));
                   });
}

// The repair may be cut off, too.
TEST_F(Replacing, ARepairCanBeRepeated) {
  const Tree before = Installed();
  Copy(new_, staged_);
  int last = 1;
  // Looks for the last rename of an installation. If there are five, the run with 6 is the first
  // to get through, and last - 1 is 5.
  while (IsCutOff("rename", last, application_, [&] { Install(); })) {
    Copy(saved_, application_);
    Copy(new_, staged_);
    ++last;
  }
  Copy(saved_, application_);
  Copy(new_, staged_);
  ASSERT_TRUE(IsCutOff("rename", last - 1, application_, [&] { Install(); }));
  // The state of the cut installation replaces the saved one, so that each repair below begins
  // with the same leftovers.
  Copy(application_, saved_);
  for (const char* kind : {"rename", "remove"}) {
    bool cut = true;
    for (int step = 1; cut; ++step) {
      Copy(saved_, application_);
      cut = IsCutOff(kind, step, application_, [&] { StartAgain(); });
      // The first start may have been cut off in the middle of the repair. The second runs to its
      // end and has to reach the old state from wherever that was.
      StartAgain();
      ASSERT_EQ(Installed(), before) << kind << " " << step;
    }
  }
}

// Success is said only of the new module.
TEST_F(Replacing, AFailedFileCallLeavesTheOldModuleOrTheNew) {
  const Tree before = Installed();
  Copy(new_, staged_);
  ASSERT_EQ(Install(), kDone);
  StartAgain();
  const Tree after = Installed();
  int failures = 0;
  for (const char* kind : {"rename", "remove", "mkdir", "write", "open", "read"}) {
    // A failed call doesn't end the process as a cut does, and a run may succeed in spite of it.
    // So the number of steps is fixed and success can't be used to stop.
    for (int step = 1; step < 12; ++step) {
      Copy(saved_, application_);
      Copy(new_, staged_);
      const bool done =
          StatusWith(kind, step, "5", application_, [&] { _exit(Install() != kDone); }) == 0;
      // The child leaves with 0 only if Install() gave kDone, so `done` is what the product itself
      // claimed. The installed files must match that claim.
      failures += !done;
      StartAgain();
      ASSERT_TRUE(Installed() == (done ? after : before)) << kind << " " << step;
    }
  }
  EXPECT_GT(failures, 10);
}

// What can't be moved back at once is brought back later.
TEST_F(Replacing, AFailureBringsTheOldFilesBack) {
  const Tree before = Installed();
  // `filefetcher` is the download program, a plain file, so no folder of that name can be made.
  Write(new_ / "filefetcher/a.png", "can't be put there: that is no folder");
  Copy(new_, staged_);
  EXPECT_EQ(Install(), NO_DESTINATION_FOLDER);
  StartAgain();
  EXPECT_EQ(Installed(), before);

  int later = 0;
  for (int step = 1; step < 12; ++step) {
    Copy(new_, staged_);
    // Each run fails, with or without the fault, since the obstacle is still among the new files.
    // The fault may also hit the renames that bring the old files back.
    EXPECT_EQ(StatusWith("rename", step, "5", application_, [&] { EXPECT_NE(Install(), kDone); }),
              0);
    // Staged files would make the trees differ even where all old files are back.
    fs::remove_all(staged_);
    if (Installed() == before) continue;
    ++later;
    // A start repairs the first such state. Later ones are left as they are, so the next Install()
    // has to cope with them.
    if (later == 1) {
      StartAgain();
      EXPECT_EQ(Installed(), before);
    }
  }
  EXPECT_GT(later, 1);
  fs::remove_all(new_ / "filefetcher");
  Copy(new_, staged_);
  // With the obstacle gone the module goes in, whatever the last failed run has left behind.
  EXPECT_EQ(Install(), kDone);
  EXPECT_EQ(ReadWholeFile(application_ / "Resources/a.png"), "new");
}

// They would else come over the new files at the next start.
TEST_F(Replacing, OldFilesOfAnotherModuleComeBackFirst) {
  const fs::path old = libraries_ / (std::string("OTHER") + kBackupMark);
  WriteCode(old / "libmod.dylib", "0.9.0");
  Write(old / "folder/file", "another file is in the way");
  // A plain file stands where the backup needs a folder, so the old files of OTHER can't all go
  // back, and nothing new may be installed yet.
  Write(libraries_ / "folder", "");
  Copy(new_, staged_);
  EXPECT_EQ(Install(), FAIL_BACKUP);
  fs::remove(libraries_ / "folder");
  // The module wasn't staged again: a refusal for this reason leaves the new files where they are.
  EXPECT_EQ(Install(), kDone);
  StartAgain();
  // A backup still lying there would have put 0.9.0 over this file at the start.
  EXPECT_EQ(mac::CodeVersion(libraries_ / "libmod.dylib"), "2.0.0");
}

TEST_F(Replacing, OldFilesStayUntilTheNewOnesHaveReachedTheDisk) {
  const Tree before = Installed();
  // The fault hits a library, a program and a whole folder in turn, so none of them may be left
  // out when the files are written through to the disk.
  for (const char* file : {"Service/libmod.dylib", "Service/tool", "Resources/more"}) {
    Copy(new_, staged_);
    // In the status of a process the exit code stands in the second byte, hence the shift by 8.
    EXPECT_EQ(StatusWith("write", 1, "5", application_ / file, [&] { _exit(Install()); }),
              FAIL_MOVE << 8)
        << file;
    StartAgain();
    EXPECT_EQ(Installed(), before) << file;
  }
}

TEST_F(Replacing, NothingGetsOlder) {
  const auto version = [&](const char* file) { return mac::CodeVersion(libraries_ / file); };
  const Tree before = Installed();
  Copy(new_, staged_);
  WriteCode(staged_ / "Resources/addon.node", "");  // it could be of any age
  // One file of code without a version is enough to refuse the whole module.
  EXPECT_EQ(Install(), NO_VERSION);
  StartAgain();
  EXPECT_EQ(Installed(), before);

  WriteCode(libraries_ / "libmore.dylib", "2.0.1");  // another module has brought it
  Copy(new_, staged_);
  // The installed libmore.dylib is newer than the one in the package. It stays, and the rest of
  // the module goes in around it.
  EXPECT_EQ(Install(), kDone);
  EXPECT_EQ(version("libmod.dylib"), "2.0.0");
  EXPECT_EQ(version("libmore.dylib"), "2.0.1");

  WriteCode(libraries_ / "libmod.dylib", "2.0.1");
  // Leftovers of the installation above are cleared away before the tree is taken for comparison.
  StartAgain();
  const Tree newer = Installed();
  Copy(new_, staged_);
  Write(staged_ / "Resources/a.png", "as old as the libraries");
  // Now both libraries are newer than the package. The picture has no version that counts, so it
  // is judged by them and refused with the rest.
  EXPECT_EQ(Install(), WRONG_VERSION);
  StartAgain();
  EXPECT_EQ(Installed(), newer);
}

TEST_F(Replacing, ABundleStays) {
  Write(libraries_ / "tool.app/readme.txt", "");
  const Tree before = Installed();
  Copy(new_, staged_);
  WriteCode(staged_ / "tool.app", "1.0.0");
  // The folder `tool` makes room for a program of its name, but a folder that ends in ".app"
  // doesn't, not even for a signed file.
  EXPECT_EQ(Install(), FAIL_BACKUP);
  StartAgain();
  EXPECT_EQ(Installed(), before);
}

// Nobody looks for its libraries in such a folder, but for those of the migration service.
TEST_F(Replacing, AModuleThatWasPackedAsAFolderIsRefused) {
  R2 offer;
  offer.ParseJsonString(R"({"COMMON":[{"FUNCNAME":"MOD","VER":"2.0.0"},
                                      {"FUNCNAME":"MigrationService","VER":"2.0.0"}]})");
  // The offer of the constructor doesn't know MigrationService, so it is replaced by one with both
  // modules.
  functions_.SetUpdateFunction(offer);
  const struct {
    const wchar_t* module;
    const char* library;
    eFM_Err result;
  } cases[] = {{L"MOD", "MOD/libmod.dylib", NO_STAGED_FILES},
               {L"MOD", "Resources/libmod.dylib", kDone},
               {L"MigrationService", "MigrationService/libmod.dylib", kDone}};
  for (const auto& [module, library, result] : cases) {
    WriteCode(libraries_ / (tp_strutils::WideToUTF8(module) + kStagingMark) / library, "2.0.0");
    EXPECT_EQ(functions_.FunctionAllocateExecute(libraries_.wstring(), module, false), result)
        << library;
    StartAgain();  // or the files of a refused one would be in the next
  }
}

// An archive says which rights its files get, and nobody signs that.
TEST_F(Replacing, ProgramsCanBeStarted) {
  Copy(new_, staged_);
  // The program arrives without the right to be executed, and is installed with 0755 all the same.
  fs::permissions(staged_ / "tool", fs::perms::owner_read);
  EXPECT_EQ(Install(), kDone);
  EXPECT_EQ(fs::status(libraries_ / "tool").permissions(), static_cast<fs::perms>(0755));
}

TEST_F(Replacing, CopiesOfSignedFilesTakeUpNoRoom) {
  Copy(new_, staged_);
  for (const char* folder : {"a", "b"}) Copy(new_ / "tool", staged_ / folder / "tool");
  EXPECT_EQ(Install(), kDone);
  Copy(new_ / "tool", staged_ / "c/tool");
  EXPECT_EQ(Install(), kDone);
  // The program and its copies in a, b and c are one file under four names.
  EXPECT_EQ(fs::hard_link_count(libraries_ / "tool"), 4u);
  WriteCode(staged_ / "a/tool", "2.0.0");
  EXPECT_EQ(Install(), kDone);
  // Replacing a/tool must give that name a new file. Writing into the old one would have changed
  // all four.
  EXPECT_EQ(mac::CodeVersion(libraries_ / "tool"), "1.0.0");
}

// Whatever comes, and however often.
TEST_F(Replacing, UnsignedFilesHaveLittleRoom) {
  const auto install = [&](const std::string& file, uintmax_t megabytes) {
    Write(staged_ / file, "");
    // Sets the length without writing the content, so hundreds of megabytes cost the test little
    // time.
    fs::resize_file(staged_ / file, megabytes << 20);
    return Install();
  };
  const auto size = [&](const char* file) {
    std::error_code missing;
    // A missing file gives no exception here but the largest number, which no expected size can
    // match.
    return fs::file_size(libraries_ / file, missing) >> 20;
  };
  EXPECT_EQ(install("a.png", 320), kDone);
  Copy(new_, staged_);
  // 320 and 240 make 560, which is too much. The picture is left out, but the signed files that
  // came with it are installed.
  EXPECT_EQ(install("b.png", 240), kDone);
  EXPECT_EQ(mac::CodeVersion(libraries_ / "libmod.dylib"), "2.0.0");
  EXPECT_FALSE(fs::exists(libraries_ / "b.png"));
  // Now the picture is all there is, so leaving it out leaves nothing to install. A folder further
  // down doesn't help, as the next line shows.
  EXPECT_EQ(install("b.png", 240), NO_STAGED_FILES);
  EXPECT_EQ(install("Resources/Feature/b.png", 240), NO_STAGED_FILES);
  // 320 and 160 make 480, which fits.
  EXPECT_EQ(install("b.png", 160), kDone);
  // A file that is replaced counts with its new size only: 353 and 160 make 513 and are refused,
  // 351 and 160 make 511 and fit.
  EXPECT_EQ(install("a.png", 353), NO_STAGED_FILES);
  EXPECT_EQ(install("a.png", 351), kDone);
  EXPECT_EQ(size("a.png") + size("b.png"), 511u);

  StartAgain();
  const size_t before = EntriesOf(libraries_).size();
  for (int i = 0; i < 64; ++i) Write(staged_ / ("empty" + std::to_string(i) + ".txt"), "");
  EXPECT_EQ(Install(), kDone);
  StartAgain();
  // The files are empty, so their size can't be what stops them. Their number is limited as well.
  EXPECT_LT(EntriesOf(libraries_).size(), before + 64) << "each takes its time";
}

// Also those of an archive that was refused.
TEST_F(Replacing, UnpackedFoldersGoWhateverTheyHold) {
  const fs::path folder = product_ / "unpacked", other = product_ / "other";
  Write(other / "file", "");
  fs::create_directory(folder);
  // The link leads out of the folder. It has to be removed itself, and what it points to must
  // stay.
  fs::create_directory_symlink(other, folder / "link");
  fs::path deepest = folder;
  // The 300 levels are more than the 256 files that may be open below, so a removal that keeps
  // each level open on its way down would fail.
  for (int i = 0; i < 300; ++i) deepest /= "d";
  fs::create_directories(deepest);
  const rlimit fewFiles{256, 256};  // that may be open at once, as on a Mac
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &fewFiles), 0);
  EXPECT_TRUE(RemoveUsedFiles(folder));
  EXPECT_FALSE(fs::exists(folder));
  EXPECT_TRUE(fs::exists(other / "file"));
}

// The next download of its kind would else find them in the way, after each start.
TEST_F(Replacing, AStartRemovesWhatAKilledOneHasUnpacked) {
  // The rights of a folder don't hold back root, for whom the locked folders below would be no
  // obstacle.
  ObeyRightsOfFiles();
  const fs::path firmware = product_ / (std::string("Firmware") + kStagingMark);
  for (const fs::path& folder : {staged_, libraries_ / kArchives, firmware}) {
    Write(folder / "locked/readme.txt", "");
    // Without the right to write, nothing can be removed from the folder until that right has been
    // given back.
    fs::permissions(folder / "locked", fs::perms::owner_read | fs::perms::owner_exec);
  }
  StartAgain();
  for (const fs::path& folder : {staged_, libraries_ / kArchives, firmware})
    EXPECT_FALSE(fs::exists(folder)) << folder;
}

TEST_F(Replacing, OnlyTheMakersFilesAndHarmlessOnesPass) {
  const fs::path folder = product_ / "unpacked";
  // Each check begins with a fresh copy of the new module, which passes as it is, so the answer
  // depends on what `add` has put there.
  const auto passes = [&](auto add) {
    Copy(new_, folder);
    add();
    return SignCheck(folder);
  };
  const struct {
    const char* path;
    bool harmless;
  } kUnsigned[] = {{"readme.txt", true},
                   {"Resources/en.lproj/Texts.strings", true},
                   {"1/2/3/4/5/6/7/8/9/10/11/12/13/14/15/16/17/18/19/20/readme.txt", false},
                   {"readme", false},
                   {"Resources/main.js", false},
                   {"installation.json", false},
                   {"own.crt", false},
                   {"Resources/a.app/a.png", false},
                   {"mod_ac0C5EC9278B4ECDB6A62EFD8F32147F/a.png", false},
                   {"mod_074765C2D2084E449CC555D7C7F2E7F4/a.png", false}};
  // Names from a structured binding can't be captured by reference before C++20, so the path is
  // made in the capture itself.
  for (const auto& [path, harmless] : kUnsigned)
    EXPECT_EQ(passes([&, file = folder / path] { Write(file, "unsigned"); }), harmless) << path;

  EXPECT_TRUE(passes([&] { WriteCode(folder / "Tools/tool/bin/tool", "2.0.0"); }));
  // This program is signed just like the one above. Only the place differs, and that is enough to
  // refuse it.
  EXPECT_FALSE(passes([&] { WriteCode(folder / "tools/tool", "2.0.0"); }));
  // The signature is intact but names libmod.dylib, so it doesn't fit the new name of the file.
  EXPECT_FALSE(passes([&] { fs::copy_file(folder / "libmod.dylib", folder / "libold.dylib"); }));
  // Even a link that stays within the folder is refused.
  EXPECT_FALSE(passes([&] { fs::create_symlink("Resources", folder / "inside"); }));
  EXPECT_FALSE(passes([&] {
    // The folders are empty and hold nothing unsigned; their number alone is too much.
    for (int i = 0; i < 1000; ++i) fs::create_directory(folder / std::to_string(i));
  }));
  EXPECT_FALSE(passes([&] {
    Write(folder / "tool.txt", "#!/bin/sh");
    // A text passes by its ending, as readme.txt does, but not once it can be executed.
    fs::permissions(folder / "tool.txt", fs::perms::owner_exec, fs::perm_options::add);
  }));
}

}  // namespace
