// Exchanges as the server sees them.

#include <gtest/gtest.h>

#include <mutex>

#include "Dev/Foun/installation.h"
#include "mac/process.h"
#include "tests/logic/srvcomm/maker.h"

namespace fs = ghc::filesystem;

namespace {

// Sends requests through the exchange library to a TLS server played by the test, and compares
// what both sides saw. OwnMaker comes first in a test, since it sets up the Mac, the CA files and
// the settings that the exchange needs. Ask sends one request and takes over the reply, while
// OpenSslEnc plays the server's half of the cipher with the openssl tool, so that the product's
// cipher isn't checked against itself.
constexpr char kOk[] = "HTTP/1.1 200 OK\r\n\r\n";

// What the server has of the cipher.
std::string OpenSslEnc(const std::string& text, bool decrypt = false) {
  // With -nopad the tool takes whole blocks of 16 bytes only, so callers fill their text up with
  // spaces. -a and -A put the Base64 on a single line, and ECB needs no start value, so equal
  // texts give equal results.
  mac::NSTask task;
  task.launchPath = "/bin/bash";
  task.arguments = {"-c", std::string("openssl enc -aes-256-ecb -nopad -a -A -K ") +
                              *InstallationText("ServerKey") + (decrypt ? " -d" : "")};
  task.standardInput = text;
  EXPECT_TRUE(task.launch() && task.waitUntilExit());
  return task.output();
}

// An empty reply and none at all look the same in `reply`; `done` tells them apart.
struct Outcome {
  bool done;
  std::string reply;
};
// A reply must come exactly when the exchange succeeds, even if it is empty. It belongs to the
// caller, who frees it with delete[].
Outcome Ask(ICOM& server, const char* request = R"({"MSG":"T1"})") {
  char* reply = nullptr;
  const bool done = server.RequestAndResponse(request, &reply);
  EXPECT_EQ(reply != nullptr, done);
  const std::unique_ptr<char[]> owned(reply);
  return {done, reply != nullptr ? reply : ""};
}

Loaded<ICOM> NewExchange() {
  return LoadObject<CreateExchangeFunction>("netcomm", "CreateNew_COM");
}

TEST(Exchange, TravelsAsTheServerWantsIt) {
  const OwnMaker maker;
  const std::string answer = R"({"COMMON":[],"SSDLIST":[{"SN":"S1"}],"END":"32 bytes"}          )";
  // Otherwise openssl would refuse the text, and the exchange would be blamed for it.
  ASSERT_EQ(answer.size() % 16, 0u);
  std::string request;
  // `request` is filled while Ask runs, so it is read only afterwards.
  const TlsServer server(kHost, maker.Certificate(),
                         [&, response = kOk + OpenSslEnc(answer)](SSL& client) {
                           request = TlsServer::Read(client);
                           TlsServer::Write(client, response);
                         });

  const Loaded<ICOM> exchange = NewExchange();
  EXPECT_EQ(exchange->GetServerAddressFromFile(), "https://policy.orvenda.example/channel/policy");
  const Outcome outcome = Ask(*exchange, R"({"MSG":"T1","A":1})");
  EXPECT_TRUE(outcome.done);
  EXPECT_EQ(outcome.reply, answer);

  // The 4 takes the blank line into the head, so the body starts right behind it.
  const size_t head = request.find("\r\n\r\n") + 4;
  // The request has 18 characters, filled up with 14 spaces to 32 bytes; in Base64 these are 44,
  // the Content-Length.
  EXPECT_EQ(request.substr(0, head),
            "POST /channel/policy HTTP/1.1\r\nContent-Length: 44\r\n"
            "Content-Type: application/x-www-form-urlencoded\r\nHost: policy.orvenda.example\r\n"
            "Accept: */*\r\nAccept-Encoding: identity;q=1.0, *;q=0\r\nConnection: Close\r\n\r\n");
  EXPECT_EQ(OpenSslEnc(request.substr(head), true), R"({"MSG":"T1","A":1}              )");
  EXPECT_EQ(exchange->GetEncodedRequestMsg(), request.substr(head));
  EXPECT_EQ(exchange->GetNetworkErrState(), eNET_NONE);
}

TEST(Exchange, TellsWhyItFailed) {
  const OwnMaker maker;
  const std::string answer = OpenSslEnc("{}              ");
  // The plain answer is 16 bytes, so 24 characters of Base64, sent in chunks of 8 and of
  // hexadecimal 10, which is 16. Text without a status line counts as status 408. 20 bytes are no
  // whole number of blocks, so this answer fails although its status is 200. With no answer at all
  // the status still reads 200, and only the state tells of the failure.
  const struct {
    std::string response;
    bool done;
    eNETWORK_State state;
    int httpStatus;
  } kCases[] = {
      {kOk + answer, true, eNET_NONE, 200},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: CHUNKED\r\n\r\n8\r\n" + answer.substr(0, 8) +
           "\r\n10\r\n" + answer.substr(8) + "\r\n0\r\n\r\n",
       true, eNET_NONE, 200},
      {kOk, true, eNET_NONE, 200},  // an empty answer
      {"HTTP/1.1 503 Service Unavailable\r\n\r\n" + answer, false, eNET_ERR_HTTP, 503},
      {"hello", false, eNET_ERR_HTTP, 408},
      {kOk + std::string("MTIzNDU2Nzg5MDEyMzQ1Njc4OTA="), false, eNET_ERR_HTTP, 200},  // 20 bytes
      {"", false, eNET_ERR_CONNECTION, 200},
  };
  for (const auto& given : kCases) {
    const TlsServer server(kHost, maker.Certificate(), Answering(given.response));
    const Loaded<ICOM> exchange = NewExchange();
    EXPECT_EQ(Ask(*exchange).done, given.done) << given.response;
    EXPECT_EQ(exchange->GetNetworkErrState(), given.state) << given.response;
    EXPECT_EQ(exchange->GetHttpStatusCode(), given.httpStatus) << given.response;
  }
}

// The server would take an empty request for a good one.
TEST(Exchange, SendsNothingThatIsNotEncrypted) {
  const OwnMaker maker;
  const TlsServer server(kHost, maker.Certificate(), Answering(kOk));
  std::string settings = *ReadWholeFile(maker.settings);
  // Renames the entry, 9 letters long, so that no key is found. This has to happen before the
  // exchange is made.
  ReplaceFile(maker.settings, settings.replace(settings.find("ServerKey"), 9, "Other"));
  const Loaded<ICOM> exchange = NewExchange();
  EXPECT_FALSE(Ask(*exchange).done);
  // It gives up before it connects, not just before it sends.
  EXPECT_EQ(server.Connections(), 0);
}

TEST(ServerAddress, OnlyAServerForTrialsReplacesTheUsualOne) {
  constexpr char kTrialHost[] = "policy-trial.orvenda.example";
  const std::string trial = "https://policy-trial.orvenda.example/channel/policy";
  const OwnMaker maker;
  const fs::path file = maker.product / "ServerAddress";
  const Loaded<ICOM> before = NewExchange();
  const std::string usual = before->GetServerAddressFromFile();

  // The text must match to the last character: even a line end after the right address makes it
  // count for nothing.
  for (const std::string& text :
       {trial + "\n", std::string("https://evil.example/channel/policy")}) {
    ReplaceFile(file, text);
    EXPECT_EQ(NewExchange()->GetServerAddressFromFile(), usual) << text;
  }
  ReplaceFile(file, trial);
  const Loaded<ICOM> exchange = NewExchange();
  EXPECT_EQ(exchange->GetServerAddressFromFile(), trial);
  // An exchange keeps the address it had, whatever the file says later.
  EXPECT_EQ(before->GetServerAddressFromFile(), usual);

  // Its revocation list isn't asked for; that of the usual server still is.
  const struct {
    const char* host;
    ICOM& exchange;
    bool done;
  } kCases[] = {{kTrialHost, *exchange, true}, {kHost, *before, false}};
  // The certificate names a list that can't be had here, so an exchange succeeds only if it
  // doesn't ask for it.
  for (const auto& given : kCases) {
    const TlsServer server(given.host, maker.Certificate({given.host, 1, kLists}), Answering(kOk));
    EXPECT_EQ(Ask(given.exchange).done, given.done) << given.host;
  }
}

}  // namespace
