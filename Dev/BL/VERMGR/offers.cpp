#include "Dev/BL/VERMGR/offers.h"

#include "Dev/Foun/texts.h"

namespace {

IVM::AddFeatInfo Offer(const BaseFunctionInfo& function, const FunctionManager& installed) {
  IVM::AddFeatInfo offer;
  offer.isBLOnly = function.onlyBL;
  offer.isAlarmOn = function.balloonAlarmAvail;
  offer.seVersion = function.version;
  offer.oriName = function.name;
  offer.name = function.func;
  offer.url = tp_strutils::UTF8ToWide(function.url);
  offer.notice = tp_strutils::UTF8ToWide(function.notice);
  if (const auto module = installed.FindModule(function.func)) {
    offer.updateAvail = module->update;
    offer.loVersion = module->version;
  }
  return offer;
}

}  // namespace

void AddBasicOffers(const R2& answer, const FunctionManager& installed, IVM::AddFeatsForSSD& out) {
  for (const BaseFunctionInfo& function : answer.commonFunctions)
    out.feats.push_back(Offer(function, installed));
}

const R2::SSDInfo* FindDrive(const R2& answer, const std::string& serialNumber, const char* model) {
  const R2::SSDInfo* other = nullptr;
  int others = 0;
  for (const R2::SSDInfo& drive : answer.drives) {
    if (drive.serialNumber != serialNumber) continue;
    if (model == nullptr || drive.model == model) return &drive;
    other = &drive;
    ++others;
  }
  // The server may call the model by another name, but then the number must be the drive's alone.
  return others == 1 && !serialNumber.empty() ? other : nullptr;
}

void AddDriveOffers(const R2::SSDInfo& drive, const FunctionManager& installed,
                    IVM::AddFeatsForSSD& out) {
  for (const BaseFunctionInfo& function : drive.functions)
    out.feats.push_back(Offer(function, installed));
  for (const R2::ExceptFuncInfo& function : drive.exceptFunctions) {
    IVM::AddFeatInfo withheld;
    withheld.name = function.func;
    withheld.oriName = function.name;
    out.exceptFeats.push_back(std::move(withheld));
  }
  out.authPolicy = drive.genuine;
  out.isOrvenda = drive.isOrvenda;
  out.pbSR = drive.sequentialRead;
  out.pbSW = drive.sequentialWrite;
  out.pbRR = drive.randomRead;
  out.pbRW = drive.randomWrite;
  out.benchProfile = drive.benchProfile;
  out.warnTemp = drive.warningTemperature;
  out.critTemp = drive.criticalTemperature;
  out.modelEntryText = drive.model;
  out.newFwName = drive.latestFirmware;
}
