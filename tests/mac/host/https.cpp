// Asking for a file's length over https. Trusted are the .crt files beside the product's libraries.

#include <dlfcn.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <openssl/ssl.h>

#include <filesystem>
#include <thread>

#include "mac/control/control.h"
#include "mac/network.h"
#include "mac/process.h"
#include "mac/process/spawn.h"
#include "tests/support/listener.h"

namespace {

constexpr char kHost[] = "files.orvenda.example";

// Its certificate is trusted while it lives.
class SecureServer : public Listener {
 public:
  explicit SecureServer(bool breaksOff) {
    Dl_info library{};
    dladdr(reinterpret_cast<void*>(&mac::expectedContentLength), &library);
    certificate_ = std::filesystem::path(library.dli_fname)
                       .replace_filename(".test-" + std::to_string(getpid()) + ".crt");
    key_ = getenv("MAC_MACHINE") + std::string("/server.key");
    mac::ShellOutput(
        "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 2 -subj "
        "/CN=" +
        std::string(kHost) + " -keyout '" + key_ + "' -out '" + certificate_ + "' 2>&1");
    mac::process::SignalsHeld held;  // a client that refuses the certificate leaves in the middle
    thread_ = std::thread([this, breaksOff] { Serve(breaksOff); });
  }
  ~SecureServer() {
    thread_.join();
    std::filesystem::remove(certificate_);
  }

 private:
  void Serve(bool breaksOff) {
    SSL_CTX* context = SSL_CTX_new(TLS_server_method());
    SSL_CTX_use_certificate_file(context, certificate_.c_str(), SSL_FILETYPE_PEM);
    SSL_CTX_use_PrivateKey_file(context, key_.c_str(), SSL_FILETYPE_PEM);
    SSL* session = SSL_new(context);
    mac::machine::Descriptor client = Accept();
    SSL_set_fd(session, client.Number());
    if (breaksOff) {  // once it has answered the client's greeting
      char greeting;
      recv(client.Number(), &greeting, 1, MSG_PEEK);
      fcntl(client.Number(), F_SETFL, O_NONBLOCK);
    }
    if (SSL_accept(session) == 1 && !breaksOff) {
      char request[4096];
      SSL_read(session, request, sizeof request);
      const std::string answer = "HTTP/1.1 200 OK\r\nContent-Length: 12345\r\n\r\n";
      SSL_write(session, answer.data(), int(answer.size()));
    }
    client.Close();
    SSL_free(session);
    SSL_CTX_free(context);
  }

  std::string certificate_, key_;
  std::thread thread_;
};

}  // namespace

TEST(Https, OnlyATrustedServerOfThatNameIsAsked) {
  mac::control::TestMachine machine;
  const struct {
    const char* host;
    bool breaksOff;
    std::optional<int64_t> length;
  } kCases[] = {{kHost, false, 12345},
                {"other.orvenda.example", false, std::nullopt},
                {kHost, true, std::nullopt}};  // and this process lives on
  for (const auto& given : kCases) {
    SecureServer server(given.breaksOff);
    mac::control::Run(
        {"set", "net.hosts", "{\"" + std::string(given.host) + ":443\":" + server.port + "}"});
    EXPECT_EQ(mac::expectedContentLength("https://" + std::string(given.host) + "/a"), given.length)
        << given.host << (given.breaksOff ? ", breaks off" : "");
  }
}
