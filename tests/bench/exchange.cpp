// An exchange with the maker's server.
#include <arpa/inet.h>

#include <cstdlib>

#include "bench.h"
#include "mac/network.h"
#include "tests/logic/srvcomm/maker.h"

namespace bench {
namespace {

const std::string kRequest(1024, 'x');

// The server with a certificate as the maker's: an RSA key, and a revocation list, which is at
// hand.
struct Server {
  Server() { ReplaceFile(maker.keptList, certificates::RevocationList(maker.authority, {7})); }

  const Maker maker;
  const TlsServer server{
      kHost,
      maker.Certificate(
          {kHost, 1, kLists, certificates::kYear, {EVP_RSA_gen(2048), EVP_PKEY_free}}),
      Answering("HTTP/1.1 200 OK\r\n\r\n")};
};

std::function<void()> Exchange() {
  const auto server = std::make_shared<Server>();
  const std::shared_ptr<ICOM> exchange =
      Share(LoadObject<CreateExchangeFunction>("netcomm", "CreateNew_COM"));
  return [server, exchange] {
    char* reply = nullptr;
    if (!exchange->RequestAndResponse(kRequest.c_str(), &reply)) std::abort();
    delete[] reply;
  };
}

// The same with OpenSSL alone, which trusts the one right file and checks nothing else.
void BareExchange(SSL_CTX& context) {
  const sockaddr_in address = *mac::ResolveHost(kHost, 443);
  const mac::machine::Descriptor server(socket(AF_INET, SOCK_STREAM, 0));
  const std::shared_ptr<SSL> session(SSL_new(&context), SSL_free);
  SSL_set_fd(session.get(), server.Number());
  if (connect(server.Number(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      SSL_connect(session.get()) != 1)
    std::abort();
  TlsServer::Write(*session,
                   "Content-Length: " + std::to_string(kRequest.size()) + "\r\n\r\n" + kRequest);
  char answer[4096];
  while (SSL_read(session.get(), answer, sizeof answer) > 0) continue;
  SSL_shutdown(session.get());
}

std::function<void()> Bare() {
  const auto server = std::make_shared<Server>();
  const std::shared_ptr<SSL_CTX> context(SSL_CTX_new(TLS_client_method()), SSL_CTX_free);
  SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
  SSL_CTX_load_verify_locations(context.get(), (server->maker.libraries / "c.crt").c_str(),
                                nullptr);
  return [server, context] { BareExchange(*context); };
}

const Measurements kExchange = {
    {"bare TLS exchange", "", Bare},
    {"exchange with the server", "bare TLS exchange", Exchange},
};

}  // namespace
}  // namespace bench
