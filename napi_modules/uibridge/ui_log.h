// The bridge's own log, into which the desktop application writes, too: files "OTVUI_<seconds>.log"
// in the folder "Log" beside the application's bundle.

#pragma once

#include <exception>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <string>

enum class UILogLevel { CRI, ERR, INF, DEB, VER };

class UILogger {
 public:
  // Made on first use, and never destroyed.
  static UILogger& Instance();

  // Writes one line. From any thread. What can't be written is lost, and nothing is thrown.
  void Msg(UILogLevel level, const std::string& function, unsigned line,
           const std::string& message) noexcept;

 private:
  UILogger();
  void Open();

  const std::filesystem::path folder_;
  std::mutex mutex_;
  std::filesystem::path path_;
  std::ofstream file_;
};

// With the line from which they are called.
inline void UIInfo(const std::string& function, const std::string& message,
                   unsigned line = __builtin_LINE()) {
  UILogger::Instance().Msg(UILogLevel::INF, function, line, message);
}
inline void UIError(const std::string& function, const std::string& message,
                    unsigned line = __builtin_LINE()) {
  UILogger::Instance().Msg(UILogLevel::ERR, function, line, message);
}

// Where exceptions stop in the bridge's threads. True: the body came to its end.
template <class Body>
bool Guarded(const char* function, Body&& body) noexcept {
  try {
    body();
    return true;
  } catch (const std::exception& e) {
    UIError(function, std::string("Unexpected std exception, what: ") + e.what());
    return false;
  }
}
