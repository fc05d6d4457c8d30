#include "Dev/App/FeatCommon/loading.h"
#include "Dev/App/RIRA/PORTFEAT/port_feat.h"
#include "Dev/Foun/export.h"

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<PORTFEAT>(out, kModule, L"std::exception [");
}

PORTFEAT::PORTFEAT()
    : Feature(kModule,
              {{RIRAPresMsg::kRelease, &PORTFEAT::ProcessCmdImp_Release},
               {RIRAPresMsg::kGetState, &PORTFEAT::ProcessCmdImp_GetState},
               {RIRAPresMsg::kSetPassword, &PORTFEAT::ProcessCmdImp_SetPassword},
               {RIRAPresMsg::kUnlock, &PORTFEAT::ProcessCmdImp_Unlock},
               {RIRAPresMsg::kRemovePassword, &PORTFEAT::ProcessCmdImp_RemovePassword},
               {RIRAPresMsg::kFP_EnrollStart, &PORTFEAT::ProcessCmdImp_FP_Enroll_Start},
               {RIRAPresMsg::kFP_EnrollState, &PORTFEAT::ProcessCmdImp_FP_Enroll_State},
               {RIRAPresMsg::kFP_EnrollCancel, &PORTFEAT::ProcessCmdImp_FP_Enroll_Cancel},
               {RIRAPresMsg::kFP_Remove, &PORTFEAT::ProcessCmdImp_FP_Remove},
               {RIRAPresMsg::kDeviceArrived, &PORTFEAT::ProcessCmdImp_DeviceArrived},
               {RIRAPresMsg::kDeviceLeft, &PORTFEAT::ProcessCmdImp_DeviceLeft},
               {RIRAPresMsg::kChangePassword, &PORTFEAT::ProcessCmdImp_ChangePassword},
               {RIRAPresMsg::kSetName, &PORTFEAT::ProcessCmdImp_SetNameNoPwd},
               {RIRAPresMsg::kSetNameWithPassword, &PORTFEAT::ProcessCmdImp_SetNameWithPwd},
               {RIRAPresMsg::kUpdateSArea, &PORTFEAT::ProcessCmdImp_Update},
               {RIRAPresMsg::kUpdateFW, &PORTFEAT::ProcessCmdImp_Update},
               {RIRAPresMsg::kUpdateBB, &PORTFEAT::ProcessCmdImp_Update},
               {RIRAPresMsg::kFP_SetName, &PORTFEAT::ProcessCmdImp_FP_SetName},
               {RIRAPresMsg::kRevert, &PORTFEAT::ProcessCmdImp_TCG_Revert},
               {RIRAPresMsg::kValidatePwd, &PORTFEAT::ProcessCmdImp_ValidatePwd},
               {RIRAPresMsg::kLock, &PORTFEAT::ProcessCmdImp_Lock}}),
      manager_(LoadAsFeature<CreatePortLogicFunction>(kModule, __func__, "PORTLOGIC",
                                                      "CreateNew_RIRA")) {
  if (!manager_) {
    TP_LOG(kModule, Failure, "Failed to load RIRA manager");
    return;
  }
  manager_->Init();
}

PORTFEAT::~PORTFEAT() {
  ending_ = true;
  for (std::thread& scan : scans_) {
    if (scan.joinable()) scan.join();
  }
}

void PORTFEAT::InjectHOSTOPSObjToBL() {
  if (manager_) return manager_->SetHOSTOPS(host_->GetCPLManager());
  TP_LOG(kModule, Failure, "BL Object is null");
}

int PORTFEAT::ProcessCmd(const char* json) {
  Feature::ProcessCmd(json);
  return 1;
}

FeatureAnswer PORTFEAT::Unknown(const RIRAPresMsg& request) {
  TP_LOG(kModule, Failure, "Unexpected command type: " << request.cmdType);
  return FeatureAnswer::kRefused;
}
