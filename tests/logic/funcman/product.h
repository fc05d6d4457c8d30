// The product, installed in a test's own Mac, whose server is a folder.

#pragma once

#include <openssl/sha.h>

#include <fstream>
#include <map>

#include "Dev/CPL/manager.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/whole_file.h"
#include "outside/talpack/archive.h"
#include "outside/talpack/packages.h"
#include "tests/logic/vermgr/installed.h"

using namespace std::chrono_literals;

// The stream is a temporary and closes at the end of its statement, so the content is in the file
// before the caller goes on. What the file held before is replaced.
inline void Write(const fs::path& file, const std::string& content) {
  fs::create_directories(file.parent_path());
  std::ofstream(file) << content;
}

// A signed file of this version.
inline void WriteCode(const fs::path& file, const std::string& version) {
  // The version is plain text within the content. Signing comes after writing, because a signature
  // covers the content, and the identifier is taken from the name of the file.
  Write(file, "mac-code-version=" + version + ";");
  mac::control::Sign(file, product::kSigningTeam, product::CodeIdentifier(file.filename()));
}

// Whatever lies there: files with a number for their content, which may be secret, links with what
// they say, folders.
using Tree = std::map<std::string, std::string>;
// The paths are relative to the folder, so trees of two places, or of one place at two times, can
// be compared with ==.
inline Tree TreeOf(const fs::path& folder) {
  Tree tree;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    std::string& what = tree[entry.path().lexically_relative(folder)];
    // Links have to be asked for first: is_directory follows them and would take a link to a
    // folder for the folder itself.
    if (entry.is_symlink())
      what = "-> " + fs::read_symlink(entry.path()).string();
    else if (entry.is_directory())
      what = "folder";
    else
      what = std::to_string(std::hash<std::string>()(ReadWholeFile(entry.path()).value()));
  }
  return tree;
}

// The members at the end are initialized before the constructor's body runs, each from those above
// it. The body then links the built libraries into the installation, loads the platform from there
// and puts a script in the place of the download program. Package() lays an archive where that
// script looks for it.
class Product : public testing::Test {
 protected:
  // A server's file.
  struct Offer {
    std::wstring url;
    std::string digest;
  };

  Product() {
    for (const char* name :
         {"libHOSTOPS.dylib", "libPBF.dylib", "librecordflash.dylib", "libVARDENLOGIC.dylib"})
      fs::create_symlink(built_ / name, libraries_ / name);
    // HOSTOPS is among the libraries linked just above, so it can't be loaded any earlier.
    platform_ = LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
    // The download program notes each try, waits for its word to go on, and copies.
    Write(libraries_ / "filefetcher",
          "#!/bin/sh\nkill -0 \"$3\" || exit 1\necho >>'" + tries_.string() + "'\nwhile [ -e '" +
              hold_.string() + "' ]; do sleep 0.01; done\ncp '" + (catalogue_ / "files").string() +
              "/'\"${1##*/}\" \"$2\"\n");
    // The script gets the URL, the target and a process number. `kill -0` sends no signal but
    // fails if that process is gone, which ends the script. Each try adds one line break, a single
    // byte, to the file of tries. Of the URL only the part after the last slash counts, as the
    // name of the file to copy.
    fs::permissions(libraries_ / "filefetcher", fs::perms::owner_all);
  }

  Owned<IVM> Versions() {
    Owned<IVM> versions = VersionsWith(server_);
    versions->SetCPL(platform_.get());
    versions->SetTalveronVersionLocal();
    return versions;
  }

  static Offer OfferOf(const Json::Value& entry) {
    return {tp_strutils::UTF8ToWide(entry["URL"].asString()), entry["HASH"].asString()};
  }
  Offer Package(const std::string& function, const PackageOptions& options) const {
    return OfferOf(MakePackage(catalogue_, function, options));
  }
  Offer Package(const std::string& name, const Archive& archive) const {
    fs::create_directories(catalogue_ / "files");
    const fs::path file = catalogue_ / "files" / name;
    // The file has to be complete before it is read back, since the digest is made from its bytes:
    // SHA-256, written as Base64.
    archive.Write(file);
    const std::string content = *ReadWholeFile(file);
    std::vector<unsigned char> digest(SHA256_DIGEST_LENGTH);
    SHA256(reinterpret_cast<const unsigned char*>(content.data()), content.size(), digest.data());
    Offer offer{L"http://server/" + tp_strutils::UTF8ToWide(name), ""};
    tp_encoder::Base64Encode(offer.digest, digest);
    return offer;
  }

  // Of the download program, since the last question.
  size_t Tries() {
    // One byte stands for one try, so the size is the number. No file means no try.
    const size_t tries = ReadWholeFile(tries_).value_or("").size();
    fs::remove(tries_);
    return tries;
  }
  std::vector<int> Reports() {
    std::vector<int> results;
    // Requests of other kinds are passed over. The results stand in the order in which they were
    // sent.
    for (const std::string& request : server_.Requests())
      if (Parsed(request)["MSG"] == "T3") results.push_back(Parsed(request)["RESULT"].asInt());
    return results;
  }

  const Installed installed_;
  const fs::path libraries_ = installed_.libraries, product_ = installed_.product;
  // The installed libLogger.dylib is resolved to the real file, whose folder also holds the other
  // libraries to link.
  const fs::path built_ = fs::canonical(libraries_ / "libLogger.dylib").parent_path();
  const fs::path catalogue_ = product_.parent_path() / "catalogue";
  // While the file `hold_` exists, a download waits before it copies; removing it lets the
  // download go on.
  const fs::path tries_ = product_.parent_path() / "tries", hold_ = product_.parent_path() / "hold";
  Loaded<ICPLManager> platform_;
  PlayedServer server_;
};
