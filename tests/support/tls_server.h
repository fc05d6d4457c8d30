// A web server with TLS on a port of this host, to which the test's Mac leads a host's name.

#pragma once

#include <openssl/ssl.h>

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "mac/control/control.h"
#include "mac/process/spawn.h"
#include "tests/support/certificates.h"
#include "tests/support/listener.h"

class TlsServer {
 public:
  // What follows a handshake. The connection is closed afterwards.
  using Serve = std::function<void(SSL& client)>;

  // `delay` comes before each handshake.
  TlsServer(const std::string& host, certificates::Identity identity, Serve serve,
            std::chrono::milliseconds delay = {})
      : identity_(std::move(identity)), serve_(std::move(serve)), delay_(delay) {
    mac::control::Run({"set", "net.hosts", "{\"" + host + ":443\":" + listener_.port + "}"});
    mac::process::SignalsHeld held;  // a client may leave at any moment
    thread_ = std::thread([this] { Run(); });
  }
  ~TlsServer() {
    ended_ = true;
    thread_.join();
  }

  int Connections() const { return connections_; }

  // One request as it came, with its body.
  static std::string Read(SSL& client) {
    std::string request;
    char piece[4096];
    for (;;) {
      const size_t head = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
      if (head != request.npos && length != request.npos &&
          request.size() >= head + 4 + std::stoul(request.substr(length + 16)))
        return request;
      const int count = SSL_read(&client, piece, sizeof piece);
      if (count <= 0) return request;
      request.append(piece, static_cast<size_t>(count));
    }
  }
  static void Write(SSL& client, const std::string& text) {
    if (!text.empty()) SSL_write(&client, text.data(), static_cast<int>(text.size()));
  }

 private:
  void Run() {
    const std::shared_ptr<SSL_CTX> context(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
    SSL_CTX_use_certificate(context.get(), identity_.certificate.get());
    SSL_CTX_use_PrivateKey(context.get(), identity_.key.get());
    while (!ended_) {
      if (!listener_.Await(std::chrono::milliseconds(20))) continue;
      const mac::machine::Descriptor client = listener_.Accept();
      ++connections_;
      std::this_thread::sleep_for(delay_);
      const std::shared_ptr<SSL> session(SSL_new(context.get()), SSL_free);
      SSL_set_fd(session.get(), client.Number());
      if (SSL_accept(session.get()) != 1) continue;
      serve_(*session);
      SSL_shutdown(session.get());
    }
  }

  const certificates::Identity identity_;
  const Serve serve_;
  const std::chrono::milliseconds delay_;
  const Listener listener_;
  std::atomic<bool> ended_{false};
  std::atomic<int> connections_{0};
  std::thread thread_;
};
