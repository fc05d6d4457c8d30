/*
 * Turns the JSON text of a command into a filled DPPresMsg. The members common to all commands are
 * read first, because the command type among them decides which checks apply and which detail
 * record is then read from the same object.
 */
#include "Dev/App/DP/PARTFEAT/dp_pres_msg.h"

#include <stdexcept>

#include "Dev/App/FeatCommon/disk_index.h"

namespace {

void CheckDisk(const Json::Value& json) {
  const bool byNumber = json["DP_DISK_INDEX"] == 255;
  RequireDiskIndex(json, byNumber ? "PHYSICAL_DRIVE_NUMBER" : "DP_DISK_INDEX");
}

void CheckList(const Json::Value& json) {
  // An empty array isn't null and passes, while a missing key and an explicit null both throw.
  if (json["CREATE_PARTITIONS_LIST"].isNull())
    throw std::invalid_argument("no partitions are listed");
}

}  // namespace

bool DPPresMsg::Parse(const std::string& text) {
  return ParseMessage(L"DPC", text, [this](const Json::Value& json) { Read(json); });
}

void DPPresMsg::Read(const Json::Value& json) {
  ReadJson(json, *this);
  // Both checks run before any detail record is filled.
  if (cmdType >= kInitialize && cmdType <= kShrinkAndCreate) CheckDisk(json);
  if (cmdType == kInitialize || cmdType == kShrinkAndCreate) CheckList(json);
  switch (cmdType) {
    case kShowLayout:
      ReadJson(json["DP_OPR_TYPE"], oprType);
      if (oprType != kWithShrinkLimits) break;
      ReadJson(json["SHRINK_PARTITION_NUMBER"], shrinkNumber);
      ReadJson(json["SHRINK_PHYSICAL_STORE"], shrinkStore);
      break;
    case kInitialize:
      return ReadJson(json, initialize);
    case kFormat:
      return ReadJson(json, format);
    case kDeleteAndGrow:
      return ReadJson(json, deleteAndGrow);
    case kShrinkAndCreate:
      return ReadJson(json, shrinkAndCreate);
  }
}
