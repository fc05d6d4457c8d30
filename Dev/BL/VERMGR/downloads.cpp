/*
 * Turns the function manager's results into the small numbers of the interface and reports some of
 * them to the server. Each chain of calls hands its state on through members: a module goes from
 * download to allocation to completion by way of `downloaded_` and `installed_`, and the installer
 * goes from GetV1FromServer through download, digest check and unpacking to its start by way of
 * `installer_`. The steps must come in that order, since each reads what the one before has left.
 * `mutex_` is held just while a member is copied or set, never during the work itself, which may
 * take an hour.
 */
#include "Dev/BL/VERMGR/downloads.h"

#include <algorithm>

#include "Dev/BL/VERMGR/manager.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/wipe.h"

using tp_strutils::UTF8ToWide;

namespace {

constexpr char kInstaller[] = "INSTALLER";
constexpr std::chrono::hours kUpdate{1};  // for all tries of its download

// Why there is nothing to fetch is 1 or 2 in `available`, 2 or 3 in the log, and 6 or 7 as a
// result.
constexpr int kToLogged = 1, kToResult = 5;

// Whatever is neither 1 nor 2 counts as an offer, zero included. With 1 the log shows 2, and the
// caller gets false.
bool IsOffered(const V1_UpdateResData& update, const char* function) {
  if (update.available != 1 && update.available != 2) return true;
  TP_LOG_AS(function, L"VERMGR", Failure,
            L"Failed to get further update info " << update.available + kToLogged);
  return false;
}

}  // namespace

Downloads::Downloads(VersionManager& versions) : versions_(versions) {}

// Most operations return no more than success or failure. The finer reason goes to the version
// manager here, cut down to one char.
void Downloads::SetDetail(eFM_Err result) {
  versions_.SetDetailErrorCode(static_cast<char>(result));
}

// Modules.

int Downloads::PrepareModuleStatus() {
  FunctionManager& functions = versions_.functions();
  TP_LOG(L"VERMGR", Info, L"Begin PrepareModuleStatus");
  // A failure here is logged and nothing more: the second rollback runs in either case, and its
  // outcome alone decides between 1 and 2.
  if (!functions.CheckRollbackModuleBeforeFirstScan())
    TP_LOG(L"VERMGR", Failure, L"Fail to Rollback file from folder_1");
  const bool done = functions.CheckRollbackFWModuleBeforeFirstScan();
  if (!done) TP_LOG(L"VERMGR", Failure, L"Fail to Rollback file from folder_2");
  TP_LOG(L"VERMGR", Info, L"End PrepareModuleStatus");
  return done ? 1 : 2;
}

int Downloads::DownloadFeatureFromServer(const std::wstring& url, const std::string& digest,
                                         const Waiting& waiting) {
  TP_LOG(L"VERMGR", Info, L"Begin download feature from server");
  Module module;
  const eFM_Err result = versions_.functions().FunctionDownloadAndUnzipExecute(
      url, digest, module.folder, module.name, waiting);
  SetDetail(result);
  // Also after a failure. The fresh `module` then takes the place of an earlier download, which
  // ChangeFeatureFile would otherwise install under the new one's name.
  Set(downloaded_, module);
  TP_LOG(L"VERMGR", Info, L"End download feature from server");
  if (result == kDone) return 1;
  TP_LOG(L"VERMGR", Failure, L"Fail to download feature from server");
  return 2;
}

int Downloads::ChangeFeatureFile(bool releaseOnly) {
  TP_LOG(L"VERMGR", Info, L"Begin allocation feature file");
  // A copy, so that other calls can use the members while the files are being moved.
  const Module module = Copy(downloaded_);
  const eFM_Err result =
      versions_.functions().FunctionAllocateExecute(module.folder, module.name, releaseOnly);
  SetDetail(result);
  // With `releaseOnly` no module is noted, so SetUpdateStatusComplete won't mark one as updated on
  // account of this call.
  if (result == kDone && !releaseOnly) Set(installed_, module.name);
  TP_LOG(L"VERMGR", Info, L"End allocation feature file");
  if (result == kDone) return 1;
  TP_LOG(L"VERMGR", Failure, L"Fail to allocation feature file");
  return 2;
}

// Firmware updates call it, too, without a module.
void Downloads::SetUpdateStatusComplete() {
  TP_LOG(L"VERMGR", Info, L"Begin set complete update");
  versions_.functions().SetStatusChange(Copy(installed_));
  // Cleared once it is passed on. Otherwise the next firmware update would mark the same module
  // again.
  Set(installed_, std::wstring());
  TP_LOG(L"VERMGR", Info, L"End set complete update");
}

U1_UpdateReqData Downloads::UpdateRequest() const {
  U1_UpdateReqData request;
  request.talveronVersion = versions_.functions().GetApplication().version;
  const std::vector<R2::SSDInfo>& drives = versions_.GetSecondAnswer().drives;
  // Without drives the request carries the application's version and nothing of a model, firmware
  // or serial number.
  if (drives.empty()) return request;
  // The first drive with `isOrvenda` speaks for the computer, and failing that the first of the
  // list. Of three drives where the second and third have it set, the second is taken.
  const auto ours = std::find_if(drives.begin(), drives.end(),
                                 [](const R2::SSDInfo& drive) { return drive.isOrvenda; });
  const R2::SSDInfo& drive = ours == drives.end() ? drives.front() : *ours;
  request.model = drive.model;
  request.firmwareRevision = drive.firmwareRevision;
  request.serialNumber = drive.serialNumber;
  return request;
}

void Downloads::DownloadAIMFromServer(const Waiting& waiting) {
  std::vector<std::pair<_T3DataSet, U1_UpdateReqData>> wanted;
  versions_.functions().GetAIMFunctionList(versions_.GetSecondAnswer(), wanted);
  for (auto& [result, update] : wanted) {
    // GetAIMFunctionList fills in just the names and versions. They are copied into a request that
    // already describes the drive and the application.
    U1_UpdateReqData request = UpdateRequest();
    request.functionName = update.functionName;
    request.originName = update.originName;
    request.currentVersion = update.currentVersion;
    request.latestVersion = update.latestVersion;
    V1_UpdateResData answer;
    // Declared after `answer`, hence destroyed before it, while the key's text still exists. That
    // holds for `return` and `continue` as well.
    const WipeAtEnd wipe(answer.packageKey);
    if (!versions_.SendU1AndGetV1(request, answer, waiting)) {
      TP_LOG(L"VERMGR", Failure, L"Failed to get further update info");
      // A failed exchange ends the whole round, and the modules behind this one aren't asked for.
      // A module that isn't offered, or whose installation fails, doesn't stop the others.
      return;
    }
    if (!IsOffered(answer, __func__)) continue;
    // Success and failure are both reported, but a module that isn't offered is passed over above
    // without a report.
    result.resultDetail = static_cast<int8_t>(FetchAndInstall(answer, waiting));
    versions_.Report(result);
  }
}

eFM_Err Downloads::FetchAndInstall(const V1_UpdateResData& update, const Waiting& waiting) {
  // The log names the public method that this is a part of, so `__func__` won't do.
  constexpr char kFunction[] = "DownloadAIMFromServer";
  FunctionManager& functions = versions_.functions();
  Module module;
  const eFM_Err fetched = functions.FunctionDownloadAndUnzipExecute(
      UTF8ToWide(update.url), update.hash, module.folder, module.name, waiting);
  // Nothing is allocated after a failed download, and its own code is what gets reported.
  if (fetched != kDone) {
    TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Fail to download update(or install) module");
    return fetched;
  }
  const eFM_Err installed = functions.FunctionAllocateExecute(module.folder, module.name, false);
  if (installed != kDone)
    TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Fail to update(or install) module");
  return installed;
}

// Drives.

std::wstring Downloads::DownloadFirmwareFromServer(const std::wstring& url,
                                                   const std::string& digest) {
  TP_LOG(L"VERMGR", Info, L"Begin download firmware from server");
  std::wstring package;
  // The caller sees a failure by the empty path that is returned. The reason for it is in the
  // detail code.
  SetDetail(versions_.functions().FirmwareDownloadAndUnzipExecute(url, digest, package,
                                                                  versions_.AtMost(kUpdate)));
  if (package.empty()) TP_LOG(L"VERMGR", Failure, L"UNZIP execute error_2");
  TP_LOG(L"VERMGR", Info, L"End download firmware from server");
  return package;
}

int Downloads::DownloadPortableImageFromServer(const std::wstring& url, const std::string& digest,
                                               std::wstring& folder, std::wstring& image) {
  TP_LOG(L"VERMGR", Info, L"Begin download the image from server");
  const eFM_Err result = versions_.functions().DownloadAndValidateZipFile(
      url, digest, folder, image, versions_.AtMost(kUpdate));
  SetDetail(result);
  TP_LOG(L"VERMGR", Info, L"Finished download the image from server");
  if (result == kDone) return 1;
  TP_LOG(L"VERMGR", Failure, L"Failed to download the image, ret: " << result);
  return 2;
}

int Downloads::ValidateZipFile(const std::wstring& image, const std::string& digest) {
  // Unlike the download, this leaves the detail code as it was.
  const eFM_Err result = versions_.functions().ValidateZipFile(image, digest);
  if (result == kDone) return 1;
  TP_LOG(L"VERMGR", Failure, L"Failed to validate zip file, ret: " << result);
  return 2;
}

// The application.

std::wstring Downloads::GetTalUpdateURL() { return Copy(installer_).url; }

int Downloads::GetV1FromServer() {
  TP_LOG(L"VERMGR", Info, L"Get V1 from server");
  U1_UpdateReqData request = UpdateRequest();
  // The installer is asked for like a module, under a fixed name, with the application's own
  // version as the current one and the version of the second answer as the latest.
  request.functionName = request.originName = kInstaller;
  request.currentVersion = request.talveronVersion;
  request.latestVersion = versions_.GetSecondAnswer().installer.version;
  V1_UpdateResData answer;
  const WipeAtEnd wipe(answer.packageKey);
  if (!versions_.SendU1AndGetV1(request, answer, versions_.AtMost(kUpdate))) {
    TP_LOG(L"VERMGR", Failure, L"Failed to get further update info");
    return 2;
  }
  // An `available` of 1 becomes 6, apart from the 2 of a failed exchange. `installer_` keeps what
  // it had.
  if (!IsOffered(answer, __func__)) return answer.available + kToResult;
  // Folder and archive are emptied along with the new URL and digest. An archive of an earlier
  // download can't be checked against this digest, then, and TalveronValidateHash gives 8 until
  // the next download.
  Set(installer_, {UTF8ToWide(answer.url), answer.hash, L"", L""});
  return 1;
}

int Downloads::DownloadTalveronFromServer() {
  Installer installer = Copy(installer_);
  const eFM_Err result = versions_.functions().TalveronDownload(
      installer.url, installer.folder, installer.archive, versions_.AtMost(kUpdate));
  // Stored after a failure, too, with whatever folder and archive the download has set.
  Set(installer_, installer);
  if (result != kDone) TP_LOG(L"VERMGR", Failure, L"Fail to download installer from server");
  TP_LOG(L"VERMGR", Info, L"End download installer from server");
  if (result == kDone) return 1;
  // Only a failure is reported here. After a success the report comes from
  // ExecuteTalveronInstaller.
  ReportInstaller(__func__, result);
  return 2;
}

int Downloads::TalveronValidateHash() {
  const Installer installer = Copy(installer_);
  std::vector<unsigned char> digest;
  tp_encoder::Base64Decode(digest, installer.digest);
  // No archive means that nothing has been downloaded, and an empty digest leaves nothing to
  // compare with. Both give the same 8 as a digest that doesn't match.
  if (installer.archive.empty() || digest.empty()) return 8;
  return versions_.functions().TalveronValidateHash(installer.archive, digest) == kDone ? 1 : 8;
}

int Downloads::TalveronUnZip() {
  const Installer installer = Copy(installer_);
  // Every failure of this step is 9, so the caller can tell it from the 8 of the digest check.
  if (installer.archive.empty()) return 9;
  const eFM_Err result = versions_.functions().TalveronUnZip(installer.archive, installer.folder);
  return result == kDone ? 1 : 9;
}

int Downloads::ExecuteTalveronInstaller() {
  TP_LOG(L"VERMGR", Info, L"Begin execute installer");
  const eFM_Err result = versions_.functions().ExecuteTalveronInstaller(Copy(installer_).folder);
  if (result != kDone) TP_LOG(L"VERMGR", Failure, L"Fail to execute installer");
  TP_LOG(L"VERMGR", Info, L"End execute installer");
  // Reported whatever the result, since this is the last step of the chain.
  ReportInstaller(__func__, result);
  return result == kDone ? 1 : 2;
}

void Downloads::ReportInstaller(const char* function, eFM_Err result) {
  const R2& answer = versions_.GetSecondAnswer();
  _T3DataSet report;
  // An empty list of drives doesn't keep the report back. It goes out without serial number and
  // firmware revision, and `front()` isn't called on an empty vector.
  if (answer.drives.empty()) {
    TP_LOG_AS(function, L"VERMGR", Failure,
              L"Exception while trying to access SSD list, ex: it is empty");
  } else {
    report.serialNumber = UTF8ToWide(answer.drives.front().serialNumber);
    report.firmwareRevision = UTF8ToWide(answer.drives.front().firmwareRevision);
  }
  report.targetVersion = UTF8ToWide(answer.installer.version);
  report.moduleName = UTF8ToWide(kInstaller);
  // A failed download is reported under this type as well; `resultDetail` tells the cases apart.
  report.resultType = kInstallerRun;
  report.resultDetail = static_cast<int8_t>(result);
  if (!versions_.Report(report)) TP_LOG_AS(function, L"VERMGR", Failure, L"Failed to send t3");
}
