// Whom the TLS client trusts.

#include <gtest/gtest.h>

#include "Dev/BL/SRVCOMM/report_client.h"
#include "Dev/BL/SRVCOMM/server_client.h"
#include "mac/settings.h"
#include "tests/logic/srvcomm/maker.h"

namespace fs = ghc::filesystem;

namespace {

using namespace std::string_literals;
using certificates::kYear;
using certificates::RevocationList;
using certificates::Wanted;

// Lets the TLS client meet a played server and gives its verdict as one number: the error of
// Connect, or else the result of Verify_Certificate. The tests change what the client finds, which
// is the CA files, the settings, the revocation list it has kept and the one it can fetch. Each
// call makes a new client, so only files and settings last from one to the next. The server has to
// be up before the call.
int Trusts(const Maker& maker) {
  OpenSSLMgr client(false, maker.platform.get());
  const int connected = client.Connect(kHost, 443);
  return connected == eSSL_OK ? client.Verify_Certificate(kHost) : connected;
}

TEST(CaFiles, TheOneThatWorkedComesFirst) {
  const OwnMaker maker;
  const TlsServer server(kHost, maker.Certificate(), [](SSL&) {});
  auto& settings = mac::NSUserDefaults::standardUserDefaults();
  // Number 1 is b.crt, a stranger's; only number 2, c.crt, fits the server.
  settings.setInteger("Policy", 1);
  settings.setInteger("Policy2", 9);  // there is no such file any more

  OpenSSLMgr first(false, nullptr);
  EXPECT_EQ(first.Connect(kHost, 443), eSSL_OK);
  // Each CA file takes a connection of its own.
  EXPECT_EQ(server.Connections(), 3);  // 1, 0, 2
  EXPECT_EQ(settings.integerForKey("Policy"), 2);
  // The two clients remember their files under different names, so this one leaves the other's
  // alone.
  EXPECT_EQ(settings.integerForKey("Policy2"), 9);

  OpenSSLMgr second(false, nullptr);
  EXPECT_EQ(second.Connect(kHost, 443), eSSL_OK);
  // One more connection is enough, as the client starts with number 2.
  EXPECT_EQ(server.Connections(), 4);

  telemetry::OpenSSLMgr report(nullptr);
  EXPECT_TRUE(report.Connect(kHost, 443));
  EXPECT_TRUE(report.Verify_Certificate(kHost));
  // The 9 did no harm: the search went on and put the right number in its place.
  EXPECT_EQ(settings.integerForKey("Policy2"), 2);
}

TEST(CaFiles, WithoutOneNothingIsAsked) {
  const OwnMaker maker;
  // The names now end in ".crtold", so no CA file is left.
  for (const char* name : {"a.crt", "b.crt", "c.crt"})
    fs::rename(maker.libraries / name, maker.libraries / (name + "old"s));
  const TlsServer server(kHost, maker.Certificate(), [](SSL&) {});
  EXPECT_EQ(Trusts(maker), eSSL_ERR_CERTIFICATE);
  EXPECT_EQ(server.Connections(), 0);
}

// What the maker's own certificates don't show (flaws.cpp).
TEST(Certificate, DecidesWhoIsTrusted) {
  const OwnMaker maker;
  // With a good list at hand, a failure comes from the certificate or the address it names, not
  // from a missing list.
  maker.Serve(RevocationList(maker.authority, {}));
  const struct {
    const char* what;
    Wanted wanted;
    int result;
  } kCases[] = {
      {"names no list", {kHost}, eSSL_OK},
      {"past its date", {kHost, 1, "", -60}, eSSL_ERR_CERTIFICATE},
      {"no list on the web", {kHost, 1, "URI:ldap://host/orvenda.crl"}, eSSL_ERR_CRL},
      {"names without a text", {kHost, 1, "RID:1.2.3.4"}, eSSL_ERR_CRL},
  };
  for (const auto& given : kCases) {
    const TlsServer server(kHost, maker.Certificate(given.wanted), [](SSL&) {});
    EXPECT_EQ(Trusts(maker), given.result) << given.what;
  }
}

// Its own list at hand is used until it has run out.
TEST(KeptList, IsFetchedAnewWhenItDoesNotServe) {
  const OwnMaker maker;
  // The served list revokes number 7 while the certificate has number 1, so both lists let it
  // pass, and their bytes show which one was kept.
  const std::string served = RevocationList(maker.authority, {7}, kYear, 60),
                    kept = RevocationList(maker.authority, {});
  const TlsServer server(kHost, maker.Certificate({kHost, 1, kLists}), [](SSL&) {});
  const struct {
    const char* what;
    std::string kept;
    bool fetched;
  } kCases[] = {{"in date", kept, false},
                {"run out", RevocationList(maker.authority, {}, -60), true},
                {"signed with an old key", RevocationList(maker.stranger, {}), true},
                {"half", kept.substr(0, 100), true},
                {"a large one", kept + std::string(16 << 20, 'x'), true}};
  maker.Serve(served);
  for (const auto& given : kCases) {
    ReplaceFile(maker.keptList, given.kept);
    const int before = maker.Fetched();
    EXPECT_EQ(Trusts(maker), eSSL_OK) << given.what;
    // Fetched counts from the start of the test, so the difference matters; `fetched` adds 1 or 0.
    EXPECT_EQ(maker.Fetched(), before + given.fetched) << given.what;
    EXPECT_EQ(ReadWholeFile(maker.keptList), given.fetched ? served : given.kept) << given.what;
  }

  // A bad one takes no place.
  const std::string old = RevocationList(maker.authority, {}, -60);
  ReplaceFile(maker.keptList, old);
  maker.Serve(RevocationList(maker.stranger, {}));
  EXPECT_EQ(Trusts(maker), eSSL_ERR_CRL);
  EXPECT_EQ(ReadWholeFile(maker.keptList), old);
  const auto files = fs::directory_iterator(maker.product);
  // The old list is the other one: the refused download has left no file behind.
  EXPECT_EQ(std::distance(begin(files), end(files)), 2);  // and the application
}

// What a thief of the certificate serves when the list has run out.
TEST(KeptList, NoOtherListMakesUpForARevocation) {
  const OwnMaker maker;
  const TlsServer server(kHost, maker.Certificate({kHost, 1, kLists}), [](SSL&) {});
  // Revokes the certificate's own number, 1, but ran out a minute ago, so the client has to look
  // for a newer list.
  const std::string kept = RevocationList(maker.authority, {1}, -60, 3600);
  const struct {
    const char* what;
    std::string served;
    int result;
  } kCases[] = {
      {"an older one", RevocationList(maker.authority, {}, kYear, 7200), eSSL_ERR_REVOKED},
      {"one for others", RevocationList(maker.authority, {}, kYear, 60, "critical,onlyCA:TRUE"),
       eSSL_ERR_CRL},
      {"a large one", RevocationList(maker.authority, {}, kYear, 60) + std::string(16 << 20, 'x'),
       eSSL_ERR_CRL}};
  // A list from 7200 seconds ago is older than the kept one, from 3600 seconds ago. Though in date
  // and naming nobody, it doesn't lift the revocation. The other two are refused as lists, and in
  // all three cases the kept file stays as it was, so the revocation isn't forgotten.
  for (const auto& given : kCases) {
    ReplaceFile(maker.keptList, kept);
    maker.Serve(given.served);
    EXPECT_EQ(Trusts(maker), given.result) << given.what;
    EXPECT_EQ(ReadWholeFile(maker.keptList), kept) << given.what;
  }
}

// Its address may have signs that its file can't have. Such lists are often a company's own.
TEST(KeptList, MayHaveAnOddAddress) {
  const OwnMaker maker;
  // The played fetcher takes the last part of the address as a file name without decoding it, so
  // the file really has "%20" in its name.
  ReplaceFile(maker.served / "My%20CA.crl", RevocationList(maker.authority, {7}));
  maker.Serve(RevocationList(maker.authority, {}));
  const std::string odd = "URI:http://host/My%20CA.crl", unreachable = "URI:http://host/Our%20CA";
  const struct {
    std::string lists;
    long serialNumber;
    int result;
  } kCases[] = {{odd, 1, eSSL_OK},
                {odd, 7, eSSL_ERR_REVOKED},
                {unreachable, 1, eSSL_ERR_CRL},
                {unreachable + "," + kLists, 1, eSSL_OK}};
  // One list that can be had is enough: the last case fails at the first address and goes on to
  // the second.
  for (const auto& given : kCases) {
    const auto certificate = maker.Certificate({kHost, given.serialNumber, given.lists});
    const TlsServer server(kHost, certificate, [](SSL&) {});
    EXPECT_EQ(Trusts(maker), given.result) << given.lists << " " << given.serialNumber;
  }
  // The "%" has become "_" in the name of the kept file.
  EXPECT_TRUE(fs::exists(maker.product / "My_20CA.crl"));
}

// The kept list takes its name from the address, which whoever made the certificate has chosen.
// "Hist.dat" gets ".crl" added and so misses the user's file, while "..", an encoded slash and an
// empty name are refused.
TEST(KeptList, NeverTakesTheNameOfAnotherFile) {
  const OwnMaker maker;
  const fs::path history = maker.product / "Hist.dat";
  ReplaceFile(history, "mine");
  ReplaceFile(maker.served / "Hist.dat", RevocationList(maker.authority, {}));
  const struct {
    const char* lists;
    int result;
  } kCases[] = {{"URI:http://host/Hist.dat", eSSL_OK},
                {"URI:http://host/..", eSSL_ERR_CRL},
                {"URI:http://host/a%2FHist.dat", eSSL_ERR_CRL},
                {"URI:http://host/", eSSL_ERR_CRL}};
  for (const auto& given : kCases) {
    const TlsServer server(kHost, maker.Certificate({kHost, 1, given.lists}), [](SSL&) {});
    EXPECT_EQ(Trusts(maker), given.result) << given.lists;
  }
  EXPECT_EQ(ReadWholeFile(history), "mine");
  EXPECT_TRUE(fs::exists(maker.product / "Hist.dat.crl"));
}

}  // namespace
