// Packages are opened as the product does it: what it relies on is there, and a bad package shows
// its flaw at the place that the flaw is named after.

#include "outside/talpack/packages.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <numeric>
#include <regex>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/program_output.h"
#include "Dev/Foun/whole_file.h"
#include "mac/bundle.h"
#include "outside/include/digestcheck.h"
#include "outside/include/filecrypt.h"
#include "tests/support/machine.h"

namespace fs = ghc::filesystem;

namespace {

class Packages : public testing::Test {
 protected:
  ~Packages() override { fs::remove_all(folder_); }

  static std::string Program() {
    return OSAL::SystemUtilsImplMac::MakeNativePath(OSAL::SystemUtilsImplMac::GetCurrentExeDir() +
                                                    L"/Tools/talpack/bin/talpack");
  }

  std::string NameOf(const Json::Value& entry) const {
    const std::string url = entry["URL"].asString();
    return url.substr(url.rfind('/') + 1);
  }

  bool Unzip(const fs::path& archive, const fs::path& to) const {
    return ProgramOutput("/usr/bin/unzip", {"-o", archive.string(), "-d", to.string()}).has_value();
  }

  // Under the key that lies with the package; empty when it isn't encrypted with it.
  std::string Decrypted(const Json::Value& entry, const fs::path& file) const {
    Bytes key;
    tp_encoder::Base64Decode(key, ReadWholeFile(catalogue_ / "keys" / NameOf(entry)).value());
    const Owned<ITalUPPLC> library(CreateNew_Tal_UPPLC());
    const auto encryptor = NewEncryptor(*library);
    const unsigned char* data = nullptr;
    unsigned long length = 0;
    encryptor->DecryptFileToBuffer(&data, length, key.data(), key.size(), file.wstring().c_str());
    return std::string(reinterpret_cast<const char*>(data), length);
  }

  // Opens a package with everything in it into `unpacked_`, and gives the first thing that is
  // wrong.
  std::string Flaw(const Json::Value& entry) {
    const fs::path archive = catalogue_ / "files" / NameOf(entry);
    fs::remove_all(unpacked_);
    Bytes digest;
    tp_encoder::Base64Decode(digest, entry["HASH"].asString());
    if (!ValidateHash(archive.wstring().c_str(), digest.data(), digest.size())) return "digest";
    const auto names = ProgramOutput("/usr/bin/unzip", {"-Z1", archive.string()});
    if (!names) return "archive";
    if (names->find("..") != names->npos) return "path";
    if (!Unzip(archive, unpacked_)) return "archive";

    for (const auto& file : fs::directory_iterator(unpacked_)) {
      const fs::path& path = file.path();
      if (file.is_symlink()) return "link";
      if (path.extension() != ".dylib" && path.extension() != ".pkg") continue;
      const std::string identifier = product::CodeIdentifier(path.filename());
      if (!mac::VerifyCode(path, product::kSigningTeam, identifier)) return "signature";
      if (entry["FUNCNAME"] != "FWUP" && mac::CodeVersion(path) != entry["LATESTVER"].asString())
        return "version";
    }
    return entry.isMember("MODEL") ? FirmwareFlaw(entry) : "";
  }

  std::string FirmwareFlaw(const Json::Value& entry) {
    const std::string version = entry["LATESTVER"].asString();
    const fs::path inner = unpacked_ / (version + ".zip");
    if (fs::exists(inner) && !Unzip(inner, unpacked_)) return "inner archive";
    if (!fs::exists(unpacked_ / "FW/DSRD.enc")) return "list";
    list_ = Decrypted(entry, unpacked_ / "FW/DSRD.enc");
    if (list_.empty()) return "key";
    const fs::path image = unpacked_ / "FW" / (version + ".enc");
    if (!fs::exists(image)) return "image";
    image_ = Decrypted(entry, image);
    return image_.rfind("MODELFWI", 0) != 0 || IsWhole(image_) ? "" : "damaged";
  }

  // By the sum that drives look at.
  static bool IsWhole(const std::string& image) {
    const Bytes bytes(image.begin(), image.end());
    return ByteView(bytes).Little32(20) == std::accumulate(bytes.begin() + 24, bytes.end(), 0u);
  }

  const control::TestMachine mac_;
  const fs::path folder_ = [] {
    std::string name = (fs::temp_directory_path() / "packages-XXXXXX").string();
    return fs::path(mkdtemp(name.data()));
  }();
  const fs::path catalogue_ = folder_ / "catalogue", unpacked_ = folder_ / "unpacked";
  std::string list_, image_;
};

const PackageOptions kModule = {{"version", "8.10.0"}, {"libraries", "VARDENLOGIC,recordflash"}};
const PackageOptions kInternal = {{"model", "Orvenda SSD 901"}, {"flasher", "recordflash"}};
const PackageOptions kPortable = {{"model", "Orvenda Portable SSD Ruvask"}};

PackageOptions With(PackageOptions options, const PackageOptions& more) {
  options.insert(more.begin(), more.end());
  return options;
}

}  // namespace

TEST_F(Packages, EachBadOneHasItsFlaw) {
  const PackageOptions area = With(kPortable, {{"version", "00000002"}});
  const struct {
    const char* function;
    PackageOptions options;
    std::vector<std::pair<const char*, const char*>> flaws;  // option `bad`, and what shows
  } cases[] = {
      {"HOME",
       kModule,
       {{"digest", "digest"},
        {"archive", "archive"},
        {"path", "path"},
        {"link", "link"},
        {"unsigned", "signature"},
        {"foreign", "signature"},
        {"changed", "signature"},
        {"version", "version"}}},
      {"INSTALLER", {{"version", "8.4.0"}}, {{"unsigned", "signature"}, {"changed", "signature"}}},
      {"FWUP", kInternal, {{"foreign", "signature"}, {"key", "key"}, {"list", "list"}}},
      {"FWUP",
       kPortable,
       {{"key", "key"}, {"list", "list"}, {"image", "image"}, {"damaged", "damaged"}}},
      {"SAREA", area, {{"digest", "digest"}, {"image", "image"}}},
  };
  for (const auto& [function, options, flaws] : cases) {
    SCOPED_TRACE(function);
    EXPECT_EQ(Flaw(MakePackage(catalogue_, function, options)), "");
    for (const auto& [bad, shows] : flaws) {
      EXPECT_EQ(Flaw(MakePackage(catalogue_, function, With(options, {{"bad", bad}}))), shows)
          << bad;
    }
  }
  EXPECT_THROW(MakePackage(catalogue_, "INSTALLER", {{"version", "8.4.0"}, {"bad", "key"}}),
               std::runtime_error);
  EXPECT_THROW(MakePackage(catalogue_, "FWUP", With(kPortable, {{"sise", "1"}})),
               std::runtime_error);
}

TEST_F(Packages, ModulesCanBeLoaded) {
  ASSERT_EQ(Flaw(MakePackage(catalogue_, "HOME", kModule)), "");
  EXPECT_TRUE(fs::exists(catalogue_ / "files/HOME.8.10.0.zip"));
  void* library = dlopen((unpacked_ / "libvardenlogic.dylib").c_str(), RTLD_NOW);
  ASSERT_NE(library, nullptr) << dlerror();
  EXPECT_NE(dlsym(library, "CreateNew_VARDENLOGIC"), nullptr);
  dlclose(library);
}

TEST_F(Packages, FirmwareForInternalDrives) {
  const Json::Value entry = MakePackage(catalogue_, "FWUP", kInternal);
  EXPECT_EQ(entry["LATESTVER"], "SSD90103") << "the newest revision, or its offer never ends";
  ASSERT_EQ(Flaw(entry), "");
  EXPECT_TRUE(fs::exists(unpacked_ / "librecordflash.dylib"));
  EXPECT_EQ(list_,
            "<SSD>\r\n<MOD>Orvenda SSD 901</MOD>\r\n<CURFW>ALL</CURFW>\r\n"
            "<NEWFW>SSD90103</NEWFW>\r\n<IFW>SSD90103.bin</IFW>\r\n</SSD>\r\n@\r\n");
  EXPECT_EQ(image_.substr(0, 16), "MODELFWISSD90103");
}

TEST_F(Packages, VariantsHaveAnImageEach) {
  const struct {
    PackageOptions options;
    const char* revision;
    const char* list;  // with % for the revision
  } cases[] = {
      {kPortable, "RUV00102",
       "<NEWFW>%</NEWFW>\r\n<MFW>%_00000000.bin</MFW>\r\n<MFW>%_01000000.bin</MFW>\r\n@\r\n"},
      {{{"model", "Orvenda SSD 901"}},
       "SSD90103",
       "<SSD>\r\n<MOD>Orvenda SSD 901</MOD>\r\n<CURFW>ALL</CURFW>\r\n<NEWFW>%</NEWFW>\r\n"
       "<IFW>%_00000000.bin</IFW>\r\n<IFW>%_01000000.bin</IFW>\r\n</SSD>\r\n@\r\n"},
  };
  for (const auto& [options, revision, list] : cases) {
    SCOPED_TRACE(revision);
    const PackageOptions variants = With(options, {{"variants", "00,01"}, {"size", "8192"}});
    const Json::Value entry = MakePackage(catalogue_, "FWUP", variants);
    ASSERT_EQ(Flaw(entry), "");
    EXPECT_EQ(list_, std::regex_replace(std::string(list), std::regex("%"), revision));
    ASSERT_TRUE(ReplaceFile(unpacked_ / "inner.zip", image_));
    ASSERT_TRUE(Unzip(unpacked_ / "inner.zip", unpacked_));
    const std::string name = unpacked_ / revision;
    EXPECT_EQ(Decrypted(entry, name + "_00000000.enc").size(), 8192u);
    EXPECT_EQ(Decrypted(entry, name + "_01000000.enc").size(), 12288u);
    EXPECT_EQ(Flaw(MakePackage(catalogue_, "FWUP", With(variants, {{"bad", "image"}}))), "image");
  }
}

TEST_F(Packages, ForBridgesAndSecureAreas) {
  ASSERT_EQ(Flaw(MakePackage(catalogue_, "BB", With(kPortable, {{"version", "000102"}}))), "");
  EXPECT_EQ(list_, "<IFW>000102.bin</IFW>\r\n@\r\n");
  EXPECT_EQ(image_.substr(8, 3), std::string("\x00\x01\x02", 3));

  ASSERT_EQ(Flaw(MakePackage(catalogue_, "SAREA", With(kPortable, {{"version", "00000102"}}))), "");
  EXPECT_EQ(list_, "<IFW>00000102.img</IFW>\r\n@\r\n");
  ASSERT_EQ(image_.size(), (3u << 20) + 8 + 258);
  EXPECT_EQ(image_.substr(3 << 20, 5), std::string("V\0\0\1\2", 5));
}

// By the program, which tests and the servers' catalogue call.
TEST_F(Packages, OneEntryForEachFunctionAndModel) {
  const auto pack = [&](std::vector<std::string> words) {
    words.insert(words.begin(), catalogue_);
    return ProgramOutput(Program(), words);
  };
  ASSERT_TRUE(pack({"INSTALLER", "version=8.4.0"}));
  ASSERT_TRUE(pack({"FWUP", "model=Orvenda Portable SSD V1"}));
  ASSERT_TRUE(pack({"FWUP", "model=Orvenda Portable SSD V2"}));
  const auto entry = pack({"INSTALLER", "version=8.5.0"});
  ASSERT_TRUE(entry);
  EXPECT_FALSE(pack({"FWUP", "model=Example Disk"}));

  const Json::Value updates =
      ParseJson(*ReadWholeFile(catalogue_ / "catalogue.json")).value()["UPDATES"];
  ASSERT_EQ(updates.size(), 3u);
  EXPECT_EQ(updates[2], ParseJson(*entry));
  EXPECT_EQ(updates[2]["LATESTVER"], "8.5.0");
}

// The project may lie where no Mac can.
TEST_F(Packages, DefaultOnesAreMadeInAnyFolder) {
  const fs::path catalogue = folder_ / "Schöne Projekte";
  EXPECT_TRUE(ProgramOutput("/bin/bash", {DEFAULT_CATALOGUE, Program(), catalogue}));
}
