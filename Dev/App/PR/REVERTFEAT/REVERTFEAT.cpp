#include "Dev/App/FeatCommon/portable_drives.h"
#include "Dev/App/PR/REVERTFEAT/revert_feat.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/WHOLEDISK/disk_number.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/vital_disks.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<REVERTFEAT>(out, kModule, L"std::exception [");
}

REVERTFEAT::REVERTFEAT()
    : Feature(kModule, {{PRPresMsg::kCheckSupport, {&REVERTFEAT::_CheckPRSupport, Pace::kLong}},
                        {PRPresMsg::kRevert, {&REVERTFEAT::_PerformPSIDRevert, Pace::kChange}},
                        {PRPresMsg::kImage, {&REVERTFEAT::TakeImage, Pace::kLong}},
                        {PRPresMsg::kRecover, {&REVERTFEAT::PerformSAreaRecovery, Pace::kChange}},
                        {PRPresMsg::kRevertAndRecover,
                         {&REVERTFEAT::PerformRevertAndUpdateSAreaForRecovery, Pace::kChange}},
                        {PRPresMsg::kCancel, &REVERTFEAT::Cancel}}) {}

// Drives know their PSIDs in capitals. An order keeps what belongs to its command, since the answer
// to its question for an image repeats that.
int REVERTFEAT::Process(PROrder& order) {
  constexpr size_t kPsidLength = 32;
  order.psid = tp_strutils::UpperCase(std::move(order.psid));
  if (order.psid.size() > kPsidLength) order.psid.resize(kPsidLength);

  const auto is = [&](PRPresMsg::Command command) { return order.cmdType == command; };
  if (!is(PRPresMsg::kRevert) && !is(PRPresMsg::kRecover) && !is(PRPresMsg::kRevertAndRecover))
    return Feature::Process(order);
  order.cancelsBefore = cancels_;
  order.reformat = order.reformat && is(PRPresMsg::kRevert);
  order.isForRecovery = is(PRPresMsg::kRevertAndRecover);
  if (is(PRPresMsg::kRecover)) {
    Wipe(order.psid);
    order.psid.clear();
  }
  return Feature::Process(order);
}

// Commands come in the order in which they were sent, so it is behind the order that it means.
FeatureAnswer REVERTFEAT::Cancel(const PROrder&) {
  ++cancels_;
  return FeatureAnswer::kNoneNow;
}

// ---- Whether a drive can be reset ----

std::string REVERTFEAT::_CheckPRSupport(const PROrder& command) {
  return PRFeatMsg{PRFeatMsg::kSupport, PRFeatMsg::kNoDetail, SupportOf(command.diskIndex)}.ToStr();
}

PRFeatMsg::Support REVERTFEAT::SupportOf(uint8_t disk) const {
  const Owned<IDIComm> drive = Record(disk);
  const auto logic = LogicFor(disk);
  if (!drive || !logic) return PRFeatMsg::kUnsupported;
  const auto number = DiskNumberOf(*host_->GetDevIndexList(), disk);  // none while it is away
  if (number && IsVitalDisk(*number)) return PRFeatMsg::kSystemDisk;
  if (NeedsRecovery(*drive)) {  // which fails for a drive with a password
    const auto manager = LoadRIRAManager(*host_, kModule);
    const auto mode = manager ? ModeOf(*manager, disk) : std::nullopt;
    if (mode == ISIL_PortableSSD::eMode_Unlocked) return PRFeatMsg::kUnsupported;
    if (mode != ISIL_PortableSSD::eMode_Locked) return PRFeatMsg::kNeedsRecovery;
    return PRFeatMsg::kSupported;
  }
  const bool isPortable = drive->IsOrvendaRIRA() && drive->GetSAreaVersion() != 0;
  const bool isSupported = isPortable ? logic->CheckPSIDRevertSupportedForRIRA()
                                      : logic->CheckPSIDRevertSupported() == 1;
  return isSupported ? PRFeatMsg::kSupported : PRFeatMsg::kUnsupported;
}

// ---- The reset ----

FeatureAnswer REVERTFEAT::_PerformPSIDRevert(PROrder& order) {
  UpdateOprStageProgress(kValidating);
  const Owned<IDIComm> drive = Record(order.diskIndex);
  const auto logic = LogicFor(order.diskIndex);
  if (!drive || !logic) return FeatureAnswer::kRefused;

  using Answer = PRFeatMsg;
  const auto* psid = reinterpret_cast<const unsigned char*>(order.psid.c_str());
  if (logic->SetPSID(psid) != IREVERTLOGIC::kAccepted)
    return Answer{Answer::kNotReverted, Answer::kInvalidPsid}.ToStr();
  if (!WholeDrive::At(*host_, order.diskIndex))
    return Answer{Answer::kNotReverted, Answer::kRevertFailed}.ToStr();
  if (!drive->IsOrvendaRIRA()) return RevertInternal(*logic, order).ToStr();

  UpdateOprStageProgress(kDownloading);
  return DoPSIDRevertForRIRA(order);
}

PRFeatMsg REVERTFEAT::RevertInternal(IREVERTLOGIC& logic, const PROrder& order) {
  UpdateOprStageProgress(kReverting);
  if (IsCancelled(order)) return Cancelled(order);
  switch (logic.DoPSIDRevert()) {
    case IREVERTLOGIC::kReverted:
      return {PRFeatMsg::kReverted};
    case IREVERTLOGIC::kFailed:
      return {PRFeatMsg::kNotReverted, PRFeatMsg::kRevertFailed};
    default:
      return {PRFeatMsg::kNotReverted};
  }
}

// The drive is reverted when its image is there.
FeatureAnswer REVERTFEAT::DoPSIDRevertForRIRA(PROrder& order) {
  const auto error = CheckPSID(order, PRFeatMsg::kRevertFailed);
  if (!error) return Ask(order);
  UpdateOprStageProgress(kCompleted);
  return PRFeatMsg{PRFeatMsg::kNotReverted, *error}.ToStr();
}

std::optional<bool> REVERTFEAT::IsInUse(IPSSD& manager, uint8_t disk) {
  const auto mode = ModeOf(manager, disk);
  if (!mode) return std::nullopt;
  return mode == ISIL_PortableSSD::eMode_SecurityOff || mode == ISIL_PortableSSD::eMode_Unlocked;
}

std::optional<PRFeatMsg::Error> REVERTFEAT::CheckPSID(PROrder& order,
                                                      PRFeatMsg::Error unclear) const {
  const auto manager = LoadRIRAManager(*host_, kModule);
  if (!manager) return unclear;
  const int result = manager->CheckPSID(order.diskIndex, order.psid, true);
  if (result == IPSSD::eResult_WrongPsid) {
    TP_LOG(kModule, Failure, "Invalid PSID");
    return PRFeatMsg::kPsidRefused;
  }
  if (result != IPSSD::eResult_Done) return unclear;
  if (!IsInUse(*manager, order.diskIndex).value_or(false))
    order.unusedAt = DevicePath(order.diskIndex);
  return std::nullopt;
}

// ---- What all commands need ----

Loaded<IREVERTLOGIC> REVERTFEAT::LogicFor(uint8_t disk) const {
  auto logic = LoadAsFeature<CreateRevertLogicFunction>(kModule, __func__, "REVERTLOGIC",
                                                        "GetNewREVERTLOGIC");
  if (!logic) return logic;
  logic->SetCPL(host_->GetCPLManager());
  logic->SetZOR(host_->GetDevIndexList(), host_->GetZORManager());
  logic->SetDiskIndex(disk);
  return logic;
}

// Empty for a drive that isn't there.
std::string REVERTFEAT::DevicePath(uint8_t disk) const {
  const ISILDevIndex* drive = nullptr;
  const bool isKnown = host_->GetDevIndexList()->GetDevIndex(&drive, disk) == ZOR_OK;
  return isKnown && drive && drive->DevPath() ? drive->DevPath() : "";
}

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
