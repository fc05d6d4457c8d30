#include "Dev/App/FeatCommon/portable_drives.h"
#include "Dev/App/PR/REVERTFEAT/revert_feat.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/wipe.h"

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<REVERTFEAT>(out, kModule, L"std::exception [");
}

REVERTFEAT::REVERTFEAT()
    : Feature(kModule, {{PRPresMsg::kCheckSupport, &REVERTFEAT::_CheckPRSupport},
                        {PRPresMsg::kRevert, &REVERTFEAT::_PerformPSIDRevert},
                        {PRPresMsg::kImage, &REVERTFEAT::TakeImage},
                        {PRPresMsg::kRecover, &REVERTFEAT::PerformSAreaRecovery},
                        {PRPresMsg::kRevertAndRecover,
                         &REVERTFEAT::PerformRevertAndUpdateSAreaForRecovery}}),
      logic_(LoadAsFeature<CreateRevertLogicFunction>(kModule, __func__, "REVERTLOGIC",
                                                      "GetNewREVERTLOGIC")) {}

void REVERTFEAT::InjectHOSTOPSObjToBL() {
  if (logic_) logic_->SetCPL(host_->GetCPLManager());
}

// Drives know their PSIDs in capitals. A run that waits for its image can be cancelled; another one
// would take that back.
int REVERTFEAT::Process(PRPresMsg& command) {
  constexpr size_t kPsidLength = 32;
  const WipeAtEnd wiped(command.psid);
  command.psid = tp_strutils::UpperCase(std::move(command.psid));
  if (command.psid.size() > kPsidLength) command.psid.resize(kPsidLength);

  const bool begins =
      command.cmdType != PRPresMsg::kCheckSupport && command.cmdType != PRPresMsg::kImage;
  if (!begins || !awaited_) return Feature::Process(command);
  TP_LOG(kModule, Failure, "Another drive waits for its secure area");
  return Refuse(&command);
}

// ---- Whether a drive can be reset ----

std::string REVERTFEAT::_CheckPRSupport(const PRPresMsg& command) {
  return PRFeatMsg{PRFeatMsg::kSupport, PRFeatMsg::kNoDetail, SupportOf(command.diskIndex)}.ToStr();
}

PRFeatMsg::Support REVERTFEAT::SupportOf(uint8_t disk) {
  const Owned<IDIComm> drive = Record(disk);
  if (!drive || !logic_) return PRFeatMsg::kUnsupported;
  if (drive->IsOsDisk()) return PRFeatMsg::kSystemDisk;
  logic_->SetDiskIndex(disk);
  logic_->SetZOR(host_->GetDevIndexList(), host_->GetZORManager());
  if (NeedsRecovery(*drive)) return PRFeatMsg::kNeedsRecovery;
  const bool isPortable = drive->IsOrvendaRIRA() && drive->GetSAreaVersion() != 0;
  const bool isSupported = isPortable ? logic_->CheckPSIDRevertSupportedForRIRA()
                                      : logic_->CheckPSIDRevertSupported() == 1;
  return isSupported ? PRFeatMsg::kSupported : PRFeatMsg::kUnsupported;
}

// ---- The reset ----

FeatureAnswer REVERTFEAT::_PerformPSIDRevert(const PRPresMsg& command) {
  UpdateOprStageProgress(kValidating);
  const Owned<IDIComm> drive = Record(command.diskIndex);
  if (!drive || !logic_) return FeatureAnswer::kRefused;

  using Answer = PRFeatMsg;
  logic_->SetZOR(host_->GetDevIndexList(), host_->GetZORManager());
  logic_->SetDiskIndex(command.diskIndex);
  const auto* psid = reinterpret_cast<const unsigned char*>(command.psid.c_str());
  if (logic_->SetPSID(psid) != IREVERTLOGIC::kAccepted)
    return Answer{Answer::kNotReverted, Answer::kInvalidPsid}.ToStr();
  if (drive->IsOsDisk()) return Answer{Answer::kNotReverted, Answer::kRevertFailed}.ToStr();
  if (!drive->IsOrvendaRIRA()) return RevertInternal().ToStr();

  UpdateOprStageProgress(kDownloading);
  if (DoPSIDRevertForRIRA(command)) return FeatureAnswer::kNoneNow;
  UpdateOprStageProgress(kCompleted);
  return Answer{Answer::kNotReverted, Answer::kPsidRefused}.ToStr();
}

PRFeatMsg REVERTFEAT::RevertInternal() {
  UpdateOprStageProgress(kReverting);
  switch (logic_->DoPSIDRevert()) {
    case IREVERTLOGIC::kReverted:
      return {PRFeatMsg::kReverted};
    case IREVERTLOGIC::kFailed:
      return {PRFeatMsg::kNotReverted, PRFeatMsg::kRevertFailed};
    default:
      return {PRFeatMsg::kNotReverted};
  }
}

// True: its image was asked for, and the drive is reverted when that is there.
bool REVERTFEAT::DoPSIDRevertForRIRA(const PRPresMsg& command) {
  const auto manager = LoadRIRAManager(*host_, kModule);
  if (!manager || !IsAccepted(*manager, command)) return false;
  Ask({command.diskIndex, command.psid, command.reformat});
  return true;
}

bool REVERTFEAT::IsAccepted(IPSSD& manager, const PRPresMsg& command) {
  if (manager.CheckPSID(command.diskIndex, command.psid, true) == IPSSD::eResult_Done) return true;
  TP_LOG(kModule, Failure, "Invalid PSID");
  return false;
}

// ---- What all commands need ----

Owned<IDIComm> REVERTFEAT::Record(uint8_t disk) const {
  Owned<IDIComm> record(host_->GetDIM()->GetNewDiskInfo_Common(disk));
  if (!record) TP_LOG(kModule, Failure, "Disk object not found.");
  return record;
}

Json::Value REVERTFEAT::ToService(const char* command) {
  Json::Value message;
  message["from"] = GetRespGUID();
  message["to"] = product::kServiceFeature;
  message["cmd"] = command;
  return message;
}

void REVERTFEAT::UpdateOprStageProgress(const char* stage) {
  Json::Value message = ToService("OprStageProgress");
  message["oprName"] = "PSIDRevertOpr";
  message["oprStage"] = stage;
  TellService(JsonText(message));
}
