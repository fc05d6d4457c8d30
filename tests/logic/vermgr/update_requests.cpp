/*
 * Exchanges of the version manager with its server are played through a server whose answer
 * callback the tests set. They check three things: U1 is repeated until something comes back, a
 * malformed V1 changes nothing for the caller, and other texts pass through unchanged. What was
 * sent is read back from the server's own record of requests.
 */
#include "tests/logic/vermgr/installed.h"

namespace {

class UpdateRequests : public testing::Test {
 protected:
  UpdateRequests() { mac::control::SetClockSpeed(100); }

  const Installed installed_;
  PlayedServer server_;
  Owned<IVM> versions_ = VersionsWith(server_);
};

TEST_F(UpdateRequests, AskUntilTheServerAnswers) {
  server_.answer = [&](const std::string&) -> std::optional<std::string> {
    // Silence until five requests are counted, so the call can succeed only by asking again.
    if (server_.Requests().size() < 5) return {};
    // AVAIL is a number here, and the blanks behind the closing brace must not spoil the parse.
    return R"({"MSG":"V1","UPDATERES":[{"AVAIL":2,"FUNCNAME":"FWUP","URL":"u","HASH":"h",
               "KEY":"k","LATESTVER":"3","SN":"s"}]}    )";
  };
  versions_->SetOS("macOS");
  V1_UpdateResData answer;
  ASSERT_TRUE(
      versions_->SendU1AndGetV1({"8", "FWUP", "Firmware", "M", "F", "2", "3", "s"}, answer));
  EXPECT_EQ(answer.available, 2);
  EXPECT_EQ(answer.url + answer.hash + answer.packageKey + answer.latestVersion, "uhk3");
  // The first initializer, "8", leaves as TALVER and the last, "s", as SN; a newline ends the
  // text.
  EXPECT_EQ(server_.Requests().back(),
            R"({"MSG":"U1","OS":"macOS","TALOS":"mac","UPDATEREQ":[{"CURRENTVER":"2",)"
            R"("FUNCNAME":"FWUP","FW":"F","LATESTVER":"3","MODEL":"M","ORINAME":"Firmware",)"
            R"("SN":"s","TALVER":"8"}]})"
            "\n");

  server_.answer = nullptr;
  EXPECT_FALSE(versions_->SendU1AndGetV1({}, answer));
  EXPECT_EQ(server_.Requests().size(), 10u);
  // With a wait of zero nothing more is sent, so the count stays at ten.
  EXPECT_FALSE(versions_->SendU1AndGetV1({}, answer, Waiting(Waiting::Milliseconds(0))));
  EXPECT_EQ(server_.Requests().size(), 10u) << "its time is over";
}

TEST_F(UpdateRequests, AnOddAnswerIsNone) {
  for (const char* odd :
       {"", "V1", "[]", "[1]", "1", R"({"MSG":"v1"})", R"({"MSG":"V1"})", R"({"MSG":["V1"]})",
        R"({"MSG":"V1","UPDATERES":[{},{}]})", R"({"MSG":"V1","UPDATERES":7})",
        R"({"MSG":"V1","UPDATERES":[7]})", R"({"MSG":"V1","UPDATERES":[{"AVAIL":"0"}]})",
        R"({"MSG":"V1","UPDATERES":[{"URL":{}}]})"}) {
    server_.answer = [&](const std::string&) { return odd; };
    V1_UpdateResData answer;
    // A refused answer must leave the caller's data untouched, even where the fault lies deep
    // inside, such as AVAIL given as text.
    answer.url = "before";
    EXPECT_FALSE(versions_->SendU1AndGetV1({}, answer)) << odd;
    EXPECT_EQ(answer.url, "before") << odd;
  }
}

TEST_F(UpdateRequests, OtherTextsTravelAsTheyAre) {
  server_.answer = [](const std::string& request) { return "answer to " + request; };
  std::string request = "q", banners;
  char* answer = nullptr;
  ASSERT_TRUE(versions_->RequestAndResponse(request, &answer));
  EXPECT_STREQ(answer, "answer to q");
  // The buffer belongs to the caller and is released as an array.
  delete[] answer;
  EXPECT_TRUE(versions_->SendBannerReq(banners));
  EXPECT_EQ(banners.rfind("answer to {", 0), 0u);
}

}  // namespace
