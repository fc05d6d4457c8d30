// What the maker's drives tell by their vendor functions. Answers that are too short read as zeros.

#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

// A page of `size` bytes that begins with these numbers, least significant byte first.
std::vector<uint8_t> PageOf(std::initializer_list<uint32_t> numbers, size_t size);

// How the drive's LED shines.
struct SNTLedStatus {
  uint32_t firstWord = 2;
  uint32_t secondWord = 3;
  uint8_t byte8 = 0;
  uint8_t byte9 = 0;
  uint8_t byte10 = 0xFF;

  void Parse(const std::vector<uint8_t>& page);
  void SetDefaultStatus() { *this = {}; }
  std::vector<uint8_t> GetDataForSendToLedStatus() const;  // a page of 512 bytes
};

// How the last vendor command ended, as the drive returns it.
struct CMDStatusData {
  uint32_t word0 = 0;
  uint16_t word4 = 0;  // named for their offsets
  uint16_t word6 = 0;

  void Parse(const std::vector<uint8_t>& reply);
};

// A telemetry block, with its version and its size as the block states them.
class NVMeTelemetryData {
 public:
  void SetData(const std::vector<uint8_t>& block);
  void Parse(const std::vector<uint8_t>& block) { SetData(block); }

  std::vector<uint8_t> GetData() const { return data_; }
  std::string GetVersion() const { return version_; }
  uint32_t GetSize() const { return size_; }

  static std::string versionTostring(uint8_t version);  // 12h is "1.2"

 private:
  std::string version_;
  uint32_t size_ = 0;
  std::vector<uint8_t> data_;
};

// A block of one of the numbered telemetry sets. Who reads it states version and size.
template <int Set>
class TelemetryOfSet {
 public:
  void SetData(const std::vector<uint8_t>& block) { data_ = block; }
  void SetSize(uint32_t size) { size_ = size; }
  void SetVersion(uint32_t number) {  // the vendor function that gave the block
    version_ = "QLS" + std::to_string(Set) + std::to_string(number);
  }

  std::vector<uint8_t> GetData() const { return data_; }
  std::string GetVersion() const { return version_; }
  uint32_t GetSize() const { return size_; }

 private:
  std::string version_;
  uint32_t size_ = 0;
  std::vector<uint8_t> data_;
};

using NVMeTelemetryQLS30Data = TelemetryOfSet<30>;
using NVMeTelemetryQLS40Data = TelemetryOfSet<40>;

// The same records under the names of the other road to the drive.
using SNTTelemetryData = NVMeTelemetryData;
using SNTTelemetryQLS30Data = NVMeTelemetryQLS30Data;
using SNTTelemetryQLS40Data = NVMeTelemetryQLS40Data;
