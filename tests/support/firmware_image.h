// New firmware for modelled drives, and what became of it. Needs a TestMachine.

#pragma once

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "mac/control/control.h"
#include "tests/support/macctl.h"

inline std::vector<unsigned char> FileBytes(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// A drive that has taken it shows `revision`.
inline std::vector<unsigned char> FirmwareImage(const std::string& revision, size_t size) {
  const std::string path = std::getenv("MAC_MACHINE") + ("/" + revision);
  Macctl("firmware " + path + " " + revision + " " + std::to_string(size));
  return FileBytes(path);
}

inline std::vector<unsigned char> ReceivedFirmware(const std::string& drive) {
  return FileBytes(std::getenv("MAC_MACHINE") + ("/disks/" + drive + ".firmware"));
}
