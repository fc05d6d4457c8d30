/*
 * Decides whether the service may end, and tells running work to stop. It reads the scan count,
 * the failed start and the update states from the shared UIMgrState. Features get their stop as a
 * JSON message through SendP2FMessage, while downloads are marked as cancelled, given up and their
 * process killed. Once `PrepareExit` has returned true, `exitPrepared` is set: `OnUILeft` then
 * does no clean-up, and `StopFilefetcherIfRunning` covers both kinds of download.
 */
#include "Dev/Pres/UIMGR/stops.h"

#include "Dev/CPL/system.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Pres/UIMGR/platform_object.h"
#include "Dev/Pres/UIMGR/uimgr.h"

bool Stops::IsScanning() const {
  return manager_.state.scanInProgress > 0 && !manager_.state.startFailed;
}

bool Stops::PrepareExit() {
  UIMgrState& state = manager_.state;
  if (IsScanning()) return false;
  if (manager_.telemetry.CheckFITFlag()) manager_.telemetry.AwaitUninstallReport();
  if (IsScanning()) return false;  // asked for meanwhile
  // A missing callback counts as consent.
  if (state.prepareExitCb != nullptr && !state.prepareExitCb()) {
    TP_LOG(L"UIMGR", Failure, L"UIMGR not ready to exit");
    return false;
  }
  state.exitPrepared = true;
  return true;
}

void Stops::SetBlockingOperation(bool running) {
  TP_LOG(L"UIMgr", Info, L"Blocking operation set to " << static_cast<int>(running));
}

void Stops::SetUIBlockingOperation() {
  // The flag changes before the listener is told, so the listener can read the new value.
  manager_.state.uiBlockingOperation = true;
  if (auto* listener = manager_.state.stateChangeListener) listener->UIBlockingSet();
}

void Stops::ClearUIBlockingOperation() {
  manager_.state.uiBlockingOperation = false;
  if (auto* listener = manager_.state.stateChangeListener) listener->UIBlockingClear();
}

void Stops::OnUILeft() {
  TP_LOG(L"UIMGR", Info, L"UI left clean up running");
  if (manager_.state.exitPrepared) return;
  StopAllLongRunning();
  ClearUIBlockingOperation();
  StopDownloads(true);
}

void Stops::OnShutdown() {
  // This looks at the bare count and not at `IsScanning`: after a failed start the count stays
  // above 0, and the stops are still sent.
  if (manager_.state.scanInProgress == 0) return;
  StopAllLongRunning();
  ClearUIBlockingOperation();
}

void Stops::StopAllLongRunning() {
  StopPB();
  StopDIS();
  StopDM();
  StopBR();
}

void Stops::StopPB() { manager_.SendP2FMessage(product::FeatureId("PB"), "{\"PB_CMD_TYPE\":5}\n"); }
void Stops::StopDIS() {
  manager_.SendP2FMessage(product::FeatureId("DIS"), "{\"CMD_TYPE\":9,\"DISK_INDEX\":0}\n");
}
void Stops::StopDM() { manager_.SendP2FMessage(product::FeatureId("DM"), "{\"CMD_TYPE\":5}\n"); }
void Stops::StopBR() { manager_.SendP2FMessage(product::FeatureId("BR"), "{\"BR_CMD_TYPE\":9}\n"); }

// An order to reset a drive may not have come to its download yet, or be past it: the feature knows
// whether it can still be given up.
void Stops::CancelRevert() {
  manager_.SendP2FMessage(product::FeatureId("PR"), "{\"PR_CMD_TYPE\":6}\n");
}

void Stops::StopFilefetcherIfRunning() { StopDownloads(manager_.state.exitPrepared); }

// A user means the one that he sees: that of a reset, if there is one.
void Stops::StopDownloads(bool all) {
  UIMgrState& state = manager_.state;
  // Copied once, so that the decisions below rest on the same state.
  const PsidRevert reverting = state.psidRevertState;
  TP_LOG(L"UIMGR", Info, L"Sarea download status: " << static_cast<int>(reverting));
  const bool isDownloading = reverting == PsidRevert::kDownloading;
  const bool isForRevert = isDownloading || reverting == PsidRevert::kPreparing;
  // With `all` false and a reset in kPreparing this is false: the installer's fields stay
  // untouched, the reset is marked as cancelled, and the method returns before the kill. With
  // `all` false and no reset it is true, and the installer's download is the one to stop.
  const bool isForInstaller = all || !isForRevert;
  // A download that has made no progress yet is one, too.
  const bool isInstaller =
      isForInstaller && (state.talveronUpdateState.exchange(0) == 1 || state.talveronUpdateStatus);
  // The cancel flags are set before the early return, so they also reach an order whose download
  // hasn't begun.
  if (isForRevert) state.psidRevertCancelled = true;
  if (isForInstaller) state.talveronUpdateCancelled = true;
  CancelRevert();
  if (isDownloading) state.psidRevertState = PsidRevert::kNone;
  if (!isDownloading && !isInstaller) return;  // nothing is downloaded
  const auto system = PlatformObject<ICPLSystem>(
      state.hostOps, __func__, L"CPL Manager failed to create ICPLSystem instance");
  if (!system) return;
  // ForceKillFilefetcher isn't told which download is meant, so those concerned are given up by
  // kind first.
  if (isDownloading) manager_.updates.downloads().GiveUp(kImageDownload);
  if (isInstaller) manager_.updates.downloads().GiveUp(kInstallerDownload);
  system->ForceKillFilefetcher();
}
