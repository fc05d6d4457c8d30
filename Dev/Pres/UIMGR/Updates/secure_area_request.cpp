// What the PSID revert asks for: the image of the secure area that the reverted drive gets back.
// The feature may still have its package from the last time.

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Pres/UIMGR/Updates/portable_package.h"
#include "Dev/Pres/UIMGR/Updates/rira_update.h"
#include "Dev/Pres/UIMGR/feature_messages.h"
#include "mac/clock.h"

namespace fs = ghc::filesystem;
using namespace std::chrono_literals;
using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::UTF8ToWide;

namespace {

constexpr char kFunction[] = "OnRequest_SAreaDownload";
constexpr char kDownloading[] = "PSIDRevertOpr_Stage_2_RIRA_Download_SArea";
constexpr char kPreparing[] = "PSIDRevertOpr_Stage_3_RIRA_Prepare_For_PSID_Revert";

// As the feature knows them.
enum Result : unsigned {
  kReady = 1,
  kNothingForDrive = 2,
  kNoAnswer = 3,
  kUnavailable = 4,
  kUnavailable2 = 5,  // or the key is missing
  kNotDownloaded = 6,
  kNotUnpacked = 7,
  kNoLibrary = 8,
  kCancelled = 9,
};

// Messages can name any folder, but files are unpacked and removed only in this one.
bool IsWorkingFolder(const fs::path& folder) {
  std::error_code failed;
  return fs::equivalent(folder, WorkingFolder(), failed);
}

// A package with its digest and key.
struct Held {
  fs::path folder, package;
  const std::string &digest, &key;
};

class ImageRequest {
 public:
  // Puts into `answer` what the feature gets beside the result.
  ImageRequest(UIMgrState& state, WorkingFolderUse& folder, Json::Value& answer)
      : run_(state),
        folder_(folder),
        turn_(folder.turn, std::defer_lock),
        answer_(answer),
        revertFollows_(answer["PR_PSID"] != "" || answer["PR_RECOV_REVT_UPD_SAREA"].asBool()) {}

  Result Run(const Held& held) {
    const Result result = AtBoundary(L"UIMGR", kFunction, failure_, [&] { return Make(held); });
    if (result < kNotDownloaded) return result;
    if (folder_.imageWaits) return result;  // and the progress is that of its drive
    run_.state.psidRevertState = PsidRevert::kNone;
    if (turn_ && !RemoveUsedFiles(WorkingFolder()))
      TP_LOG_AS(kFunction, L"UIMGR", Failure, L"Failed to remove files");
    return result;
  }

 private:
  bool Enter() {
    if (turn_.try_lock() && folder_.imageWaits) turn_.unlock();
    return turn_.owns_lock();
  }

  Result Make(const Held& held) {
    if (IsCancelled()) return kCancelled;  // while it waited for its turn
    if (IsWorkingFolder(held.folder) && IsWorkingFolder(held.package.parent_path())) {
      if (!Enter()) return kNotDownloaded;
      // No stage tells that it is unpacked, but that can be cancelled, too.
      run_.state.psidRevertState = PsidRevert::kPreparing;
      const std::wstring image =
          AtBoundary(L"UIMGR", kFunction, std::wstring(), [&] { return UnpackHeld(held); });
      Report(image.empty() ? kDownloading : kPreparing);
      if (!image.empty()) return Ready(image);
      RemoveUsedFiles(WorkingFolder());
      if (IsCancelled()) return kCancelled;
    }
    return Fetch();
  }

  Result Fetch() {
    const std::optional<Drive> drive = run_.FindDrive(answer_["PR_DISK_INDEX"].asUInt());
    std::string offer;
    if (!drive || !RIRAUpdate::CheckRIRAUpdatable_SArea_PSID(*drive, offer))
      return kNothingForDrive;
    UpdateAnswer update;
    const eFWU_Err asked = run_.Ask(kFunction, *drive, SecureArea(*drive, offer), update);
    if (asked == FWU_UNAVAILABLE) return kUnavailable;
    if (asked == FWU_UNAVAILABLE_2) return kUnavailable2;
    if (asked != FWU_DONE) return kNoAnswer;
    if (!TakeKeyFromHash(update)) return kUnavailable2;
    answer_["PR_HASH_STR"] = update.hash;
    answer_["PR_KEY_STR"] = update.packageKey;

    failure_ = kNotDownloaded;
    if (!turn_ && !Enter()) return kNotDownloaded;
    return Download(update);
  }

  Result Download(const UpdateAnswer& update) {
    RemoveUsedFiles(WorkingFolder());
    std::wstring folder, package;
    const std::wstring url = UTF8ToWide(update.url);
    if (run_.versions->DownloadPortableImageFromServer(url.c_str(), update.hash, folder, package) !=
        1)
      return IsCancelled() ? kCancelled : kNotDownloaded;
    mac::Sleep(2000ms);
    if (IsCancelled()) return kNotDownloaded;

    failure_ = kNotUnpacked;
    const Loaded<IPORTUPDATE> updater = LoadRiraUpdateManager(run_.state);
    if (!updater) return kNoLibrary;
    if (revertFollows_) Report(kPreparing);
    const std::wstring image = Unpack(*updater, package, update.packageKey);
    if (image.empty()) return IsCancelled() ? kCancelled : kNotUnpacked;
    const Result result = Ready(image);
    if (result == kReady) answer_["ZIP_PATH"] = tp_strutils::WideToUTF8(package);
    return result;
  }

  // Both give the image's path; it is empty on failure.
  std::wstring UnpackHeld(const Held& held) {
    const std::wstring package = UTF8ToWide(held.package);
    if (!run_.versions || run_.versions->ValidateZipFile(package.c_str(), held.digest) != 1)
      return {};
    const Loaded<IPORTUPDATE> updater = LoadRiraUpdateManager(run_.state);
    if (!updater) return {};
    RemoveUsedFiles(WorkingFolder() / "output");
    return Unpack(*updater, package, held.key);
  }
  std::wstring Unpack(IPORTUPDATE& updater, const std::wstring& package, const std::string& key) {
    TP_LOG_AS(kFunction, L"UIMGR", Progress, L"Unzip started....");
    std::wstring image;
    const int result = AtBoundary(L"UIMGR", kFunction, 0, [&] {
      return updater.UnzipAndDecryptImage(image, UTF8ToWide(Folder()), package, key);
    });
    return result == 1 ? image : L"";
  }

  // The feature reverts the drive when it hears of the image. Who cancels after this comes too
  // late, and who did before must not lose his data.
  Result Ready(const std::wstring& image) {
    const DriveWrite beginning(run_.state.driveWrites);  // goes on as long as that state
    if (!beginning) return kNotDownloaded;
    run_.state.psidRevertState = PsidRevert::kReverting;
    if (IsCancelled()) return kCancelled;
    TP_LOG_AS(kFunction, L"UIMGR", Progress, L"Unzip done....");
    answer_["IMAGE_PATH"] = tp_strutils::WideToUTF8(image);
    answer_["IMAGE_DIR"] = Folder();
    folder_.imageWaits = true;
    return kReady;
  }

  static std::string Folder() { return WorkingFolder().string() + "/"; }
  bool IsCancelled() const { return run_.state.psidRevertCancelled; }
  void Report(const char* stage) const { ReportStage(run_.state, "PSIDRevertOpr", stage); }

  const UpdateRun run_;
  WorkingFolderUse& folder_;
  std::unique_lock<std::mutex> turn_;
  Json::Value& answer_;
  const bool revertFollows_;
  Result failure_ = kNoAnswer;  // what an exception means at the moment
};

}  // namespace

void RIRAUpdate::OnRequest_SAreaDownload(unsigned char disk, const std::string& psid, bool reformat,
                                         bool recoverRevertUpdate, const std::string& folder,
                                         const std::string& zipPath, const std::string& hash,
                                         const std::string& key) {
  Json::Value answer;
  answer["PR_CMD_TYPE"] = 3;
  answer["PR_DISK_INDEX"] = disk;
  answer["PR_PSID"] = psid;
  answer["PR_DISK_REFORMAT"] = reformat;
  answer["PR_RECOV_REVT_UPD_SAREA"] = recoverRevertUpdate;
  answer["REQ_RESULT"] = ImageRequest(state_, folder_, answer).Run({folder, zipPath, hash, key});
  if (messages_.SendP2FMessage(product::FeatureId("PR"), JsonText(answer).c_str()) == 1) return;
  // The feature is gone, so nothing will be reverted.
  state_.psidRevertState = PsidRevert::kNone;
  OnRevertCompleted();
}

void RIRAUpdate::DeleteSAreaFiles(const std::string& folder) {
  if (IsWorkingFolder(folder)) {
    const std::unique_lock turn(folder_.turn, std::try_to_lock);
    if (!turn) return;  // whoever is there will do it
    folder_.imageWaits = false;
    if (RemoveUsedFiles(WorkingFolder())) return;
  }
  TP_LOG(L"UIMGR", Failure, L"Removal of SArea files failed ");
}
