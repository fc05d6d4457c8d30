/*
 * Appends lines in fixed columns to the newest log file, and changes to a new file when that one
 * is full. Msg does all its work under one mutex: it checks the open file, lets Open choose
 * another if need be, then writes. ChooseFile relies on the names, which hold the time in seconds,
 * so that order by name is order by age.
 */
#include "napi_modules/uibridge/ui_log.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdint>
#include <ctime>
#include <iomanip>
#include <iostream>
#include <iterator>
#include <vector>

#include "Dev/Foun/texts.h"
#include "mac/bundle.h"
#include "mac/clock.h"

namespace fs = std::filesystem;

namespace {

constexpr char kMark[] = "OTVUI_";  // only files with this in their names are log files
constexpr std::int64_t kFull = 1'048'576;
// In the order of UILogLevel, whose value is the index.
constexpr const char* kLevels[] = {"CRI", "ERR", "INF", "DEB", "VER"};

// The folder that holds the application, also in a development tree.
std::string ApplicationFolder() {
  std::string path = mac::NSBundle::mainBundle().bundlePath();
  // "/src/node_modules/electron/dist/Electron.app" becomes "/src/". Without that part find gives
  // npos, and min leaves the path whole.
  path.resize(std::min(path.find("node_modules/electron/dist"), path.size()));
  const size_t application = path.find("OrvendaTalveron.app");
  if (application != std::string::npos) path.resize(path.rfind('/', application));
  return path;
}

bool IsBefore(const fs::path& left, const fs::path& right) {
  return tp_strutils::StrCmpICase(left.filename().c_str(), right.filename().c_str()) < 0;
}

// Oldest first.
std::vector<fs::path> LogFiles(const fs::path& folder) {
  std::vector<fs::path> files;
  std::error_code failed;
  // With the error code a missing folder is an empty list, not an exception.
  for (const auto& entry : fs::directory_iterator(folder, failed)) {
    const bool marked = entry.path().filename().string().find(kMark) != std::string::npos;
    if (marked && entry.is_regular_file(failed)) files.push_back(entry.path());
  }
  std::sort(files.begin(), files.end(), IsBefore);
  return files;
}

std::int64_t AllocatedSize(const fs::path& file) {
  struct stat state {};
  return stat(file.c_str(), &state) == 0 ? std::int64_t{state.st_blocks} * 512 : 0;
}

// Goes on with the newest file. When that is full, the older ones are deleted, and a new one
// begins.
fs::path ChooseFile(const fs::path& folder) {
  const std::vector<fs::path> files = LogFiles(folder);
  if (!files.empty() && AllocatedSize(files.back()) < kFull) return files.back();
  std::error_code ignored;
  // Spares the last, which is full but newest: of three files two go. Writing `i + 1` also keeps
  // an empty list from underflowing.
  for (size_t i = 0; i + 1 < files.size(); ++i) fs::remove(files[i], ignored);
  const auto now = std::chrono::system_clock::to_time_t(mac::Now());
  return folder / (kMark + std::to_string(now) + ".log");
}

std::string LocalTime() {
  const std::time_t now = std::chrono::system_clock::to_time_t(mac::Now());
  std::tm parts{};
  char text[32];
  const size_t length =
      std::strftime(text, sizeof text, "%d-%m-%Y %H:%M:%S", localtime_r(&now, &parts));
  return {text, length};
}

}  // namespace

UILogger& UILogger::Instance() {
  static auto& logger = *new UILogger;
  return logger;
}

UILogger::UILogger() : folder_(ApplicationFolder() + "/Log") {}

void UILogger::Msg(UILogLevel level, const std::string& function, unsigned line,
                   const std::string& message) noexcept {
  // Msg is noexcept, so an exception that got out would end the process.
  try {
    std::lock_guard lock(mutex_);
    std::error_code failed;
    const std::int64_t position = file_.tellp();  // -1: it isn't open, or a line failed
    // Looks for the path each time, because an open stream goes on writing to a file that has been
    // deleted.
    if (position < 0 || position > kFull || !fs::exists(path_, failed)) Open();
    // setw pads but doesn't cut: a function name above 45 characters shifts the rest of its line.
    file_ << LocalTime() << ' ' << std::left << std::setw(9) << kLevels[static_cast<int>(level)]
          << std::setw(18) << "TALUI" << std::setw(45) << function << std::setw(6) << line
          << message << std::endl;
  } catch (const std::exception&) {
  }
}

void UILogger::Open() {
  std::error_code failed;
  fs::create_directory(folder_, failed);
  path_ = ChooseFile(folder_);
  std::cout << "_GetLogFileName logFilePath: " << path_.string() << std::endl;
  // A new stream also drops the error state of the old one. `ate` sets the position to the end at
  // once, so that tellp counts what the file already held.
  file_ = std::ofstream(path_, std::ios::app | std::ios::ate);
}
