// The texts by which the service knows the drives that come while it runs.

#pragma once

#include <map>
#include <string>

#include "tests/support/machine.h"

// The id of the drive's entry of this class.
inline std::string Id(const std::string& drive, const std::string& className) {
  for (const mac::Value& entry : Macctl("show registry").items()) {
    if (entry["drive"].asString() == drive && entry["class"].asString() == className) {
      return std::to_string(entry["id"].asUInt());
    }
  }
  return "none";
}

// How a drive that has come while the service runs is known.
inline std::string TextOf(const std::string& drive) {
  static const std::map<std::string, std::string> kTags = {
      {"usb-sata", "ven_orvenda&prod_rira"},
      {"usb-nvme", "ven_orvenda&prod_rira"},
      {"morvel", "ven_orvenda&prod_rira&morvel"},
      {"zaphe", "ven_orvenda&prod_rira&zaphe"},
      {"sd-express", "ven_realtek&prod_sdcard"},
      {"thunderbolt", "ven_f1d6&dev_1002&ven_nvme&prod_orvenda_portable"}};
  const std::string disk = "disk_num:" + DiskOf(drive).substr(4) + ",product_name:";
  const auto tag = kTags.find(drive);
  if (tag == kTags.end()) return disk + "usbstor#disk&ruz_idi";
  if (drive == "thunderbolt")
    return "entry_id:" + Id(drive, kThunderboltDriver) + "," + disk + tag->second;
  return "parent_id:" + Id(drive, "IOUSBHostDevice") + ",entry_id:" + Id(drive, kUsbDriver) + "," +
         disk + tag->second;
}
