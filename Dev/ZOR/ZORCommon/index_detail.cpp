/*
 * Turns three kinds of index details into JSON texts and back. Each `Parse` lets `Accepted` check
 * the device type and version, reads the members into a local copy, and assigns that copy only at
 * the end, so a refused text leaves the object as it was. Pass-through numbers go through `Known`,
 * which makes 0 of those that the class doesn't expect.
 */
#include "Dev/ZOR/ZORCommon/index_detail.h"

#include <set>

#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"

namespace {

constexpr unsigned kVersion = 1;

// The text's object when it is of our version and of one of the device types; else none.
std::optional<Json::Value> Accepted(const std::string& text, const std::set<std::string>& types) {
  std::optional<Json::Value> detail = ParseJson(text);
  if (!detail) return std::nullopt;
  const Json::Value& members = *detail;
  // A missing member reads as null, which converts to an empty text or to 0, so a text without
  // DEV_TYPE or VER fails these same tests.
  if (types.count(members["DEV_TYPE"].asString()) == 0) return std::nullopt;
  if (members["VER"].asUInt() != kVersion) return std::nullopt;
  return detail;
}

// The number as an enumerator when it is one of `known`, else 0.
template <class Enum>
Enum Known(const Json::Value& number, const std::set<Json::Int64>& known) {
  // Compared at 64 bits, so that a large number isn't cut down to a known one before the test.
  const Json::Int64 value = number.asInt64();
  return static_cast<Enum>(known.count(value) != 0 ? value : 0);
}

// The vector includes the closing 0, so that its data can be handed out as a C string: "ab" gives
// three characters.
std::vector<char> Terminated(const std::string& text) {
  return {text.c_str(), text.c_str() + text.size() + 1};
}

}  // namespace

std::string AtaDevIndexDetail::ToStr() const {
  // Counts for portable drives only; an internal one is written as SATA whatever its pass-through
  // is.
  const char* bridge = passThrough_ == PT_SNT ? "USB_NVMe" : "USB_SATA";
  Json::Value detail;
  detail["DEV_TYPE"] = portable_ ? bridge : "SATA";
  detail["VER"] = kVersion;
  detail["PT_TYPE"] = passThrough_;
  detail["PHY_DRV_NUM"] = driveNumber_;
  detail["DEV_PATH"] = path_;
  return JsonText(detail);
}

bool AtaDevIndexDetail::Parse(const std::string& text) {
  const auto detail = Accepted(text, {"SATA", "USB_SATA", "USB_NVMe"});
  if (!detail) return false;
  const Json::Value& members = *detail;

  // Starts from the present values, because not everything is read back: `portable_` stays as it
  // is, whatever DEV_TYPE says.
  AtaDevIndexDetail read = *this;
  read.passThrough_ = Known<ePT>(members["PT_TYPE"], {PT_SAT, PT_STUB, PT_SNT});
  read.driveNumber_ = members["PHY_DRV_NUM"].asInt();
  read.path_ = members["DEV_PATH"].asString();
  *this = read;
  return true;
}

std::string UsbDevIndexDetail::ToStr() const {
  // A device type without a case here is written as OTHER, which `Parse` doesn't accept.
  const auto type = [this] {
    switch (deviceType_) {
      case DEV_BRIDGED_DRIVE:
        return passThrough_ == PT_SNT ? "USB_NVMe" : "USB_SATA";
      case DEV_SD_CARD:
        return "SDC_GENERIC";
      case DEV_FLASH_DRIVE:
        return "UFD_GENERIC";
      case DEV_NVME_SD_CARD:
        return "USB_SDXC_NVMe";
      default:
        return "OTHER";
    }
  };
  Json::Value detail;
  detail["DEV_TYPE"] = type();
  detail["SDC_UFD_CTRL_TYPE"] = controller_;
  detail["VER"] = kVersion;
  detail["PT_TYPE"] = passThrough_;
  detail["PHY_DRV_NUM"] = driveNumber_;
  detail["DEV_PATH"] = path_;
  return JsonText(detail);
}

bool UsbDevIndexDetail::Parse(const std::string& text) {
  const auto detail =
      Accepted(text, {"SDC_GENERIC", "UFD_GENERIC", "USB_SATA", "USB_NVMe", "USB_SDXC_NVMe"});
  if (!detail) return false;
  const Json::Value& members = *detail;
  const std::string type = members["DEV_TYPE"].asString();

  // DEV_TYPE only steers the reading; `deviceType_` keeps its value.
  UsbDevIndexDetail read = *this;
  read.passThrough_ = Known<ePT>(members["PT_TYPE"], {PT_SAT, PT_SNT, PT_RAW_DISK, PT_NVME_TUNNEL});
  // For the other types the present controller type stays. The number is taken as it stands,
  // without the check that `Known` makes.
  if (type == "SDC_GENERIC" || type == "UFD_GENERIC") {
    read.controller_ = static_cast<eSDC_UFD_CtrlType>(members["SDC_UFD_CTRL_TYPE"].asInt());
  }
  read.driveNumber_ = members["PHY_DRV_NUM"].asInt();
  read.path_ = members["DEV_PATH"].asString();
  *this = read;
  return true;
}

std::string NVMeDevIndexDetail::ToStr() const {
  Json::Value detail;
  detail["DEV_TYPE"] = "NVMe";
  detail["VER"] = kVersion;
  detail["BDF_BUS"] = controller_.bus;
  detail["BDF_DEV"] = controller_.device;
  detail["BDF_FUN"] = controller_.function;
  // Without a path the member is left out. `Parse` then reads an empty text and leaves the path
  // empty, so `GetDeviceName` answers null again.
  if (const char* path = GetDeviceName()) detail["CTRL_PATH"] = path;
  for (int32_t number : controller_.namespaces) detail["NS_NOS"].append(number);
  detail["PHY_DRV_NUM"] = controller_.driveNumber;
  for (const auto& path : controller_.physicalDrives) detail["PD_PATHS"].append(path.data());
  detail["DRIVER"] = controller_.driver;
  detail["PT"] = controller_.passThrough;
  return JsonText(detail);
}

int NVMeDevIndexDetail::Parse(const char* text) try {
  const auto detail = Accepted(text ? text : "", {"NVMe", "USB_NVMe"});
  if (!detail) return 0;
  const Json::Value& members = *detail;

  // Starts afresh, unlike the other two classes, so nothing of the earlier index survives a
  // successful parse.
  DEVICE_BDF read;
  read.driveNumber = members["PHY_DRV_NUM"].asInt();
  const bool bridged = members["DEV_TYPE"].asString() == "USB_NVMe";
  // The texts for USB_NVMe come from the other two classes, which write the path as DEV_PATH and
  // give no bus address.
  const std::string path = members[bridged ? "DEV_PATH" : "CTRL_PATH"].asString();
  if (!path.empty()) read.controlPath = Terminated(path);
  if (bridged) {
    // Such a drive gets the single namespace number 0 and no physical drive path, so the
    // comparison of the two lists below applies only to the other branch.
    read.namespaces = {0};
  } else {
    read.bus = static_cast<uint8_t>(members["BDF_BUS"].asUInt());
    read.device = static_cast<uint8_t>(members["BDF_DEV"].asUInt());
    read.function = static_cast<uint8_t>(members["BDF_FUN"].asUInt());
    // With no namespaces `ToStr` writes no array at all, so a missing one means an empty list.
    if (const Json::Value& numbers = members["NS_NOS"]; numbers.isArray()) {
      for (const Json::Value& number : numbers) read.namespaces.push_back(number.asInt());
    }
    if (const Json::Value& paths = members["PD_PATHS"]; paths.isArray()) {
      for (const Json::Value& drive : paths) {
        read.physicalDrives.push_back(Terminated(drive.asString()));
      }
    }
    // Each namespace number needs its path: two numbers with one path refuse the whole text.
    if (read.physicalDrives.size() != read.namespaces.size()) return 0;
    read.driver = Known<eZOR_NVMeDriver>(members["DRIVER"], {1, NVME_DRIVER_MAKER});
    read.passThrough = Known<eNVMELINK_PTType>(
        members["PT"], {NVME_PT_NATIVE, NVME_PT_TRANSLATED, NVME_PT_NATIVE_3});
  }
  controller_ = read;
  return 1;
} catch (const std::exception& e) {
  // The JSON library throws when a member can't be converted, such as a word where a number
  // belongs. The object is still unchanged then.
  TP_LOG(module_, Failure, L"std::exception[" << e.what() << L"]");
  return 0;
}

const char* NVMeDevIndexDetail::GetDeviceName() const {
  // The pointer leads into `controller_` and is good until the next successful `Parse` or the end
  // of the object.
  return controller_.controlPath.empty() ? nullptr : controller_.controlPath.data();
}

const char* NVMeDevIndexDetail::GetNSPath(unsigned position) const try {
  // `position` counts from 0 within the list and is not the namespace number. Past the end `at`
  // throws, which becomes null.
  return controller_.physicalDrives.at(position).data();
} catch (const std::exception& e) {
  TP_LOG(module_, Failure, L"std::exception [" << e.what() << L"]");
  return nullptr;
}
