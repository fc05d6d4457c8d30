// Who has a drive to himself.
//
// Some drives take a command in several steps: memory cards in reads, drives behind a tunnel in
// phases. Steps of two commands that mix make others of them, and their answers go to whoever asks
// first. A card may even stay in health mode, where it hides its owner's files.

#pragma once

#include <optional>
#include <string>

class DriveTurn {
 public:
  DriveTurn() = default;
  DriveTurn(const DriveTurn&) = delete;
  DriveTurn& operator=(const DriveTurn&) = delete;
  ~DriveTurn() { End(); }

  // Waits until nobody else in this library has the drive. False: somebody keeps it too long.
  bool Begin(const std::string& devicePath);
  void End();

 private:
  std::optional<std::string> drive_;
};
