// Each flaw of a certificate shows where it should, and nowhere else: OpenSSL looks at the
// certificate, and at the revocation list that it names.

#include <map>

#include "tests/outside/servers/client.h"

namespace {

namespace fs = ghc::filesystem;

class Certificates : public testing::Test {
 protected:
  // What is wrong with the policy server's certificate; "": nothing.
  std::string Flaw() {
    const std::string authority = ProductFile("orvenda-ca-3.crt");
    const fs::path certificate = servers_.catalogue / "server.pem",
                   list = servers_.catalogue / "list.crl";
    const Ended greeting = OpenSsl({"s_client", "-connect", AddressOf(kPolicy, "443"),
                                    "-verify_return_error", "-CAfile", authority});
    if (greeting.status != 0) return "not trusted";
    EXPECT_TRUE(ReplaceFile(certificate, greeting.output));
    const auto told = [&](const std::vector<std::string>& question) {
      std::vector<std::string> words = {"x509", "-noout", "-in", certificate};
      words.insert(words.end(), question.begin(), question.end());
      return OpenSsl(words).output;
    };
    if (told({"-subject", "-nameopt", "RFC2253,-esc_msb"}) != "subject=CN=" + kPolicy + "\n")
      return "name";

    std::string url = told({"-ext", "crlDistributionPoints"});
    url = url.substr(url.find("http"));
    url.resize(url.find('\n'));
    EXPECT_TRUE(urls_.insert(url).second) << "a cached list would hide the flaw";
    if (Started(ProductFile("filefetcher"), {url, list, std::to_string(getpid())}).status != 0)
      return "no list";
    if (OpenSsl({"crl", "-inform", "DER", "-in", list, "-noout"}).status != 0)
      return "form of the list";

    const fs::path text = servers_.catalogue / "list.pem";
    OpenSsl({"crl", "-inform", "DER", "-in", list, "-out", text});
    const std::string error =
        OpenSsl({"verify", "-crl_check", "-CAfile", authority, "-CRLfile", text, certificate})
            .errors;
    const size_t colon = error.find("lookup: ");
    return colon == error.npos ? "" : error.substr(colon + 8, error.find('\n', colon) - colon - 8);
  }

  const control::TestMachine mac_;
  const Servers servers_;
  std::set<std::string> urls_;
};

}  // namespace

TEST_F(Certificates, EachFlawShows) {
  EXPECT_EQ(Flaw(), "");
  const std::map<std::string, std::string> flaws = {
      {"foreign", "not trusted"},
      {"longer", "name"},
      {"nul", "name"},
      {"revoked", "certificate revoked"},
      {"nocrl", "no list"},
      {"pem", "form of the list"},
      {"unsigned", "CRL signature failure"},
      {"expired", "CRL has expired"},
  };
  for (const auto& [flaw, shows] : flaws) {
    Fault({"tls", kPolicy, flaw});
    EXPECT_EQ(Flaw(), shows) << flaw;
  }
}

// Tests move the clock by weeks.
TEST_F(Certificates, AreValidForYears) {
  const auto ends = [](const std::string& file) {
    return OpenSsl({"x509", "-noout", "-checkend", std::to_string(9 * 365 * 86400), "-in", file})
               .status == 0;
  };
  for (const char* number : {"1", "2", "3"})
    EXPECT_TRUE(ends(ProductFile("orvenda-ca-" + std::string(number) + ".crt")));
}
