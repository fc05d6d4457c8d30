#include "Dev/BL/VERMGR/requests.h"

#include "Dev/Foun/json.h"
#include "Dev/Foun/texts.h"

namespace {

constexpr char kPlatform[] = "mac";

}  // namespace

std::string T1::MakeJsonString() const {
  Json::Value message;
  message["MSG"] = "T1";
  message["TALVER"] = application.version;
  message["LANGUAGE"] = tp_strutils::UpperCase(application.language);
  message["OS"] = application.os;
  message["TALOS"] = kPlatform;
  return JsonText(message);
}

Json::Value T2SystemObject::MakeJson() const {
  Json::Value system;
  system["OS"] = os;
  system["OSVER"] = osVersion;
  system["OSARCHI"] = osArchitecture;
  system["DRAM"] = dram;
  system["CHIPSET"] = chipset;
  system["TALVER"] = talveronVersion;
  system["LANGUAGE"] = language;
  system["PCTYPE"] = pcType;
  system["TALOS"] = kPlatform;
  return system;
}

Json::Value T2SSDObject::MakeJson() const {
  Json::Value drive;
  drive["MODEL"] = model;
  drive["CAPACITY"] = capacity;
  drive["DRIVER"] = driverName + " " + driverVersion;
  drive["VID"] = pnpVendorId;
  drive["DID"] = pnpDeviceId;
  drive["DID_REV"] = pnpDeviceId + "_" + pnpRevision;
  drive["FW"] = firmwareRevision;
  drive["SN"] = serialNumber;
  drive["RB"] = readBuffer;
  drive["INTFTYPE"] = static_cast<uint32_t>(interfaceType);
  drive["BBFW"] = bridgeVersion;
  drive["SAREA"] = secureAreaVersion;
  return drive;
}

std::string T2::MakeJsonString() const {
  Json::Value message;
  message["MSG"] = "T2";
  Json::Value& list = message["SSDLIST"] = Json::arrayValue;  // also without a drive
  for (const T2SSDObject& drive : drives) list.append(drive.MakeJson());
  message["SYSTEM"] = system.MakeJson();
  return JsonText(message);
}

std::string T3::MakeJsonString() const {
  Json::Value message;
  message["MSG"] = "T3";
  message["SN"] = result.serialNumber;
  message["MODULENAME"] = result.moduleName;
  message["RESULT"] = result.result;
  message["TARGETVER"] = result.targetVersion;
  message["FWVER"] = result.firmwareVersion;
  message["TALVER"] = talveronVersion;
  message["TALOS"] = kPlatform;
  message["OS"] = os;
  return JsonText(message);
}

T3ResultObject ResultObject(const _T3DataSet& set) {
  using tp_strutils::WideToUTF8;
  return {WideToUTF8(set.serialNumber), WideToUTF8(set.moduleName), WideToUTF8(set.targetVersion),
          WideToUTF8(set.firmwareRevision), set.resultType * 100 + set.resultDetail};
}

std::string U1::MakeJsonString() const {
  Json::Value message;
  message["MSG"] = "U1";
  Json::Value& list = message["UPDATEREQ"];  // null without a request
  for (const U1_UpdateReqData& request : requests) {
    Json::Value entry;
    entry["TALVER"] = request.talveronVersion;
    entry["FUNCNAME"] = request.functionName;
    entry["ORINAME"] = request.originName;
    entry["MODEL"] = request.model;
    entry["FW"] = request.firmwareRevision;
    entry["CURRENTVER"] = request.currentVersion;
    entry["LATESTVER"] = request.latestVersion;
    entry["SN"] = request.serialNumber;
    list.append(entry);
  }
  message["OS"] = os;
  message["TALOS"] = kPlatform;
  return JsonText(message);
}

std::string BannerReq::MakeJsonString(const BannerReqData& data) {
  Json::Value message;
  message["MSG"] = "BannerReq";
  message["TALVER"] = data.talveronVersion;
  message["OS"] = data.os;
  message["TALOS"] = data.platform;
  return JsonText(message);
}
