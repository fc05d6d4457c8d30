// What the version manager tells and asks the update server. Each message is a record, and writes
// itself as one line of JSON. Texts are UTF-8.

#pragma once

#include <json/json.h>

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/BL/VERMGR/update_messages.h"

// The version check: this application.
struct T1TalObject {
  std::string version;
  std::string language;  // sent in capitals
  std::string os;
};
struct T1 {
  T1TalObject application;
  std::string MakeJsonString() const;
};

// The system report: this computer and its drives.
struct T2SystemObject {
  std::string os, osVersion, osArchitecture;
  std::string chipset, dram;
  std::string language, talveronVersion;
  int32_t pcType = 0;
  Json::Value MakeJson() const;
};
struct T2SSDObject {
  std::string model, serialNumber, firmwareRevision;
  uint32_t capacity = 0;  // GB, rounded down
  std::string driverName, driverVersion;
  std::string pnpVendorId, pnpDeviceId, pnpRevision;
  std::string readBuffer;
  int32_t interfaceType = 0;
  std::string bridgeVersion, secureAreaVersion;
  Json::Value MakeJson() const;
};
struct T2 {
  T2SystemObject system;
  std::vector<T2SSDObject> drives;
  std::string MakeJsonString() const;
};

// How one update went.
struct T3ResultObject {
  std::string serialNumber, moduleName, targetVersion, firmwareVersion;
  int32_t result = 0;  // eT3ResultType * 100 + detail
};
struct T3 {
  T3ResultObject result;
  std::string talveronVersion;
  std::string os;
  std::string MakeJsonString() const;
};
T3ResultObject ResultObject(const _T3DataSet& set);

// Where to fetch updates.
struct U1 {
  std::vector<U1_UpdateReqData> requests;
  std::string os;
  std::string MakeJsonString() const;
};

struct BannerReq {
  struct BannerReqData {
    std::string talveronVersion, os, platform;
  };
  static std::string MakeJsonString(const BannerReqData& data);
};
