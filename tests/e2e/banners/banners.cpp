// What a user interface is given while the service takes new banners over.

#include "Dev/Foun/digest.h"
#include "Dev/Foun/encoding.h"
#include "tests/support/product.h"

namespace {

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
      banner["HASH"] = text;
    }
    servers.Offer("BANNERS", banners);
    servers.Offer("BANNERVER", version);
  }

  Json::Value Given() {
    product.Send("giveBanners");
    return product.Hears("theseAreBanners")["param"]["banners"];
  }

  // The fastest of many: others use this host, too.
  std::chrono::microseconds TimeToGive() {
    auto best = std::chrono::microseconds::max();
    for (int i = 0; i < 40; ++i) {
      const auto begin = std::chrono::steady_clock::now();
      Given();
      best = std::min(best, std::chrono::duration_cast<std::chrono::microseconds>(
                                std::chrono::steady_clock::now() - begin));
    }
    return best;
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
  const auto usual = TimeToGive();

  control::SetClockSpeed(1);
  Offer("-b");
  Fault({"server", "two", "silent"});
  product.Send("refresh");
  const auto isAsked = [] { return control::Run({"show", "faults"}).size() == 0; };
  for (int i = 0; i < 1000 && !isAsked(); ++i) std::this_thread::sleep_for(20ms);
  ASSERT_TRUE(isAsked());
  EXPECT_LE(TimeToGive(), usual * 3 / 2);
  EXPECT_TRUE(mac::FindProgram("filefetcher")) << "it waits no longer";
  EXPECT_EQ(Given()[1]["url"], kAbout + "two-a");

  product.Crash();
  EXPECT_EQ(Given()[1]["url"], kAbout + "two-b") << "after the first scan";
}
