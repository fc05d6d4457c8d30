// What the owner of a portable drive asks for. The portable-drive manager does it; here its answer
// is brought into the form of the user interface.

#include "Dev/App/FeatCommon/password.h"
#include "Dev/App/FeatCommon/portable_drives.h"
#include "Dev/App/FeatCommon/whole_drive.h"
#include "Dev/App/RIRA/PORTFEAT/port_feat.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/wipe.h"

// How the log speaks of a command.
struct PORTFEAT::Words {
  const char* function;
  const char* command;  // null: its beginning and its success aren't mentioned
  const char* failure;  // null: nor is its failure
};

// `call` gets the parameters and the answer, and gives the manager's result.
template <class Parameters, class Call>
std::string PORTFEAT::Answer(RIRAPresMsg& request, const Words& words, const Call& call) {
  RIRAFeatMsg answer(request.cmdType);
  const bool ended = manager_ && AtBoundary(kModule, words.function, [&] {
                       CarryOut<Parameters>(request, words, call, answer);
                     });
  if (!ended) {
    answer.error = RIRAFeatMsg::kFailed;
    answer.detail = RIRAFeatMsg::kNoDetail;
  }
  return answer.ToStr();
}

template <class Parameters, class Call>
void PORTFEAT::CarryOut(RIRAPresMsg& request, const Words& words, const Call& call,
                        RIRAFeatMsg& answer) {
  manager_->SetZOR(host_->GetZORManager(), host_->GetDevIndexList());
  manager_->SetDIM(host_->GetDIM());

  Parameters parameters;
  if (!request.GetParam(parameters)) {
    TP_LOG_AS(words.function, kModule, Failure, "Invalid parameter");
    answer.error = RIRAFeatMsg::kInvalidParameter;
    return;
  }
  if (words.command != nullptr) {
    TP_LOG_AS(words.function, kModule, Info,
              words.command << " requested [DISK " << unsigned{parameters.diskIndex} << "]");
  }
  const int result = call(parameters, answer);
  if (result == IPSSD::eResult_Done) {
    if (words.command != nullptr) {
      TP_LOG_AS(words.function, kModule, Info, words.command << " completed");
    }
    answer.error = RIRAFeatMsg::kDone;
    return;
  }
  if (words.failure != nullptr) {
    TP_LOG_AS(words.function, kModule, Failure, words.failure << ", ret: " << result);
  }
  answer.error = RIRAFeatMsg::kFailed;
  answer.detail = static_cast<uint8_t>(result);
}

// `call` gets the drive's index, or the device index of one that no refresh has listed yet.
template <class Call>
int PORTFEAT::AtDrive(const RIRAPresMsg::OfDrive& drive, const Call& call) {
  if (drive.useIndex) return call(drive.diskIndex);
  if (const auto disk = manager_->FindDisk(drive.devPath)) return call(*disk);
  return call(GetDevIndex(drive.devPath));
}

// Null: nothing has been announced under this path.
const ISILDevIndex* PORTFEAT::GetDevIndex(const std::string& path) {
  const ScannedDevInfo* scanned = list_.Find(tp_strutils::LowerCase(path));
  const ISILDevIndex* index = nullptr;
  if (scanned == nullptr || scanned->found->GetDevIndex(&index, 0) == ZOR_OK) return index;
  TP_LOG(kModule, Failure, "Failed to get devIndex, idx: 0");
  return nullptr;
}

using Request = RIRAPresMsg;

FeatureAnswer PORTFEAT::ProcessCmdImp_GetState(Request& request) {
  return Answer<Request::GetState>(
      request, {__func__, nullptr, "Failed to get state"}, [&](auto& drive, RIRAFeatMsg& answer) {
        IPSSD::Status status;
        bool hasFingerprints = false;
        const int result = AtDrive(
            drive, [&](auto at) { return manager_->GetState(at, status, hasFingerprints); });
        if (result != IPSSD::eResult_Done) return result;

        RIRAFeatMsg::GetState_Resp state{status.mode,
                                         status.shadowImageValid,
                                         status.secureAreaVersion,
                                         status.masterUserName,
                                         {}};
        for (const IPSSD::FPStatus& fingerprint : status.fingerprints) {
          state.fingerprints.push_back({fingerprint.enabled, fingerprint.name});
        }
        answer.SetParam(state);
        return result;
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_SetPassword(Request& request) {
  return Answer<Request::SetPassword>(
      request, {__func__, "Set password", "Failed to set password"}, [&](auto& drive, auto&) {
        const Password password(drive.encodedPwd);
        return AtDrive(drive, [&](auto at) { return manager_->SetPassword(at, password); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_Unlock(Request& request) {
  return Answer<Request::Unlock>(
      request, {__func__, "Unlock", "Failed to unlock"}, [&](auto& drive, auto&) {
        const Password password(drive.encodedPwd);
        return AtDrive(drive, [&](auto at) { return manager_->Unlock(at, password); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_Lock(Request& request) {
  return Answer<Request::Unlock>(
      request, {__func__, "Lock", "Failed to Lock"}, [&](auto& drive, auto&) {
        const Password password(drive.encodedPwd);
        return AtDrive(drive, [&](auto at) { return manager_->Lock(at, password); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_RemovePassword(Request& request) {
  return Answer<Request::RemovePassword>(
      request, {__func__, "Remove password", "Failed to remove password"}, [&](auto& drive, auto&) {
        return manager_->RemovePassword(drive.diskIndex, Password(drive.encodedPwd));
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_ChangePassword(Request& request) {
  return Answer<Request::ChangePassword>(
      request, {__func__, "Change password", "Failed to change password"}, [&](auto& drive, auto&) {
        const Password now(drive.encodedPwd), next(drive.encodedNewPwd);
        return manager_->ChangePassword(drive.diskIndex, now, next);
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_ValidatePwd(Request& request) {
  return Answer<Request::ValidatePwd>(
      request, {__func__, nullptr, nullptr}, [&](auto& drive, auto&) {
        return manager_->ValidatePassword(drive.diskIndex, Password(drive.encodedPwd));
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_FP_Enroll_Start(Request& request) {
  return Answer<Request::FP_EnrollStart>(
      request, {__func__, "FP enroll", "Failed to begin to enroll"}, [&](auto& drive, auto&) {
        return AtDrive(drive, [&](auto at) { return manager_->FP_EnrollStart(at, drive.fpIndex); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_FP_Enroll_State(Request& request) {
  return Answer<Request::FP_EnrollState>(request, {__func__, nullptr, "Failed to get enroll state"},
                                         [&](auto& drive, RIRAFeatMsg& answer) {
                                           IPSSD::eFpState state = IPSSD::eFpState_NoChange;
                                           const int result = AtDrive(drive, [&](auto at) {
                                             return manager_->FP_EnrollState(at, state);
                                           });
                                           if (result == IPSSD::eResult_Done)
                                             answer.SetParam(RIRAFeatMsg::GetFpState_Resp{state});
                                           return result;
                                         });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_FP_Enroll_Cancel(Request& request) {
  return Answer<Request::FP_EnrollCancel>(
      request, {__func__, "FP enroll cancel", "Failed to cancel enroll"}, [&](auto& drive, auto&) {
        return AtDrive(drive, [&](auto at) { return manager_->FP_EnrollCancel(at); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_FP_Remove(Request& request) {
  return Answer<Request::FP_Remove>(
      request, {__func__, "FP remove", "Failed to remove fingerprint"}, [&](auto& drive, auto&) {
        return AtDrive(drive, [&](auto at) { return manager_->FP_Remove(at, drive.fpIndex); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_FP_SetName(Request& request) {
  return Answer<Request::FP_SetName>(
      request, {__func__, "FP set name", "Failed to set name of fingerprint"},
      [&](auto& drive, auto&) {
        return AtDrive(
            drive, [&](auto at) { return manager_->FP_SetName(at, drive.fpIndex, drive.name); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_SetNameNoPwd(Request& request) {
  return Answer<Request::SetName>(
      request, {__func__, "Set name no password", "Failed to set name"}, [&](auto& drive, auto&) {
        return AtDrive(drive, [&](auto at) { return manager_->SetMasterName(at, drive.name); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_SetNameWithPwd(Request& request) {
  return Answer<Request::SetName>(
      request, {__func__, "Set name with password", "Failed to set name"}, [&](auto& drive, auto&) {
        const Password password(drive.encodedPwd);
        return AtDrive(drive,
                       [&](auto at) { return manager_->SetMasterName(at, drive.name, password); });
      });
}

FeatureAnswer PORTFEAT::ProcessCmdImp_TCG_Revert(Request& request) {
  return Answer<Request::Revert>(
      request, {__func__, nullptr, "Failed to revert"}, [&](auto& drive, auto&) -> int {
        const WipeAtEnd wiped(drive.psid);
        // It is emptied, so neither the Mac nor its user may work from it.
        if (!WholeDrive::At(*host_, drive.diskIndex)) return IPSSD::eResult_NoDisk;
        UnmountedDisk volumes(*host_->GetDevIndexList(), drive.diskIndex, *host_->GetCPLManager());
        if (!CanBeReset(volumes, *manager_, drive.diskIndex)) return IPSSD::eResult_UnmountFailed;
        const int result = manager_->Revert(drive.diskIndex, drive.psid, true);
        // Then it has been emptied all the same.
        const bool isOnlyEmptied = result == IPSSD::eResult_InitTcgFailed;
        if (result == IPSSD::eResult_Done || isOnlyEmptied) volumes.Forget();
        return result;
      });
}
