#include "Dev/BL/TELEMETRY/drive_records.h"

namespace {

Json::Value WithTexts(std::initializer_list<const char*> names) {
  Json::Value record;
  for (const char* name : names) record[name] = "";
  record["IS_GENUINE"] = record["IsOsDisk"] = false;
  record["BMResult"] = Json::Value();
  return record;
}

// As the kind of value that a fresh record has there.
Json::Value Converted(const Json::Value& value, const Json::Value& fresh) {
  switch (fresh.type()) {
    case Json::stringValue:
      return value.asString();
    case Json::booleanValue:
      return value.asBool();
    case Json::uintValue:
      return value.asUInt();
    case Json::intValue:
      return value.asInt();
    default:
      return value;
  }
}

}  // namespace

Json::Value FITSataDiskInfo() {
  static const Json::Value fresh = [] {
    Json::Value record =
        WithTexts({"TimeStamp", "SerialNumber", "FirmwareVersion", "ModelName", "DiskCapacity",
                   "DiskType", "InterfaceType", "AHCIModeEnabled", "VolInfo", "SmartInfo", "BYPASS",
                   "IS_PWD_SET", "USB_SPEED", "SMBR", "BBFW"});
    record["SATAMode"] = 0u;
    return record;
  }();
  return fresh;
}

Json::Value FITNvmeDiskInfo() {
  static const Json::Value fresh = [] {
    Json::Value record = WithTexts({"TimeStamp",
                                    "SerialNumber",
                                    "FirmwareVersion",
                                    "ModelName",
                                    "DiskCapacity",
                                    "DiskType",
                                    "InterfaceType",
                                    "NVMeDriverName",
                                    "NVMeDriverVer",
                                    "NVMeDriverProvider",
                                    "NVMeBusReportedDriverDescription",
                                    "NVMePCIeSlotDescription",
                                    "PCICurLinkSpeed",
                                    "PCICurLinkWidth",
                                    "PCIMaxLinkSpeed",
                                    "PCIMaxLinkWidth",
                                    "AdvPCISysMaxLinkSpeed",
                                    "AdvPCISysMaxLinkWidth",
                                    "AdvPCISlotMaxLinkSpeed",
                                    "AdvPCISlotMaxLinkWidth",
                                    "AdvPCIDriveMaxLinkSpeed",
                                    "AdvPCIDriveMaxLinkWidth",
                                    "AdvPCIDriveCurLinkSpeed",
                                    "AdvPCIDriveCurLinkWidth",
                                    "OROMVer",
                                    "VolInfo",
                                    "SmartInfo",
                                    "BYPASS",
                                    "IS_PWD_SET",
                                    "USB_SPEED",
                                    "SMBR",
                                    "BBFW"});
    record["HMBUsage"] = 0u;
    record["MaxPowerLeveling"] = -1;
    return record;
  }();
  return fresh;
}

Json::Value StoredRecord(const Json::Value& stored) {
  Json::Value record = IsOfSataFamily(stored) ? FITSataDiskInfo() : FITNvmeDiskInfo();
  for (const std::string& name : record.getMemberNames())
    record[name] = Converted(stored[name], record[name]);
  return record;
}
