// Passwords of USB-SATA and Thunderbolt drives: modes and what each request needs and does.
//
// All throw Refused and change nothing when mode, proof or length is wrong. A proof looks at the 32
// bytes of the drive's password, so each road brings its own form.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// Whether 20 bytes are the drive's serial, as the identify data have it.
bool IsSerial(const Drive&, const std::uint8_t* serial);

class Security {
 public:
  enum Mode { NotSetUp = 1, NoPassword = 2, Unlocked = 3, Locked = 4 };
  using Proof = std::function<bool(const Bytes& password)>;

  explicit Security(Drive& drive) : drive_(drive) {}

  static Mode ModeOf(const Drive&);
  static Bytes NameOf(const Drive&);  // 128 bytes

  // From the options `mode`, `password`, `name`: those given, all when the drive is fresh.
  void Configure(const Options& given, bool fresh);
  void PowerLost();  // a drive with a password comes back locked

  void SetUpName(const std::uint8_t* name);  // 128 bytes each
  void SetName(const std::uint8_t* name, const Proof&);
  void SetPassword(const std::uint8_t* password);  // 32 bytes each
  void ChangePassword(const Proof&, const std::uint8_t* password);
  void RemovePassword(const Proof&);
  void Validate(const Proof&);
  void Unlock(const Proof&);
  // Without a key, or with it: then the last random number and the serial must fit.
  void FactoryReset();
  void FactoryReset(const std::uint8_t* serial, const std::uint8_t* number);  // 20 and 8 bytes
  Bytes RandomNumber();                                                       // 8 bytes, a new one

 private:
  void Prove(const Proof&) const;
  void SetMode(Mode);
  void Keep(Mode, const std::uint8_t* password);

  Drive& drive_;
};

}  // namespace mac::drives
