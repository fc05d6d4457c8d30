// Who has a raw disk to himself.
//
// To a memory card reads are commands. Two that read from it at once spoil each other's, and may
// leave the card in health mode, where it hides its owner's files.

#pragma once

#include <string>

class DiskTurn {
 public:
  DiskTurn() = default;
  DiskTurn(const DiskTurn&) = delete;
  DiskTurn& operator=(const DiskTurn&) = delete;
  ~DiskTurn() { End(); }

  // Waits until nobody else in this process has the disk. False: somebody keeps it too long.
  bool Begin(const std::string& disk);
  void End();

 private:
  std::string disk_;  // empty: has none
};
