// One report on its way to the server, which is played.

#include "Dev/BL/TELEMETRY/report_sender.h"

#include <gtest/gtest.h>

#include <fstream>

#include "Dev/Foun/loaded_library.h"
#include "tests/support/installed_product.h"
#include "tests/support/tls_server.h"

namespace {

// Bases are built from left to right, so the played machine exists before the product is installed
// on it, and it's taken down after the product.
class ReportSender : mac::control::TestMachine, InstalledProduct, public testing::Test {
 protected:
  ReportSender() : InstalledProduct({"libTELEMETRY.dylib"}) {
    // `authority_` is a member and so is ready before this body runs. The same authority signs the
    // certificate of the server in `Sent`, which is how the sender can come to accept it.
    std::ofstream(libraries / "ca.crt") << authority_.Pem();
  }

  // What a server of this name gets, when it answers so.
  std::string Sent(const std::string& host, const std::string& response, REPO::FIT_REPORT_TYPE type,
                   bool isAccepted) {
    // Stays empty if no client gets as far as the handler, so a caller can tell from "" that this
    // host wasn't asked.
    std::string request;
    const TlsServer server(host, Issue({host}, &authority_), [&](SSL& client) {
      request = TlsServer::Read(client);
      TlsServer::Write(client, response);
    });
    // Declared before the sender, so the sender is destroyed first, while the library object that
    // its code came from still exists.
    const LoadedLibrary library("TELEMETRY");
    const std::unique_ptr<REPO> sender(library.Find<REPO* (*)()>("CreateNew_REPO")());
    EXPECT_EQ(sender->SendReport("{\"a\":1}\n", type), isAccepted) << type << " " << response;
    return request;
  }

  // Replaces the whole file and adds no line end. It counts for the next `Sent`, which creates a
  // new sender.
  void Override(const std::string& address) const {
    std::ofstream(product / "FITAddress") << address;
  }

 private:
  const certificates::Identity authority_ = certificates::Issue({"Maker"});
};

constexpr char kHost[] = "report.orvenda.example", kTrialHost[] = "report-trial.orvenda.example";
constexpr char kOk[] = "HTTP/1.1 200 OK\r\n\r\n{\"Status\":true}";

}  // namespace

TEST_F(ReportSender, SendsTheLinesThatTheServerKnows) {
  // The length is 8 because the closing line feed counts: seven characters of JSON and one more.
  EXPECT_EQ(Sent(kHost, kOk, REPO::kSmart, true),
            "POST /user_report?type=smart_new HTTP/1.1\r\nContent-Length: 8\r\n"
            "Content-Type: application/json\r\nHost: report.orvenda.example\r\n"
            "Accept: */*\r\nAccept-Encoding: identity;q=1.0, *;q=0\r\nConnection: Close\r\n\r\n"
            "{\"a\":1}\n");
}

TEST_F(ReportSender, KnowsWhatCountsAsAccepted) {
  // A smart report is accepted with any answer of at least one byte, even a 500 or plain nonsense.
  // A crash report needs JSON whose Status is true.
  const struct {
    REPO::FIT_REPORT_TYPE type;
    const char* response;
    bool isAccepted;
  } kCases[] = {
      {REPO::kSmart, "HTTP/1.1 500 Oh\r\n\r\n", true},
      {REPO::kSmart, "what?", true},
      {REPO::kSmart, "", false},  // not a byte
      {REPO::kCrash, kOk, true},
      {REPO::kCrash, "HTTP/1.1 200 OK\r\n\r\n{\"Status\":false}", false},
      {REPO::kCrash, "what?", false},
  };
  for (const auto& given : kCases) Sent(kHost, given.response, given.type, given.isAccepted);
}

TEST_F(ReportSender, TakesOnlyAnAllowedAddressInThePlaceOfItsOwn) {
  const std::string trial = "https://report-trial.orvenda.example/user_report";
  Override(trial);
  EXPECT_NE(Sent(kTrialHost, kOk, REPO::kUninstall, true), "");
  // One more line feed already makes the allowed address a different one. The server now bears the
  // default host's name, so a request that isn't empty shows that the override was passed over.
  for (const std::string& address : {trial + "\n", std::string("https://elsewhere.example/x")}) {
    Override(address);
    EXPECT_NE(Sent(kHost, kOk, REPO::kUninstall, true), "") << address;
  }
}
