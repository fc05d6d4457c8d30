// Writing the secure area, which holds the unlock program of a portable drive: one state machine
// for all of them, carried by logs, blocks or security protocols.
//
// All throw Refused and change nothing when the order is wrong.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

class SecureArea {
 public:
  static constexpr std::size_t kReadBack = 65536;

  explicit SecureArea(Drive& drive) : drive_(drive) {}

  static bool Valid(const Drive&);
  static Bytes VersionRecord(const Drive&);  // 8 bytes; zeros while there is none
  static bool Shown(const Drive&);           // there is an image to show: valid and not empty
  static std::uint64_t ShownSectors(const Drive&);   // of 512 bytes; without an image 3 MiB
  void Configure(const Options& given, bool fresh);  // from the option `area`

  // A control page of 512 bytes: begin, end or finish. `passwordSet`: no new image is taken.
  void Control(const std::uint8_t* page, bool passwordSet);
  void Begin(bool write, std::uint64_t bytes, bool passwordSet);
  void End();
  void Finish(const Bytes& versionRecord);
  bool WriteOpen() const;
  std::uint64_t Missing() const;  // bytes that the open write still lacks

  // The next chunk of the image.
  void Write(const std::uint8_t* chunk, std::uint64_t length);
  // The same where a digest is asked for: 32 bytes, made from the last challenge, which serves
  // once.
  void Write(const std::uint8_t* chunk, std::uint64_t length, const std::uint8_t* digest);
  Bytes Challenge();  // a new one, 32 bytes
  Bytes Read();       // the next 65,536 bytes of a read-back, fewer at its end

 private:
  Drive& drive_;
};

}  // namespace mac::drives
