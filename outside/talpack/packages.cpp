#include "outside/talpack/packages.h"

#include <openssl/sha.h>

#include <algorithm>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "mac/host.h"
#include "outside/talpack/code.h"
#include "outside/talpack/firmware.h"

namespace fs = ghc::filesystem;

namespace {

constexpr char kServer[] = "http://files.orvenda.example/";

std::string Base64(const std::vector<unsigned char>& bytes) {
  std::string text;
  tp_encoder::Base64Encode(text, bytes);
  return text;
}

std::string DigestOf(const fs::path& file) {
  const std::string content = ReadWholeFile(file).value();
  std::vector<unsigned char> digest(SHA256_DIGEST_LENGTH);
  SHA256(reinterpret_cast<const unsigned char*>(content.data()), content.size(), digest.data());
  return Base64(digest);
}

void Write(const fs::path& file, const std::string& content, unsigned mode = 0644) {
  if (!ReplaceFile(file, content, mode)) throw std::runtime_error("cannot write " + file.string());
}

bool BringsFirmware(const Order& order) {
  return order.function == "FWUP" || order.function == "BB" || order.function == "SAREA";
}

// The archive, and the key where it has one.
void WritePackage(const fs::path& catalogue, const std::string& name, const std::string& version,
                  Order& order) {
  const Archive archive;
  if (BringsFirmware(order)) {
    PackageKey key(32);
    if (mac::SecRandomCopyBytes(key.data(), key.size()) != 0)
      throw std::runtime_error("no random bytes for a key");
    FillFirmware(archive, key, version, order);
    Write(catalogue / "keys" / name, Base64(key), 0600);
  } else if (order.function == "INSTALLER") {
    FillInstaller(archive, version, order);
  } else {
    FillModule(archive, version, order);
  }
  if (order.IsBad("path")) Write(archive / "../outside", "out of the folder");
  if (order.IsBad("link")) fs::create_symlink("/etc/hosts", archive / "link");
  const fs::path file = catalogue / "files" / name;
  archive.Write(file);
  if (order.IsBad("archive")) Write(file, "no archive");
}

Json::Value EntryFor(const std::string& function, const std::string& version,
                     const fs::path& archive) {
  Json::Value entry;
  entry["FUNCNAME"] = entry["ORINAME"] = function;
  entry["LATESTVER"] = version;
  entry["URL"] = kServer + archive.filename().string();
  entry["HASH"] = DigestOf(archive);
  return entry;
}

// In place of the older one for the same.
void Enter(const fs::path& file, const Json::Value& entry) {
  const FileLock lock(file.string() + ".lock");
  if (!lock) throw std::runtime_error("cannot lock " + file.string());
  Json::Value catalogue = ParseJson(ReadWholeFile(file).value_or("{}")).value();
  Json::Value updates(Json::arrayValue);
  for (const Json::Value& other : catalogue["UPDATES"]) {
    if (other["FUNCNAME"] != entry["FUNCNAME"] || other["MODEL"] != entry["MODEL"])
      updates.append(other);
  }
  updates.append(entry);
  catalogue["UPDATES"] = updates;
  Write(file, JsonText(catalogue));
}

}  // namespace

Json::Value MakePackage(const fs::path& catalogue, const std::string& function,
                        const PackageOptions& options) {
  Order order(function, options);
  const std::string version = BringsFirmware(order) ? FirmwareVersion(order) : order.Get("version");
  const std::string model = BringsFirmware(order) ? order.Get("model") : "";

  std::string name = function + "." + (model.empty() ? "" : model + ".") + version + ".zip";
  std::replace(name.begin(), name.end(), ' ', '_');
  fs::create_directories(catalogue / "files");
  fs::create_directories(catalogue / "keys");
  WritePackage(catalogue, name, version, order);

  Json::Value entry = EntryFor(function, version, catalogue / "files" / name);
  if (!model.empty()) entry["MODEL"] = model;
  if (order.IsBad("digest")) entry["HASH"] = DigestOf("/dev/null");
  order.Check();
  Enter(catalogue / "catalogue.json", entry);
  return entry;
}

Json::Value MakePackage(const fs::path& catalogue, const std::string& function,
                        const std::string& version, const Archive& archive) {
  fs::create_directories(catalogue / "files");
  const fs::path file = catalogue / "files" / (function + "." + version + ".zip");
  archive.Write(file);
  const Json::Value entry = EntryFor(function, version, file);
  Enter(catalogue / "catalogue.json", entry);
  return entry;
}
