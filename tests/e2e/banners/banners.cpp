// What a user interface is given while the service takes new banners over.

#include "Dev/Foun/digest.h"
#include "Dev/Foun/encoding.h"
#include "tests/support/product.h"

namespace {

// Offers banners on the makers' servers and reads back which ones the service hands to a user
// interface. The version is part of both the picture and the link, so a link ending in "two-a"
// tells which offer a banner comes from. The test holds one download up and checks that the
// earlier banners are still given meanwhile.
const std::string kAbout = "https://www.orvenda.example/";

class BannersOfTheService : public testing::Test {
 protected:
  // Two banners, each with the text as its picture.
  void Offer(const std::string& version) const {
    Json::Value banners;
    for (const std::string name : {"one", "two"}) {
      const std::string picture = name + version;
      ASSERT_TRUE(ReplaceFile(servers.catalogue / "files" / name, picture));
      DigestMaker digest;
      digest.Add(picture.data(), picture.size());
      const Digest bytes = digest.Finish();
      Json::Value& banner = banners.append({});
      banner["IMGURL"] = "http://files.orvenda.example/" + name;
      banner["LINK"] = kAbout + picture;
      std::string text;
      tp_encoder::Base64Encode(text, {bytes.begin(), bytes.end()});
      // The hash is the Base64 text of the digest of the same bytes that were put on the server.
      banner["HASH"] = text;
    }
    servers.Offer("BANNERS", banners);
    servers.Offer("BANNERVER", version);
  }

  Json::Value Given() {
    product.Send("giveBanners");
    return product.Hears("theseAreBanners")["param"]["banners"];
  }

  Product product{Product::kAlone, {"system"}};
  const Servers servers;
};

}  // namespace

TEST_F(BannersOfTheService, NobodyWaitsForAPicture) {
  EXPECT_EQ(Given().size(), 5u) << "the product's own";
  Offer("-a");
  product.Rescan();
  EXPECT_EQ(Given()[1]["url"], kAbout + "two-a");

  control::SetClockSpeed(1);
  Offer("-b");
  Fault({"server", "two", "silent"});
  product.Send("refresh");
  // The fault disappears from the list once it has struck, so from here on the service is known to
  // be waiting for the silent server.
  ASSERT_TRUE(Await([] { return control::Run({"show", "faults"}).size() == 0; }));
  EXPECT_EQ(Given()[1]["url"], kAbout + "two-a");
  EXPECT_TRUE(mac::FindProgram("filefetcher")) << "it waits no longer";

  // The fault is used up by now, so the service that comes up after the crash can fetch both
  // pictures.
  product.Crash();
  EXPECT_EQ(Given()[1]["url"], kAbout + "two-b") << "after the first scan";
}
