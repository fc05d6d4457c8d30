// Bundles and versions.

#include "mac/bundle.h"

#include <cstdlib>
#include <filesystem>

#include "mac/machine/files.h"
#include "mac/machine/machine.h"
#include "mac/process/paths.h"
#include "mac/property_list.h"

namespace mac {

std::string process::OwnPath() {
  if (const char* replaced = std::getenv("MAC_EXECUTABLE")) return replaced;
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
  std::optional<std::string> file = machine::ReadFile(path);
  if (!file) return {};
  // Put together here, or this library would find the text in itself.
  const std::string stamp = std::string("mac-code-") + "version=";
  size_t begin = file->find(stamp);
  if (begin == std::string::npos) return {};
  begin += stamp.size();
  size_t end = file->find(';', begin);
  return end == std::string::npos || end - begin > 64 ? "" : file->substr(begin, end - begin);
}

}  // namespace mac
