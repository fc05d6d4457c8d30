#include "Dev/Foun/installation.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <string_view>

#include "Dev/Foun/host.h"

namespace {

// The settings file, mapped instead of read: a copy of its text would leave all keys in memory.
class SettingsFile {
 public:
  SettingsFile() {
    using OSAL::SystemUtilsImplMac;
    const auto path = SystemUtilsImplMac::MakeNativePath(SystemUtilsImplMac::GetCurrentExeDir() +
                                                         L"/installation.json");
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return;
    struct stat about {};
    if (fstat(file, &about) == 0) size_ = static_cast<size_t>(about.st_size);
    text_ = mmap(nullptr, size_, PROT_READ, MAP_PRIVATE, file, 0);
    close(file);
  }
  ~SettingsFile() {
    if (text_ != MAP_FAILED) munmap(text_, size_);
  }
  SettingsFile(const SettingsFile&) = delete;
  SettingsFile& operator=(const SettingsFile&) = delete;

  // Stays in the file. The build writes no text that needs a backslash.
  std::optional<std::string_view> Text(const std::string& name) const {
    if (text_ == MAP_FAILED) return {};
    const std::string_view text(static_cast<const char*>(text_), size_);
    const std::string label = '"' + name + '"';
    for (size_t at = text.find(label); at != text.npos; at = text.find(label, at + 1)) {
      std::string_view rest = text.substr(at + label.size());
      if (!Skip(rest, ':') || !Skip(rest, '"')) continue;
      const size_t end = rest.find_first_of("\"\\");
      if (end != rest.npos && rest[end] == '"') return rest.substr(0, end);
    }
    return {};
  }

 private:
  // Takes `mark` off the front of `text`, and white space before it. False when it isn't there.
  static bool Skip(std::string_view& text, char mark) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    if (text.empty() || text.front() != mark) return false;
    text.remove_prefix(1);
    return true;
  }

  void* text_ = MAP_FAILED;
  size_t size_ = 0;
};

}  // namespace

std::optional<std::string> InstallationText(const std::string& name) {
  const SettingsFile file;
  const auto text = file.Text(name);
  if (!text) return {};
  return std::string(*text);
}

std::optional<std::vector<unsigned char>> InstallationKey(const std::string& name, size_t length) {
  const SettingsFile file;
  const std::string_view digits = file.Text(name).value_or("");
  if (digits.size() != 2 * length || digits.find_first_not_of("0123456789abcdef") != digits.npos)
    return {};
  std::vector<unsigned char> key(length);
  for (size_t i = 0; i < length; ++i)
    std::from_chars(&digits[2 * i], &digits[2 * i] + 2, key[i], 16);
  return key;
}
