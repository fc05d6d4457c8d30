// Bundles, versions and signatures. Files are read, never loaded.

#pragma once

#include <optional>
#include <string>

namespace mac {

std::string NSGetExecutablePath();  // "" when it cannot be had

class NSBundle {
 public:
  static NSBundle mainBundle();
  static std::optional<NSBundle> bundleWithPath(const std::string& path);
  std::string bundlePath() const;
  // "" when missing; a boolean is "1" or "0".
  std::string objectForInfoDictionaryKey(const std::string& key) const;
  std::string pathForResource(const std::string& name, const std::string& type) const;

 private:
  explicit NSBundle(std::string path) : path_(std::move(path)) {}
  std::string path_;
};

std::string CodeVersion(const std::string& path);
// Whether this team has signed it under this identifier, and nothing has changed since.
bool VerifyCode(const std::string& path, const std::string& team, const std::string& identifier);
std::optional<std::string> TaskEntitlement(const std::string& key);  // of this process

}  // namespace mac
