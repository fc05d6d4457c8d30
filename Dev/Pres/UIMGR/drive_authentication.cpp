// Whose a drive is, and the proof that it is genuine.

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/Updates/DrivePolicy/drive_policy.h"
#include "Dev/Pres/UIMGR/feat_list.h"
#include "outside/include/featmodules.h"

namespace {

// Tells AuthenticateDrives which disk indexes have to prove themselves. Drives left out either
// need no proof or have one on file.
class AuthRequired : public FEATMODULES::__IAuthRequired {
 public:
  bool IsTarget(unsigned disk) const override { return targets.count(disk) != 0; }

  std::set<unsigned> targets;
};

// Calls `look` with each drive that is there.
template <class Look>
void ForEachDrive(const IDIM& disks, Look look) {
  // An index without a record is skipped but not closed up: if disk 1 is missing, `look` gets 0
  // and 2. The record lives only for that call, so `look` must not keep a reference to it.
  for (unsigned disk = 0; disk < disks.GetDiskCount(); ++disk) {
    if (const Owned<IDIComm> record{disks.GetNewDiskInfo_Common(disk)}) look(disk, *record);
  }
}

}  // namespace

// Goes over the drives twice: first to collect those that still owe a proof, then to hand the
// proofs to the version manager, whose file IsGenuine consults when the lists are made.
int FeatList::AuthenticateSSDsAndUpdateVM() {
  FEATMODULES& modules = *state_.featModules.get();
  const IDIM& disks = *modules.GetDIM();
  const std::shared_ptr<IVM> versions = state_.verMgr.get();

  AuthRequired required;
  ForEachDrive(disks, [&](unsigned disk, const IDIComm& drive) {
    IVM::AddFeatsForSSD server;
    GetModelSpecificWrapper(drive.GetModelName(), PolicyRevision(drive), drive.GetSerialNo(),
                            server);
    if (server.authPolicy == DIM_AUTH_REQUIRED &&
        !versions->CheckAuthenticationFromConfigFile(drive.GetSerialNo(), drive.GetFWRevision()))
      required.targets.insert(disk);
  });

  IAuthResult* results = nullptr;
  // A failure is only logged. Results that came nevertheless are still used, and null ends the
  // method below.
  if (modules.AuthenticateDrives(&results, required) != 1) TP_LOG(L"UIMGR", Failure, L"Failed");
  const Owned<IAuthResult> proofs(results);
  if (!proofs) return 1;
  ForEachDrive(disks, [&](unsigned disk, const IDIComm&) {
    if (!proofs->IsAuthenticated(disk)) return;
    const char* serialNumber = proofs->GetAuthSerialNo(disk);
    if (serialNumber != nullptr)
      versions->SetAuthenticationInfo(serialNumber, proofs->GetAuthFWRevision(disk));
  });
  return 1;
}

void FeatList::GetModelSpecificWrapper(const char* model, const char* firmwareRevision,
                                       const char* serialNumber, IVM::AddFeatsForSSD& record) {
  state_.verMgr.get()->GetModelSpecific(serialNumber, record, model);
  const bool answered =
      !state_.networkConnErr && !state_.proxyOrOtherErr && !state_.certAuthErr && !state_.svrComErr;
  // One error flag is enough to count as unanswered. Even then a record that has isOrvenda set
  // stands as it is. Otherwise the tables replace just isOrvenda and authPolicy, and the other
  // fields stay.
  if (answered || record.isOrvenda) return;
  const AuthMgr tables;
  record.isOrvenda = tables.IsOrvendaSSD(model, firmwareRevision);
  record.authPolicy = tables.GetAuthenticationPolicy(model, firmwareRevision);
}
