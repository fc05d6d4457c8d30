#include "mac/kernel/extension.h"

#include <dlfcn.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "mac/kernel.h"
#include "mac/machine/files.h"
#include "mac/machine/machine.h"
#include "mac/machine/places.h"

namespace mac::kernel {
namespace {

namespace fs = std::filesystem;

std::vector<fs::path> Installed() {
  std::string folder = machine::Setting("extensions").asString();
  std::vector<fs::path> extensions;
  std::error_code none;
  for (const auto& item :
       fs::directory_iterator(folder.empty() ? machine::kExtensions : folder, none)) {
    if (item.path().extension() == ".kext") extensions.push_back(item.path());
  }
  std::sort(extensions.begin(), extensions.end());
  return extensions;
}

}  // namespace

std::optional<Extension> FindExtension(const std::string& className) {
  for (const fs::path& extension : Installed()) {
    const Value list = CFPropertyListCreateWithData(
        machine::ReadFile(extension / "Contents/Info.plist").value_or(""));
    for (const auto& [name, personality] : list["IOKitPersonalities"].members()) {
      if (personality["IOClass"].asString() != className) continue;
      return Extension{extension / "Contents/MacOS" / extension.stem(), personality};
    }
  }
  return std::nullopt;
}

bool Load(const Extension& extension) {
  if (dlopen(extension.binary.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE)) return true;
  IOLog("%s\n", dlerror());
  return false;
}

}  // namespace mac::kernel
