// What the UI manager knows of features, drives and notices. Plain values, handed around as copies.
//
// Wide texts are what the service shows; narrow ones are UTF-8, or codes and versions. Many members
// are also the names under which the service reports them, and so keep their short forms.

#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// One feature module, as the server offers it and as it is installed.
struct FuncInfo {
  bool isBLOnly = false;     // business logic without a plug-in: not loaded as a feature
  bool updateAvail = false;  // the server has a newer one than is installed
  bool isAlarmOn = false;    // that is to be announced with a balloon
  std::string name;          // the feature's code, such as "DIS"; the server also offers "FWUP"
  std::string seVersion;     // offered
  std::string loVersion;     // installed; empty when unknown
  std::wstring oriName;      // the name as the server gives it
  std::wstring url;
  std::string hash;
  std::wstring notice;
};

struct UIM_FuncInfo {
  uint32_t id = 0;  // the feature's number
  FuncInfo info;
  std::string
      featFileName;  // of the plug-in, "DIAGFEAT.dylib"; empty for a portable drive's updates
  std::string presFileName;  // of its presentation part, "DISP.dylib"
};

// The features of the system by their number; each entry's `id` is its key.
using FeatureMap = std::map<unsigned, UIM_FuncInfo>;

// One drive, with what it can do.
struct AdditionalFeatureForOneDrive {
  static constexpr uint8_t kNoRira = 0xFF;

  uint32_t index = 0;      // in the disk information manager
  uint32_t phyNumber = 0;  // 4 for "disk4"
  std::wstring mn;         // model name
  std::wstring extraText;  // always empty
  std::wstring fr;         // firmware revision, as the drive gives it
  std::wstring sn;         // serial number
  std::wstring cid;        // identification of the maker's cards and flash drives
  std::string modelEntryText;
  std::string newFwName;      // the newest firmware that the server has for it
  std::string bbVersion;      // a portable drive's bridge firmware
  uint32_t sAreaVersion = 0;  // and its secure area
  int32_t authPolicy = 0;     // 0 nothing is proved, 1 it must prove that it is genuine, 2 trusted
  bool isOrvendaGenuine = false;
  bool isOrvendaSSD = false;  // the server calls it one of the maker's, which proves nothing
  bool isOsDisk = false;
  bool isOrvendaSDCOrUFD = false;
  bool isOrvendaSDXCNVMe = false;
  bool isOrvendaSSDWithEnclosure = false;
  bool isOrvendaRIRA = false;
  // It hasn't left the bus since its update: until then it tells its old versions, and is offered
  // nothing. SATA drives tell their new one at once.
  bool isUpdated = false;
  uint8_t riraMode = kNoRira;
  int32_t pbSR = 0;  // reference figures of its model: sequential reads and writes,
  int32_t pbSW = 0;
  int32_t pbRR = 0;  // random ones
  int32_t pbRW = 0;
  int32_t driveKind = 0;  // 1 an SSD, 2 removable or attached from outside, 0 any other
  // The features that every drive may have, by number, then those of its model. A feature can stand
  // in both.
  std::vector<UIM_FuncInfo> funcList;
};

// Something that needs the user's attention.
struct SystemNoticeInfo {
  bool common = false;  // about the computer, not about one drive
  std::string serial;   // the drive's
  std::string model;
  std::wstring item;   // "DRIVER", "OS Version", or what the server says
  std::wstring state;  // of that item
  std::vector<uint8_t>
      feedback;  // the bytes of a text, or of a code such as "SC_NOTICE_NVME_DRIVER"
  bool notificationAlarm = false;   // announce it with a balloon
  bool isSSDCompatiNotice = false;  // from the server's list of compatible drives
  uint32_t level = 0;
};
