// The maker's own server and certificates, with every flaw that they can have.

#include <gtest/gtest.h>

#include <memory>

#include "Dev/BL/SRVCOMM/server_exchange.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/loaded_library.h"
#include "tests/support/installed_product.h"
#include "tests/support/server.h"

namespace {

struct Installed : InstalledProduct {
  Installed()
      : InstalledProduct({"libHOSTOPS.dylib", "libnetcomm.dylib", "filefetcher", "orvenda-ca-1.crt",
                          "orvenda-ca-2.crt", "orvenda-ca-3.crt"}) {}
};

class Flaws : public testing::Test {
 protected:
  bool Ask() {
    char* reply = nullptr;
    const bool done = exchange_->RequestAndResponse(R"({"MSG":"T1"})", &reply);
    delete[] reply;
    return done;
  }

  const control::TestMachine mac_;
  const Servers servers_;
  const Installed product_;
  const Loaded<ICPLManager> platform_ =
      LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
  const Loaded<ICOM> exchange_ = LoadObject<CreateExchangeFunction>("netcomm", "CreateNew_COM");
};

}  // namespace

// A server that says nothing takes 10 s, one that drips two minutes: waiting.cpp has them with less
// patience.
TEST_F(Flaws, EachEndsAsItShouldAndTheNextExchangeSucceeds) {
  exchange_->SetCPL(platform_.get());
  const struct {
    std::vector<std::string> fault;
    int state;  // 0: the exchange succeeds all the same
  } kCases[] = {
      {{"tls", "foreign"}, eNET_ERR_CERTIFICATE},
      {{"tls", "longer"}, eNET_ERR_CERTIFICATE},
      {{"tls", "nul"}, eNET_ERR_CERTIFICATE},
      {{"tls", "revoked"}, eNET_ERR_CERTIFICATE},
      {{"tls", "nocrl"}, eNET_ERR_CONNECTION},
      {{"tls", "pem"}, eNET_ERR_CONNECTION},
      {{"tls", "unsigned"}, eNET_ERR_CONNECTION},
      {{"tls", "expired"}, 0},  // a list that has just been fetched is used
      {{"server", "policy", "down"}, eNET_ERR_CONNECTION},
      {{"server", "policy", "reset"}, eNET_ERR_CERTIFICATE},  // in the handshake
      {{"server", "T1", "reset"}, eNET_ERR_CONNECTION},
      {{"server", "T1", "status=500"}, eNET_ERR_HTTP},
      {{"server", "T1", "short"}, eNET_ERR_HTTP},
      {{"server", "T1", "empty"}, 0},
      {{"server", "T1", "chunked"}, 0},
      {{"server", "T1", "badchunk"}, 0},
  };
  ASSERT_TRUE(Ask());
  for (const auto& given : kCases) {
    const std::string what = given.fault[0] + " " + given.fault.back();
    Fault(given.fault);
    EXPECT_EQ(Ask(), given.state == 0) << what;
    if (given.state != 0) {
      EXPECT_EQ(exchange_->GetNetworkErrState(), given.state) << what;
    }
    EXPECT_TRUE(Ask()) << "after " << what;
  }
}
