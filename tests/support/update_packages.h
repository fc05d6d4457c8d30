// Packages as updates find them: downloaded and checked. Link the part `packages`, and make a
// TestMachine first.

#pragma once

#include <cstdlib>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/program_output.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/whole_file.h"
#include "outside/include/filecrypt.h"
#include "outside/talpack/archive.h"
#include "outside/talpack/packages.h"

struct UpdatePackage {
  std::wstring folder;  // with a slash at its end
  std::wstring file;
  std::string key;      // as Base64 text
  std::string version;  // which also names the image of internal drives

  std::vector<unsigned char> Key() const {
    std::vector<unsigned char> bytes;
    tp_encoder::Base64Decode(bytes, key);
    return bytes;
  }
};

// An empty folder in this test's machine.
inline ghc::filesystem::path DownloadFolder() {
  const ghc::filesystem::path folder =
      std::getenv("MAC_MACHINE") + std::string("/Firmware. \"$HOME\"");
  ghc::filesystem::remove_all(folder);
  ghc::filesystem::create_directories(folder);
  return folder;
}

inline UpdatePackage PackageIn(const ghc::filesystem::path& folder, const std::string& name,
                               const std::string& key, const std::string& version) {
  using tp_strutils::UTF8ToWide;
  return {UTF8ToWide(folder.string() + "/"), UTF8ToWide(folder / name), key, version};
}

// What `MakePackage` makes. That of an internal drive is taken out of its outer archive.
inline UpdatePackage Downloaded(const std::string& function, const PackageOptions& options) {
  const Archive server;
  const ghc::filesystem::path folder = DownloadFolder(), catalogue = server / "catalogue";
  const Json::Value entry = MakePackage(catalogue, function, options);
  const std::string url = entry["URL"].asString(), name = url.substr(url.rfind('/') + 1);
  const std::string version = entry["LATESTVER"].asString();
  const ghc::filesystem::path archive = catalogue / "files" / name;
  const std::string key = ReadWholeFile(catalogue / "keys" / name).value();

  ProgramOutput("/usr/bin/unzip", {"-q", archive, version + ".zip", "-d", folder});
  if (ghc::filesystem::exists(folder / (version + ".zip")))
    return PackageIn(folder, version + ".zip", key, version);
  ghc::filesystem::copy_file(archive, folder / name);
  return PackageIn(folder, name, key, version);
}

// A package with these files, each encrypted, and on demand a link that leads out of it.
inline UpdatePackage Packed(const std::map<std::string, std::string>& files,
                            const std::string& link = "") {
  const std::string key = "YSBrZXkgb2YganVzdCB0aGlydHktdHdvIGxldHRlcnM=";
  const ghc::filesystem::path folder = DownloadFolder();
  const UpdatePackage package = PackageIn(folder, "package.zip", key, "image");
  const Owned<ITalUPPLC> library(CreateNew_Tal_UPPLC());
  const auto encryptor = NewEncryptor(*library);
  const Archive archive;
  for (const auto& [name, content] : files) {
    const auto* bytes = reinterpret_cast<const unsigned char*>(content.data());
    if (encryptor->EncryptBufferToFile(tp_strutils::UTF8ToWide(archive / name).c_str(), bytes,
                                       content.size(), package.Key().data(), 32) != 0)
      throw std::runtime_error("cannot encrypt " + name);
  }
  if (!link.empty()) ghc::filesystem::create_symlink("/etc/hosts", archive / link);
  archive.Write(folder / "package.zip");
  return package;
}
