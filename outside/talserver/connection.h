// One connection of a client. It blocks, until the client or `shutdown` of its socket ends it.
#pragma once

#include <openssl/ssl.h>

#include <chrono>
#include <memory>
#include <optional>
#include <string>

struct Request {
  std::string head;  // as it came, with its empty line
  std::string body;
  std::string method, path;  // without a query
};

class Connection {
 public:
  explicit Connection(int socket) : socket_(socket) {}
  // TLS's closing message, then the socket's.
  ~Connection();
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  // From here on with TLS. False: the client didn't like the certificate.
  bool Secure(const std::string& certificateFile, const std::string& keyFile);

  std::optional<Request> Read();  // none: the client has gone
  bool Write(const std::string& text);
  // From here on it writes slowly: a byte every 9 s, or 1 KiB every 20 s.
  void Drip() { pace_ = {1, std::chrono::seconds(9)}; }
  void Trickle() { pace_ = {1024, std::chrono::seconds(20)}; }
  void Reset();     // breaks off, without a closing message
  void AwaitEnd();  // says nothing until the client goes

 private:
  bool ReadMore(std::string& text);
  bool HasEnded(std::chrono::milliseconds after) const;

  struct Pace {
    size_t piece;
    std::chrono::milliseconds pause;  // between two pieces
  };
  const int socket_;
  Pace pace_{1 << 20, {}};
  std::unique_ptr<SSL, decltype(&SSL_free)> session_{nullptr, SSL_free};
};
