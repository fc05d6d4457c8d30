// What the servers say, and what they note of it.

#include <fnmatch.h>
#include <gmock/gmock.h>

#include "mac/bundle.h"
#include "outside/talpack/packages.h"
#include "tests/outside/servers/client.h"

namespace {

constexpr char kDrives[] =
    R"({"MSG":"T2","SSDLIST":[
      {"MODEL":"Orvenda SSD 901","FW":"SSD90101","SN":"1"},
      {"MODEL":"Example Disk 512","FW":"1.0","SN":"2"},
      {"MODEL":"Orvenda Portable SSD Ruvask","FW":"RUV00102","SN":"3"}]})";

std::string UpdateOf(const std::string& function, const std::string& model) {
  return R"({"MSG":"U1","UPDATEREQ":[{"FUNCNAME":")" + function + R"(","MODEL":")" + model +
         R"(","CURRENTVER":"1","SN":"7"}]})";
}

// "HOME 8.3.0", each.
std::vector<std::string> Functions(const Json::Value& list) {
  std::vector<std::string> functions;
  for (const Json::Value& function : list)
    functions.push_back(function["FUNCNAME"].asString() + " " + function["VER"].asString());
  return functions;
}

class Answers : public testing::Test {
 protected:
  const control::TestMachine mac_;
  const Servers servers_;
};

}  // namespace

TEST_F(Answers, ToTheVersionCheckAndBanners) {
  EXPECT_EQ(Asked(R"({"MSG":"T1"})"),
            *ParseJson(R"({"LANGOBJ":{},"NOTICELIST":[],"FUNCLINKS":[]})"));
  servers_.Offer("BANNERVER", "2");
  EXPECT_EQ(Asked(R"({"MSG":"BannerReq"})"),
            *ParseJson(R"({"MSG":"BannerResp","BANNERVER":"2","BANNERS":[]})"));
}

TEST_F(Answers, OffersFollowFromWhatCanBeFetched) {
  Json::Value answer = Asked(kDrives);
  Json::Value own = answer["SSDLIST"][0], foreign = answer["SSDLIST"][1];
  EXPECT_TRUE(own["ORVENDA"].asBool());
  EXPECT_EQ(own["GENUINE"], 1);
  EXPECT_EQ(own["LATESTFW"], "SSD90103");
  EXPECT_EQ(own["MODEL"], "Orvenda SSD 901");
  const std::string version = mac::CodeVersion(ProductFile("libVARDENLOGIC.dylib"));
  EXPECT_THAT(Functions(own["SSDFUNCLIST"]), testing::Contains("VARDEN " + version));
  EXPECT_FALSE(foreign["ORVENDA"].asBool());
  EXPECT_EQ(foreign["SN"], "2");

  const PackageOptions portable = {{"model", "Orvenda Portable SSD Ruvask"}, {"size", "4096"}};
  MakePackage(servers_.catalogue, "HOME", {{"version", "8.10.0"}, {"libraries", "recordflash"}});
  MakePackage(servers_.catalogue, "INSTALLER", {{"version", "8.4.0"}});
  MakePackage(servers_.catalogue, "FWUP",
              {{"model", "Orvenda SSD 901"}, {"flasher", "recordflash"}});
  MakePackage(servers_.catalogue, "FWUP", portable);  // this drive has it
  PackageOptions bridge = portable;
  bridge["version"] = "000102";
  MakePackage(servers_.catalogue, "BB", bridge);
  servers_.Offer("DRIVES", *ParseJson(R"({"Example Disk 512":{"GENUINE":2}})"));

  answer = Asked(kDrives);
  const auto common = Functions(answer["COMMON"]);
  EXPECT_THAT(common, testing::IsSupersetOf({"HOME 8.10.0", "INSTALLER 8.4.0"}));
  EXPECT_THAT(Functions(answer["SSDLIST"][0]["SSDFUNCLIST"]), testing::Contains("FWUP SSD90103"));
  EXPECT_EQ(answer["SSDLIST"][1]["GENUINE"], 2);
  const auto portableOffers = Functions(answer["SSDLIST"][2]["SSDFUNCLIST"]);
  EXPECT_THAT(portableOffers, testing::Contains("BB 000000_000102"));
  EXPECT_THAT(portableOffers, testing::Not(testing::Contains(testing::StartsWith("FWUP"))));
}

TEST_F(Answers, UpdatesHaveTheirKeyWhereTheProductLooksForIt) {
  const std::string model = "Orvenda Portable SSD Ruvask";
  const Json::Value package = MakePackage(servers_.catalogue, "FWUP", {{"model", model}});
  const Json::Value bridge =
      MakePackage(servers_.catalogue, "BB", {{"model", model}, {"version", "000102"}});
  const auto key = [&](const Json::Value& entry) {
    const std::string url = entry["URL"].asString();
    return ReadWholeFile(servers_.catalogue / "keys" / url.substr(url.rfind('/') + 1)).value();
  };

  const Json::Value answer = Asked(UpdateOf("FWUP", model));
  EXPECT_EQ(answer["MSG"], "V1");
  ASSERT_EQ(answer["UPDATERES"].size(), 1u);
  const Json::Value& entry = answer["UPDATERES"][0];
  EXPECT_EQ(entry["AVAIL"], 0);
  EXPECT_EQ(entry["KEY"], key(package));
  EXPECT_EQ(entry["SN"], "7");
  for (const char* member : {"URL", "HASH", "LATESTVER"}) EXPECT_EQ(entry[member], package[member]);

  const Json::Value second = Asked(UpdateOf("BB", model))["UPDATERES"][0];
  EXPECT_EQ(second["HASH"], bridge["HASH"].asString() + "_" + key(bridge));
  EXPECT_EQ(second["KEY"], "");
  EXPECT_EQ(Asked(UpdateOf("FWUP", "Orvenda Portable SSD V1"))["UPDATERES"][0]["AVAIL"], 1);
}

TEST_F(Answers, WhatArrivesIsNoted) {
  EXPECT_EQ(Asked(R"({"MSG":"T3","RESULT":305})"), Json::objectValue);
  EXPECT_EQ(servers_.Requests("T3").at(0)["RESULT"].asInt(), 305);

  const std::string report = Post("/user_report?type=smart_new", "{\"a\":1}");
  EXPECT_THAT(Said(kReport, report), testing::EndsWith("\r\n\r\n{\"Status\":true}"));
  const mac::Value noted = control::Records("report").at(0);
  EXPECT_EQ(noted["head"].asString() + noted["body"].asString(), report);
  EXPECT_EQ(noted["json"]["a"].asInt(), 1);
}

TEST_F(Answers, GoWrongAsToldAndOnlyThen) {
  const std::string update = UpdateOf("HOME", "");
  const struct {
    std::vector<std::string> fault;
    const char *answer, *content;
  } cases[] = {
      {{"U1", "status=500"}, "HTTP/1.1 500 Internal Server Error\r\n*", "*\"AVAIL\":1,*"},
      {{"U1", "chunked"}, "*: chunked\r\n*\r\n\r\n??\r\n*\r\n0\r\n\r\n", "*"},
      {{"U1", "badchunk"}, "*: chunked\r\n*\r\n\r\nFFFFFFFFFFFFFFEC\r\n*", "*"},
      {{"U1", "empty"}, "* 200 *Length: 0\r\n*\r\n\r\n", "*"},
      {{"U1", "short"}, "* 200 *\r\n\r\nAAAAAAAAAAAAAAAAAAAAAAAAAAA=", "*"},
      {{"U1", "nojson"}, "* 200 *", "\"no JSON\"\n"},
      {{"U1", "nomsg"}, "* 200 *", "*\"MSG\":\"none\"*"},
      {{"U1", "avail=2"}, "* 200 *", "*\"AVAIL\":2,*"},
      {{"U1", "two"}, "* 200 *", "*\"AVAIL\":1,*\"AVAIL\":1,*"},
      {{"U1", "type=UPDATERES"}, "* 200 *", "*\"UPDATERES\":\"odd\"*"},
      {{"U1", "type=AVAIL"}, "* 200 *", "*\"AVAIL\":[[]\"odd\"],*"},
      {{"U1", "reset"}, "", "*"},
      {{"policy", "reset"}, "", "*"},
      {{"T1", "empty"}, "* 200 *", "*\"AVAIL\":1,*"},  // not for this message
  };
  for (const auto& [words, answer, content] : cases) {
    SCOPED_TRACE(words[0] + " " + words[1]);
    Fault({"server", words[0], words[1]});
    const std::string told = Told(update);
    EXPECT_EQ(fnmatch(answer, told.c_str(), 0), 0) << told;
    const std::string json = JsonText(Decoded(told));
    EXPECT_EQ(fnmatch(content, json.c_str(), 0), 0) << json;
    Macctl("fault off");
  }
  EXPECT_EQ(Asked(update)["UPDATERES"][0]["AVAIL"], 1);
}

TEST_F(Answers, ComeThroughAReboot) {
  control::Reboot();
  EXPECT_TRUE(Asked(R"({"MSG":"T1"})").isMember("LANGOBJ"));
}
