// What every run of an update needs: the UI manager's state, one version manager from beginning to
// end, the questions to the server, and the reports of how it went.
//
//   const UpdateRun run(state_);
//   UpdateAnswer answer;
//   if (run.Ask(__func__, drive, {"FWUP", "KES00101", "KES00201"}, answer) != FWU_DONE) ...

#pragma once

#include <memory>
#include <optional>
#include <string>

#include "Dev/BL/FWUPDATE/manager.h"
#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/wipe.h"
#include "Dev/Pres/UIMGR/state.h"

// Leaves no key behind; it may be in either member.
struct UpdateAnswer : V1_UpdateResData {
  ~UpdateAnswer() {
    Wipe(packageKey);
    Wipe(hash);
  }
};

class UpdateRun {
 public:
  explicit UpdateRun(UIMgrState& state) : state(state), versions(state.verMgr.get()) {}

  UIMgrState& state;
  const std::shared_ptr<IVM> versions;  // null: the server never answers, and gets no reports

  // A copy of the drive's record; none when nobody knows it.
  std::optional<AdditionalFeatureForOneDrive> FindDrive(unsigned disk) const;

  struct Wanted {
    std::string function;  // "FWUP"
    std::string current;   // the version that is there
    std::string latest;    // the one that was offered
  };
  // Where the update lies. FWU_DONE, FWU_NO_ANSWER, FWU_UNAVAILABLE or FWU_UNAVAILABLE_2; failures
  // are logged for `caller`. With `needsKey` an answer without the package's key is none.
  eFWU_Err Ask(const char* caller, const AdditionalFeatureForOneDrive& drive, const Wanted& update,
               UpdateAnswer& answer, bool needsKey = false) const;

  // What the next failure report says, unless a download has its own reason. Without it the server
  // would read the last download's success.
  void SetDetail(unsigned code) const;

  // Tells the server how a drive's firmware update went. A success is only noted: it is reported
  // when the new firmware runs.
  void SetT3DataForFWU(unsigned disk, eFWU_Err result) const;
  // Sends a report of a run that ended with `result`; 1 is a success. A failure has the detail code
  // as it is now.
  void SendT3(_T3DataSet report, unsigned result) const;
  void SendFITDataImmediately() const;
};

// Whether the server has firmware for the drive.
bool IsFirmwareOffered(const AdditionalFeatureForOneDrive& drive);

// What was offered for the drive, it has now. The others' offers go by its versions; one of them
// may bring its secure area back after a revert.
void RemoveOffers(UIMgrState& state, unsigned disk);

// Gives a stage to the service's callback, if there is one.
void ReportStage(UIMgrState& state, const std::string& operation, const std::string& stage);
