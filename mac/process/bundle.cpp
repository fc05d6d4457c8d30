// Bundles and versions.

#include "mac/bundle.h"

#include <sys/auxv.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "mac/machine/files.h"
#include "mac/machine/machine.h"
#include "mac/process/paths.h"
#include "mac/property_list.h"

namespace mac {

std::string process::OwnPath() {
  if (const char* replaced = std::getenv("MAC_EXECUTABLE")) return replaced;
  // As it was started: a link is not followed.
  const auto started = reinterpret_cast<const char*>(getauxval(AT_EXECFN));
  if (started && *started == '/') return started;
  std::error_code failed;
  return std::filesystem::read_symlink("/proc/self/exe", failed);
}

std::string NSGetExecutablePath() { return machine::Fault("executable") ? "" : process::OwnPath(); }

NSBundle NSBundle::mainBundle() {
  std::filesystem::path folder = std::filesystem::path(process::OwnPath()).parent_path();
  std::filesystem::path contents = folder.parent_path();
  bool application = folder.filename() == "MacOS" && contents.filename() == "Contents" &&
                     contents.parent_path().extension() == ".app";
  return NSBundle(application ? contents.parent_path() : folder);
}

std::optional<NSBundle> NSBundle::bundleWithPath(const std::string& path) {
  std::error_code ignored;
  if (!std::filesystem::is_directory(path, ignored)) return {};
  return NSBundle(path);
}

std::string NSBundle::bundlePath() const { return path_; }

std::string NSBundle::objectForInfoDictionaryKey(const std::string& key) const {
  std::optional<std::string> list = machine::ReadFile(path_ + "/Contents/Info.plist");
  if (!list) return {};
  Value value = CFPropertyListCreateWithData(*list)[key];
  return value.kind() == Value::Bool ? (value.asBool() ? "1" : "0") : value.asString();
}

std::string NSBundle::pathForResource(const std::string& name, const std::string& type) const {
  std::string path = path_ + "/Contents/Resources/" + name + (type.empty() ? "" : "." + type);
  std::error_code ignored;
  return std::filesystem::exists(path, ignored) ? path : "";
}

std::string CodeVersion(const std::string& path) {
  if (std::optional<NSBundle> bundle = NSBundle::bundleWithPath(path)) {
    return bundle->objectForInfoDictionaryKey("CFBundleVersion");
  }
  // Put together here, or this library would find the text in itself.
  const std::string stamp = std::string("mac-code-") + "version=";
  constexpr size_t kLongest = 64, kPiece = 1 << 16;
  // Libraries are large, so only a piece is held, with the end of the one before.
  std::error_code ignored;
  if (!std::filesystem::is_regular_file(path, ignored)) return {};
  std::ifstream file(path, std::ios::binary);
  std::string text;
  while (file) {
    text.erase(0, text.size() - std::min(text.size(), stamp.size() + kLongest));
    const size_t kept = text.size();
    text.resize(kept + kPiece);
    file.read(&text[kept], kPiece);
    text.resize(kept + static_cast<size_t>(file.gcount()));

    size_t begin = text.find(stamp);
    if (begin == std::string::npos) continue;
    begin += stamp.size();
    const size_t end = text.find(';', begin);
    if (end != std::string::npos) {
      return end - begin > kLongest ? "" : text.substr(begin, end - begin);
    }
    if (text.size() - begin > kLongest) return {};
  }
  return {};
}

}  // namespace mac
