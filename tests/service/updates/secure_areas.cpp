// The image for a reverted drive, and the folder that it shares with updates of portable drives.

#include <fstream>
#include <future>

#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/host.h"
#include "tests/service/updates/workshop.h"
#include "tests/support/freed_memory.h"
#include "tests/support/ordinary_user.h"
#include "tests/support/update_packages.h"

using testing::ElementsAre;
namespace fs = ghc::filesystem;

namespace {

// Plays the revert of a drive against an update manager whose server merely copies a local zip. A
// request made with Ask runs through the manager, which calls back into at_.server where it needs
// something, and ends as a message to the feature, from which Ask reads the answer. An image that
// was delivered keeps the folder taken until EndRevert or DeleteSAreaFiles, so a second request
// before that gets 6. Update comes to the same folder from the other side and gets 7 while a
// revert has it.
class SecureAreas : public testing::Test {
 protected:
  SecureAreas() {
    control::SetClockSpeed(50);
    at_.Add({{"SAREA", "00000000_00010203"}});
    // The manager takes this apart at the underscores: first the digest, then the key that opens
    // the package. The tail shows that a further part does no harm.
    at_.server.answer.hash = "digest_" + package_.key + "_more";
    at_.server.folder = tp_strutils::UTF8ToWide(Folder() + "/");
    at_.server.package = tp_strutils::UTF8ToWide(Folder() + "/area.zip");
    at_.server.fetch = [this] { return Fetch(); };
  }

  static std::string Folder() {
    return tp_strutils::WideToUTF8(OSAL::SystemUtilsImplMac::GetCommonAppStorageDir()) +
           "/Orvenda/Orvenda Talveron/B0ED1BB6-0C9B-467B-AA1A-D27AE44DCEBA";
  }
  bool Fetch() {
    fs::create_directories(Folder());
    return fs::copy_file(package_.file, Folder() + "/area.zip",
                         fs::copy_options::overwrite_existing);
  }

  // What the feature is answered.
  Json::Value Ask(unsigned char disk = 0, const std::string& folder = "",
                  const std::string& package = "", const std::string& digest = "digest") {
    at_.manager->OnRequest_SAreaDownload(disk, "PSID", true, false, folder, package, digest,
                                         package_.key);
    // Calls holds all that was sent so far, so the new answer is the last one. Messages with a
    // single field are cancels and are dropped first. The count must then have grown by exactly
    // one: a request is answered neither twice nor not at all.
    auto answers = at_.modules.Calls("SendP2FMessage " + std::string(product::FeatureId("PR")));
    const auto isCancel = [](const std::string& text) { return ParseJson(text)->size() == 1; };
    answers.erase(std::remove_if(answers.begin(), answers.end(), isCancel), answers.end());
    EXPECT_EQ(answers.size(), ++answers_);
    return ParseJson(answers.back()).value();
  }
  unsigned Result() { return Ask()["REQ_RESULT"].asUInt(); }

  // As the feature does: when a run begins, and whatever became of the drive.
  void BeginRevert() {
    at_.manager->SetStageUpdateStatus("PSIDRevertOpr_Stage_1_Validate_PSID", "PSIDRevertOpr");
  }
  void EndRevert() {
    at_.manager->SetStageUpdateStatus("PSIDRevertOpr_Stage_5_RIRA_Revert_Completed",
                                      "PSIDRevertOpr");
  }
  std::string Update() {
    at_.manager->UpdateRIRA(0);
    return at_.heard.Result();
  }

  Workshop at_;
  const UpdatePackage package_ = Downloaded(
      "SAREA", {{"model", product::IdentityOf("usb-nvme").model}, {"version", "00010203"}});

 private:
  size_t answers_ = 0;
};

}  // namespace

TEST_F(SecureAreas, WaitForTheirDrive) {
  const Json::Value answer = Ask();
  EXPECT_EQ(answer["REQ_RESULT"], 1);
  EXPECT_EQ(answer["PR_CMD_TYPE"], 3);
  EXPECT_EQ(answer["PR_PSID"], "PSID");
  EXPECT_EQ(answer["PR_HASH_STR"], "digest");
  EXPECT_EQ(answer["PR_KEY_STR"], package_.key);
  EXPECT_EQ(answer["ZIP_PATH"], Folder() + "/area.zip");
  const std::string image = answer["IMAGE_PATH"].asString(),
                    folder = answer["IMAGE_DIR"].asString();
  EXPECT_EQ(folder, Folder() + "/");
  EXPECT_GT(fs::file_size(image), 3u << 20);
  EXPECT_EQ(at_.server.requests.back().currentVersion, "00000102");
  EXPECT_THAT(at_.heard.Stages(), ElementsAre("3_RIRA_Prepare_For_PSID_Revert"));

  // The delivered image holds the folder, so the update gives up with 7, reports it as class 3
  // with detail 50 + 7, and leaves the image alone.
  EXPECT_EQ(Update(), "7");
  EXPECT_THAT(at_.Reports(), ElementsAre(357));
  EXPECT_TRUE(fs::exists(image));

  // The next revert needs no server.
  EndRevert();
  at_.manager->state.drives.clear();
  const Json::Value again = Ask(0, folder, answer["ZIP_PATH"].asString());
  EXPECT_EQ(again["REQ_RESULT"], 1);
  EXPECT_EQ(again["IMAGE_PATH"], image);
  EndRevert();
  // The package fails its check against the other digest. No drive is left to fetch a new one for,
  // so the answer is the same 2 as for an unknown drive number, and the folder is cleared away.
  EXPECT_EQ(Ask(0, folder, answer["ZIP_PATH"].asString(), "another")["REQ_RESULT"], 2);
  EXPECT_FALSE(fs::exists(Folder()));
}

// It would take the folder away before the download begins.
TEST_F(SecureAreas, NothingIsUpdatedOnceARevertHasAskedForItsImage) {
  at_.manager->SetStageUpdateStatus("PSIDRevertOpr_Stage_2_RIRA_Download_SArea", "PSIDRevertOpr");
  EXPECT_EQ(Update(), "7");
  EXPECT_TRUE(at_.server.requests.empty() || !fs::exists(Folder()));
  EndRevert();
  EXPECT_NE(Update(), "7");
}

// Between its download and its revert others may report their progress.
TEST_F(SecureAreas, OthersLeaveWhatWaits) {
  const fs::path image = Ask()["IMAGE_PATH"].asString();
  const auto progress = [&](const char* stage) {
    at_.manager->SetStageUpdateStatus(std::string("PSIDRevertOpr_Stage_") + stage, "PSIDRevertOpr");
  };
  progress("2_Execute_Revert");  // of an internal drive
  EXPECT_EQ(Update(), "7");
  progress("4_RIRA_Execute_Revert_And_Update_SArea");
  EXPECT_EQ(Result(), 6u);
  // A wrong digest gets 6 here and not 2: the folder is refused before the package is judged, or
  // the files that wait would be removed.
  EXPECT_EQ(Ask(0, Folder(), Folder() + "/area.zip", "another")["REQ_RESULT"], 6);
  EXPECT_TRUE(at_.manager->CheckOperationInprogress());
  EXPECT_TRUE(fs::exists(image));

  at_.manager->DeleteSAreaFiles(Folder());
  EXPECT_EQ(Result(), 1u);
  EndRevert();
  // The answer is recorded but does not arrive. Nobody would come for the image, so the manager
  // must not go on waiting for a revert, or the last request would get 6.
  at_.modules.sendResult = 2;  // the feature is being replaced
  EXPECT_EQ(Result(), 1u);
  EXPECT_FALSE(at_.manager->CheckPSIDRevertInprogress());
  EXPECT_EQ(Result(), 1u);
}

TEST_F(SecureAreas, OnlyTheirOwnFolderIsTouched) {
  const fs::path documents = std::getenv("MAC_MACHINE") + std::string("/documents");
  fs::create_directories(documents / "output");
  fs::copy_file(package_.file, documents / "area.zip");
  // The third spelling begins with the path of the own folder and then climbs out of it, so
  // comparing prefixes would let it through.
  for (const std::string& folder : {documents.string(), documents.string() + "/",
                                    Folder() + "/../../../../../../../documents/"}) {
    for (const std::string& named : {folder, Folder()}) {
      // The package that the request names lies outside, so it is ignored and a new one is fetched
      // into the own folder, even when the folder named is the right one.
      EXPECT_EQ(Ask(0, named, documents / "area.zip")["ZIP_PATH"], Folder() + "/area.zip");
      EndRevert();
    }
    at_.manager->DeleteSAreaFiles(folder);
    EXPECT_TRUE(fs::exists(documents / "output"));
    EXPECT_TRUE(fs::exists(documents / "area.zip"));
  }
  at_.manager->DeleteSAreaFiles(Folder() + "/");
  EXPECT_FALSE(fs::exists(Folder()));
}

TEST_F(SecureAreas, FailureIsAnswered) {
  EXPECT_EQ(Ask(7)["REQ_RESULT"], 2);
  const auto with = [&](auto& member, auto value) {
    const auto before = std::exchange(member, value);
    const unsigned result = Result();
    member = before;
    return result;
  };
  EXPECT_EQ(with(at_.server.ask, Fail), 3u);
  EXPECT_EQ(with(at_.server.ask, Throw), 3u);
  EXPECT_EQ(with(at_.server.answer.available, 1), 4u);
  EXPECT_EQ(with(at_.server.answer.available, 2), 5u);
  // Neither of these two has a key after the digest, which gives 5. A key that is there but does
  // not open the package gives 7, as the last case shows.
  EXPECT_EQ(with(at_.server.answer.hash, "digest"), 5u);
  EXPECT_EQ(with(at_.server.answer.hash, "digest_"), 5u);
  EXPECT_EQ(with(at_.server.fetch, Fail), 6u);
  EXPECT_EQ(with(at_.server.fetch, Throw), 6u);
  EXPECT_EQ(with(at_.server.answer.hash, "digest_bm8ga2V5"), 7u);
  EXPECT_FALSE(fs::exists(Folder()));
  EXPECT_FALSE(at_.manager->CheckPSIDRevertInprogress());
}

// An archive says which rights its folders get.
TEST_F(SecureAreas, AReadOnlyFolderStopsNoLaterOne) {
  ObeyRightsOfFiles();
  const fs::path locked = Folder() + "/output/locked";
  const auto lock = [&] {
    fs::create_directories(locked);
    fs::copy_file(package_.file, locked / "file");
    // Nothing can be removed from a folder without the right to write to it, so a plain recursive
    // delete fails here until the rights are given back.
    fs::permissions(locked, fs::perms::owner_read | fs::perms::owner_exec);
    return false;
  };
  at_.server.fetch = lock;
  EXPECT_EQ(Update(), "7");
  EXPECT_FALSE(fs::exists(Folder()));
  EXPECT_EQ(Result(), 6u);
  EXPECT_FALSE(fs::exists(Folder()));

  at_.server.fetch = [this] { return Fetch(); };
  lock();  // and the service was killed
  EXPECT_EQ(Result(), 1u);
  EXPECT_FALSE(fs::exists(locked));
}

// A drive that loses its power while it is reverted may be lost.
TEST_F(SecureAreas, NoneIsWrittenWhileTheMacIsSwitchedOff) {
  // The Mac agrees to switch off in the midst of the download, and the package is copied only
  // after that. Although it arrives whole, no image may be handed out.
  at_.server.fetch = [this] { return at_.manager->AcceptPowerOff() && Fetch(); };
  EXPECT_EQ(Result(), 6u);
  // The Mac stays on, so images are allowed again. Now it is the other way round: the image that
  // waits makes the manager refuse to switch off until EndRevert.
  at_.manager->OnPowerOffAnswered(false);
  at_.server.fetch = [this] { return Fetch(); };
  EXPECT_EQ(Result(), 1u);
  EXPECT_FALSE(at_.manager->AcceptPowerOff());
  EndRevert();
  EXPECT_TRUE(at_.manager->AcceptPowerOff());
}

TEST_F(SecureAreas, CancelWorksInEveryPhase) {
  std::atomic<bool>& cancelled = at_.manager->state.psidRevertCancelled;
  const auto result = [&] {
    // Starts a new run, so that the flag set by the case before does not decide this one.
    BeginRevert();
    return Result();
  };
  at_.server.fetch = [&] { return !(cancelled = true); };
  EXPECT_EQ(result(), 9u);
  at_.server.fetch = [&] { return (cancelled = true) && Fetch(); };
  EXPECT_EQ(result(), 6u);
  at_.server.fetch = [this] { return Fetch(); };
  at_.heard.onStage = [&](const std::string&) { cancelled = true; };
  EXPECT_EQ(result(), 9u);
  EXPECT_FALSE(fs::exists(Folder()));
  at_.heard.onStage = nullptr;
  EXPECT_EQ(result(), 1u);
}

// The feature has the package from the last time. Whether it is good or not, nothing is downloaded.
TEST_F(SecureAreas, CancelWorksForAPackageThatIsThere) {
  for (const bool isGood : {true, false}) {
    Fetch();
    BeginRevert();
    // The cancel comes while the package is being checked. A good one must not be handed out after
    // that, and a bad one must not lead to a download in its place.
    at_.server.check = [&] {
      at_.manager->StopFilefetcherIfRunning();
      return isGood;
    };
    EXPECT_EQ(Ask(0, Folder(), Folder() + "/area.zip")["REQ_RESULT"], 9);
    EXPECT_TRUE(at_.server.requests.empty());
    EXPECT_FALSE(at_.manager->CheckPSIDRevertInprogress());
  }
}

// Others may be served first, and a recovery has no other stage before it.
TEST_F(SecureAreas, CancelIsRememberedUntilTheRequestsTurn) {
  const char* kDownload = "PSIDRevertOpr_Stage_2_RIRA_Download_SArea";
  at_.manager->SetStageUpdateStatus(kDownload, "PSIDRevertOpr");
  // No request is running yet, so the cancel is kept for the one that this stage announces.
  // Reporting the stage again begins a new run and drops it.
  at_.manager->StopFilefetcherIfRunning();
  EXPECT_EQ(Result(), 9u);
  EXPECT_TRUE(at_.server.requests.empty());
  at_.manager->SetStageUpdateStatus(kDownload, "PSIDRevertOpr");
  EXPECT_EQ(Result(), 1u);
}

// Whoever comes second touches nothing.
TEST_F(SecureAreas, FolderIsForOneAtATime) {
  int fetched = 0;
  at_.server.fetch = [&] {
    EXPECT_EQ(++fetched, 1);
    Fetch();
    // The first is held inside its download until the second is through, so the two overlap for
    // certain and not by luck.
    const auto second = std::async(std::launch::async, [&] {
      EXPECT_EQ(Result(), 6u);
      EXPECT_EQ(Ask(0, Folder(), Folder() + "/area.zip")["REQ_RESULT"], 6);
      at_.manager->DeleteSAreaFiles(Folder());
    });
    second.wait();
    EXPECT_TRUE(fs::exists(Folder() + "/area.zip"));
    return false;
  };
  EXPECT_EQ(Update(), "7");
  EXPECT_FALSE(fs::exists(Folder()));

  at_.server.fetch = [&] {
    EXPECT_EQ(std::async(std::launch::async, [&] { return Update(); }).get(), "7");
    return Fetch();
  };
  EXPECT_EQ(Result(), 1u);
}

TEST_F(SecureAreas, ExceptionIsTheStepsOwn) {
  const auto update = [&](auto& step) {
    const auto before = std::exchange(step, Throw);
    const std::string result = Update();
    step = before;
    return result;
  };
  EXPECT_EQ(update(at_.server.ask), "22");
  EXPECT_EQ(update(at_.server.fetch), "7");
  at_.heard.onStage = [](const std::string& stage) {
    if (stage.rfind("6_", 0) == 0) throw std::runtime_error(stage);
  };
  EXPECT_EQ(Update(), "4");
  // A report carries the result with 50 added, in class 3: 22 gives 372, 7 gives 357 and 4 gives
  // 354.
  EXPECT_THAT(at_.Reports(), ElementsAre(372, 357, 354));
}

#ifdef WATCHES_FREED_MEMORY
TEST_F(SecureAreas, PackageKeyIsNotKept) {
  at_.Add({{"FWUP", ""}});
  at_.server.answer.packageKey = package_.key;
  const Bytes key = package_.Key();
  // The key is looked for as text and as raw bytes. The copies in package_ and in the server's
  // answer stay allocated, so what counts is the copies that the workers let go.
  for (const std::string& secret : {package_.key, std::string(key.begin(), key.end())}) {
    const FreedMemory freed(secret);
    EXPECT_EQ(Update(), "4") << "there is no such drive";
    at_.manager->UpdateFirmware({1});
    EXPECT_EQ(at_.heard.Result(), "5");
    at_.server.answer.available = 1;
    EXPECT_EQ(Update(), "23");
    at_.server.answer.available = 0;
    EXPECT_EQ(freed.Traces(), 0);
  }
}
#endif
