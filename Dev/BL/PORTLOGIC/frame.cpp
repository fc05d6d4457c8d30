// What all operations at a drive have in common.

#include "Dev/BL/PORTLOGIC/rira_manager.h"
#include "Dev/BL/PORTLOGIC/sole_change.h"
#include "Dev/Foun/ProductData/models.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/texts.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"

bool Done(const char* operation, const std::string& failure, const std::function<int()>& act) {
  if (AtBoundary(kModule, operation, 0, act) == 1) return true;
  if (!failure.empty()) TP_LOG_AS(operation, kModule, Failure, failure);
  return false;
}

std::optional<int> ModeNow(const char* operation, Drive& drive) {
  const auto look = [&] {
    const int result = drive->Init(drive.hasReader);
    return result == 1 ? drive->CheckStatus() : result;
  };
  if (!Done(operation, "", look)) return std::nullopt;
  return drive->GetMode();
}

bool Reaches(const char* operation, Drive& drive, ISIL_PortableSSD::eMode mode,
             const std::function<int()>& act) {
  return Done(operation, "", act) || ModeNow(operation, drive) == mode;
}

const ISILDevIndex* RIRAMgr::IndexOf(const char* operation, unsigned char disk) const {
  const ISILDevIndex* index = nullptr;
  const bool found =
      Done(operation, "", [&] { return list_ ? list_->GetDevIndex(&index, disk) : ZOR_FAILED; });
  if (found && index) return index;
  TP_LOG_AS(operation, kModule, Failure, L"Invalid disk index");
  return nullptr;
}

int RIRAMgr::Run(const Operation& operation, unsigned char disk,
                 std::initializer_list<Step> steps) const {
  const ISILDevIndex* index = IndexOf(operation.name, disk);
  return index ? Run(operation, index, steps) : eResult_NoDisk;
}

int RIRAMgr::Run(const Operation& operation, const ISILDevIndex* index,
                 std::initializer_list<Step> steps) const {
  if (index == nullptr) {
    TP_LOG_AS(operation.name, kModule, Failure, L"Invalid devIndex");
    return eResult_NoIndex;
  }
  Drive drive{*index};
  eResult result = Open(operation, drive);
  if (result == eResult_Done && operation.modes != kUnchecked) result = Check(operation, drive);
  if (result != eResult_Done) return result;

  for (const Step& step : steps) {
    int answer = 0;
    if (Done(operation.name, step.failure, [&] { return answer = step.act(drive); })) continue;
    return ResultOf(operation, step, answer);
  }
  return eResult_Done;
}

int RIRAMgr::RunAlone(const Operation& operation, unsigned char disk,
                      std::initializer_list<Step> steps) const {
  const ISILDevIndex* index = IndexOf(operation.name, disk);
  return index ? RunAlone(operation, index, steps) : eResult_NoDisk;
}

int RIRAMgr::RunAlone(const Operation& operation, const ISILDevIndex* index,
                      std::initializer_list<Step> steps) const {
  const SoleChange change(index);
  if (change) return Run(operation, index, steps);
  TP_LOG_AS(operation.name, kModule, Failure, SoleChange::kRefusal);
  return eResult_WrongMode;
}

IPSSD::eResult RIRAMgr::Open(const Operation& operation, Drive& drive) const {
  const auto make = [&] {
    if (manager_) drive.security = Make<ISIL_PortableSSD>(*manager_, drive.index);
    return drive.security != nullptr;
  };
  const auto init = [&] {
    drive.hasReader = IsFPCapable(drive.index).value_or(operation.readerUnlessKnown);
    return drive->Init(drive.hasReader);
  };
  if (!Done(operation.name, "Failed to get ZOR object", make)) return eResult_NotPortable;
  if (!Done(operation.name, operation.initFailure, init)) return eResult_InitFailed;
  return eResult_Done;
}

IPSSD::eResult RIRAMgr::Check(const Operation& operation, Drive& drive) {
  const auto check = [&] { return drive->CheckStatus(); };
  if (!Done(operation.name, "Failed to get status", check)) return eResult_StatusFailed;
  if (operation.modes == kAnyMode) return eResult_Done;

  int mode = -1;
  const bool known = Done(operation.name, "", [&] { return mode = drive->GetMode(), 1; });
  if (known && mode <= ISIL_PortableSSD::eMode_Locked && (operation.modes >> mode & 1)) {
    return eResult_Done;
  }
  TP_LOG_AS(operation.name, kModule, Failure, L"Invalid mode, mode: " << mode);
  return eResult_WrongMode;
}

// That a password is wrong is what a drive says. Whoever heard it of the right one, since an answer
// got lost, would reset his drive.
IPSSD::eResult RIRAMgr::ResultOf(const Operation& operation, const Step& failed, int answer) {
  const bool isVerdict =
      failed.result == eResult_WrongPassword || failed.result == eResult_WrongPsid;
  if (!isVerdict || answer == ISIL_PortableSSD::eResult_Failed) return failed.result;
  TP_LOG_AS(operation.name, kModule, Failure, L"Failed to get status");
  return eResult_StatusFailed;
}

std::optional<bool> RIRAMgr::IsFPCapable(const ISILDevIndex& index) const {
  Owned<ISILDevInfo> info;
  std::string model;
  const auto make = [&] { return (info = Make<ISILDevInfo>(*manager_, index)) != nullptr; };
  const auto read = [&] {
    const int result = info->Execute();
    if (result == 1 && info->GetMN()) model = info->GetMN();
    return result;
  };
  if (!Done(__func__, "Failed to get required object", make)) return std::nullopt;
  if (!Done(__func__, "Failed to get disk information", read)) return std::nullopt;
  return tp_strutils::LowerCase(model).find(product::kReaderModel) != std::string::npos;
}
