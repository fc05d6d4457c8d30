// The list that scanners fill and callers read.

#pragma once

#include <deque>
#include <mutex>
#include <string>

#include "Dev/ZOR/ZORCommon/manager.h"
#include "Dev/ZOR/ZORCommon/scanner.h"

// The type when it is one that the manager knows, else `UNKNOWN`.
DeviceInterface::eIntfType KnownInterface(DeviceInterface::eIntfType type);

// One drive of the list. An empty text reads as null.
class SILHDevIndex : public ISILDevIndex {
 public:
  SILHDevIndex(eIntfType type, std::string path, std::string detail, uint32_t driveNumber)
      : type_(type), path_(std::move(path)), detail_(std::move(detail)), drive_(driveNumber) {}

  eIntfType IntfType() const override { return type_; }
  const char* DevPath() const override { return path_.empty() ? nullptr : path_.c_str(); }
  const char* Detail() const override { return detail_.empty() ? nullptr : detail_.c_str(); }
  uint32_t PhyDrvNo() const override { return drive_; }

 private:
  const eIntfType type_;
  const std::string path_;
  const std::string detail_;
  const uint32_t drive_;
};

class SILHDevIndexList : public ISILDevIndexList, public ISILCScanResult {
 public:
  void Release() override { delete this; }
  unsigned GetCount() const override { return static_cast<unsigned>(entries_.size()); }
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const override;

  // An index without path or detail is dropped.
  void AddDevIndex(ISILCDevIndex* index) override;
  bool CheckIsDevExist(const char* devPath) override;

 private:
  std::deque<SILHDevIndex> entries_;
  std::mutex filling_;  // several scanners at once
};
