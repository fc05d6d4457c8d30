#include "Dev/App/DD/DRIVEFEAT/classify_callback.h"
#include "Dev/App/DD/DRIVEFEAT/drive_feat.h"
#include "Dev/App/FeatCommon/loading.h"
#include "Dev/App/FeatCommon/password.h"
#include "Dev/App/FeatCommon/portable_drives.h"
#include "Dev/Foun/export.h"

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<DRIVEFEAT>(out, kModule);
}

DRIVEFEAT::DRIVEFEAT()
    : Feature(kModule,
              {{DDPresMsg::kDetails, &DRIVEFEAT::_GetOneDiskInfo},
               {DDPresMsg::kListCleanUp, &DRIVEFEAT::_GetScanCleanHandleInfo},
               {DDPresMsg::kCleanUp, &DRIVEFEAT::_ExecutePurgeCleanHandleInfo},
               {DDPresMsg::kCleanUpSettings, &DRIVEFEAT::_ShowCleanHandleSettings},
               {DDPresMsg::kClassify, &DRIVEFEAT::_StartFilesClassifyScan},
               {DDPresMsg::kForgetClassification, &DRIVEFEAT::_ClearFilesClassifyScanResults},
               {DDPresMsg::kRelease, &DRIVEFEAT::_ReleaseDDComponents},
               {DDPresMsg::kRename, &DRIVEFEAT::SetPortableName}}),
      logic_(LoadAsFeature<CreateDriveLogicFunction>(kModule, __func__, "DRIVELOGIC",
                                                     "CreateNew_DRIVELOGIC")) {
  if (!logic_) {
    TP_LOG(kModule, Failure, "Failed to load DD BL entry point");
    return;
  }
  ClassifyCallback::Bind(this);
  logic_->SetClassifyScanCallback(ClassifyCallback::callback);
}

DRIVEFEAT::~DRIVEFEAT() {
  logic_ = {};  // its last callback has ended then
  ClassifyCallback::Unbind(this);
}

void DRIVEFEAT::InjectHOSTOPSObjToBL() {
  if (!logic_) {
    TP_LOG(kModule, Failure, "BL Object is null");
    return;
  }
  logic_->SetHOSTOPS(host_->GetCPLManager());
  logic_->SetDIM(host_->GetDIM());
}

// Nothing is kept between commands.
FeatureAnswer DRIVEFEAT::_ReleaseDDComponents(DDPresMsg&) {
  return DDFeatMsg(DDFeatMsg::kReleased).ToStr();
}

FeatureAnswer DRIVEFEAT::SetPortableName(DDPresMsg& request) {
  constexpr uint32_t kFailed = 1;
  DDFeatMsg answer(DDFeatMsg::kRenamed, kFailed);
  const auto manager = LoadRIRAManager(*host_, kModule);
  if (!manager) {
    TP_LOG(kModule, Failure, "Failed to load rira object");
    return {answer.ToStr(), false};
  }

  const int result = request.usePassword ? manager->SetMasterName(request.diskIndex, request.name,
                                                                  Password(request.encodedPwd))
                                         : manager->SetMasterName(request.diskIndex, request.name);
  if (result == IPSSD::eResult_Done) {
    answer.errType = 0;
  } else {
    TP_LOG(kModule, Failure, "Failed to set name, ret: " << result);
  }
  return {answer.ToStr(), false};
}
