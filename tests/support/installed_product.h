// The product, installed on the test's Mac: settings, certificates and stored files belong to this
// installation alone. The libraries are those of the build. The Mac comes first:
//
//   struct Installed : private mac::control::TestMachine, InstalledProduct { ... };

#pragma once

#include <cstdlib>
#include <string>
#include <vector>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/host.h"
#include "mac/host.h"

class InstalledProduct {
 public:
  // With the logger, and the libraries that the code under test loads, such as "libHOSTOPS.dylib".
  explicit InstalledProduct(std::vector<std::string> loaded) {
    namespace fs = ghc::filesystem;
    using OSAL::SystemUtilsImplMac;
    const fs::path built =
        SystemUtilsImplMac::MakeNativePath(SystemUtilsImplMac::GetCurrentExeDir());
    const fs::path programs = libraries / "Tests/test/bin";
    fs::create_directories(programs);
    loaded.push_back("libLogger.dylib");
    for (const std::string& name : loaded) fs::create_symlink(built / name, libraries / name);
    fs::copy_file(built / "installation.json", settings);
    setenv("MAC_EXECUTABLE", (programs / "test").c_str(), 1);
  }
  ~InstalledProduct() {
    unsetenv("MAC_EXECUTABLE");
    std::error_code ignored;
    ghc::filesystem::remove_all(product, ignored);
  }
  InstalledProduct(const InstalledProduct&) = delete;
  InstalledProduct& operator=(const InstalledProduct&) = delete;

  // Where the product keeps what it stores.
  const ghc::filesystem::path product =
      ghc::filesystem::path(*mac::UserDirectory(mac::Directory::kApplicationSupport)) /
      "Orvenda/Orvenda Talveron";
  const ghc::filesystem::path libraries = product / "OrvendaTalveron.app/Contents/Service";
  const ghc::filesystem::path settings = libraries / "installation.json";
};
