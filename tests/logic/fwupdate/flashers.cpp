// Any flasher does, and says how the image is packed.

#include <openssl/sha.h>

#include "tests/logic/fwupdate/updates.h"
#include "tests/support/freed_memory.h"

namespace {

// Exchanges the library behind libFWFLASH.dylib and checks what the updater hands to it. Use()
// picks the flasher, Packed() builds a package from given files, and Update() sends it to the one
// drive. The records of "flash" show whether a flasher was called and with which bytes. A package
// that doesn't suit the flasher has to fail before that call.
class Flashers : public Updates {
 protected:
  Flashers() : Updates({"sata"}) { Use("recordflash"); }

  // In place of the one before.
  void Use(const std::string& library) {
    const fs::path link = libraries_ / "libFWFLASH.dylib";
    // Removes the link and not the library it leads to; create_symlink() would fail on a name that
    // exists.
    fs::remove(link);
    fs::create_symlink(libraries_ / ("lib" + library + ".dylib"), link);
  }
  int Update(const UpdatePackage& package, const std::string& image = "image") {
    return Updates::Update(service_.PlaceOf("sata"), package, image);
  }
};

// One that fits no drive: the server has chosen the image.
const std::string kList = "<SSD>\r\n<MOD>Another</MOD>\r\n<IFW>image.bin</IFW>\r\n</SSD>\r\n@\r\n";

// Gives the 32 raw bytes and no hexadecimal text, as the flasher's record has them.
std::string DigestOf(const std::string& bytes) {
  std::string digest(SHA256_DIGEST_LENGTH, '\0');
  SHA256(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(),
         reinterpret_cast<unsigned char*>(digest.data()));
  return digest;
}

TEST_F(Flashers, OnlyImageArrivesByteForByte) {
  const std::string image = "an image that is no multiple of anything";
  const std::map<std::string, std::string> files = {{"FW/DSRD.enc", kList},
                                                    {"FW/image.enc", image}};
  EXPECT_EQ(Update(Packed(files)), 1);
  const auto records = control::Records("flash");
  ASSERT_EQ(records.size(), 1u);
  EXPECT_EQ(records[0]["disk"].asUInt(), service_.PlaceOf("sata"));
  EXPECT_EQ(records[0]["digest"].asString(), DigestOf(image));

  // What the flasher returns has to reach the caller unchanged.
  control::Run({"set", "flash.result", "17"});
  EXPECT_EQ(Update(Packed(files)), 17);
}

TEST_F(Flashers, NoneIsAskedWithoutAGoodImage) {
  const std::map<std::string, std::string> empty = {{"FW/DSRD.enc", kList}, {"FW/image.enc", ""}};
  EXPECT_EQ(Update(Packed(empty)), 5) << "drives take nothing for a success";
  // The image lies beside FW and not in it: "../image" would lead from FW/ to image.enc, so a name
  // must not leave the folder.
  const std::map<std::string, std::string> outside = {{"FW/DSRD.enc", kList},
                                                      {"image.enc", "outside"}};
  for (const char* name : {"../image", "", ".."}) EXPECT_EQ(Update(Packed(outside), name), 5);
  const std::map<std::string, std::string> whole = {{"FW/DSRD.enc", kList}, {"FW/image.enc", "x"}};
  EXPECT_EQ(Update(Packed(whole, "FW/image.zip")), 5) << "an archive would be written there";
  // "PK\3\4" is how a ZIP archive begins, so this image is a choice of several.
  const std::map<std::string, std::string> variants = {{"FW/DSRD.enc", kList},
                                                       {"FW/image.enc", "PK\3\4 and the rest"}};
  EXPECT_EQ(Update(Packed(variants)), 5) << "this flasher can't choose one";
  EXPECT_TRUE(control::Records("flash").empty());
}

TEST_F(Flashers, NextPackageMayBringANewOne) {
  const std::map<std::string, std::string> files = {{"FW/DSRD.enc", kList}, {"FW/image.enc", "x"}};
  // Used three times: a missing or unfit flasher must not use up the package, or the third attempt
  // would fail.
  const UpdatePackage package = Packed(files);
  fs::remove(libraries_ / "libFWFLASH.dylib");
  EXPECT_EQ(Update(package), 6);
  Use("vardenlogic");
  EXPECT_EQ(Update(package), 6) << "no flasher";
  Use("recordflash");
  EXPECT_EQ(Update(package), 1);
  Use("multifw");
  // Needs a new package, as the success has used up the other.
  EXPECT_EQ(Update(Packed(files)), 4) << "this one wants an archive";
}

#ifdef WATCHES_FREED_MEMORY
TEST_F(Flashers, PackageKeyIsNotKept) {
  const UpdatePackage package = Packed({{"FW/DSRD.enc", kList}, {"FW/image.enc", "an image"}});
  // Copied before the update, so that there is something to search the freed memory for.
  const Bytes key = package.Key();
  const FreedMemory freed(std::string(key.begin(), key.end()));
  EXPECT_EQ(Update(package), 1);
  EXPECT_EQ(freed.Traces(), 1) << "the test's own copy";
}
#endif

}  // namespace
