// A drive gets a password, a new secure area or firmware, is unlocked, locked or reset, or leaves
// the bus. Each would spoil the other, so one of them happens at a drive at a time, whichever
// managers are asked.

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommon/device_index.h"

class SoleChange {
 public:
  static constexpr char kRefusal[] = "The drive is being changed";

  explicit SoleChange(const ISILDevIndex* drive);  // may be null
  ~SoleChange();
  SoleChange(const SoleChange&) = delete;
  SoleChange& operator=(const SoleChange&) = delete;

  // False: another one came first.
  explicit operator bool() const { return isSole_; }

 private:
  const std::string device_;
  const bool isSole_;
};
