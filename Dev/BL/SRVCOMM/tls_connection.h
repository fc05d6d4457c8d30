// A socket with TLS on it. Nothing here waits longer than it is told, and a server that goes away
// is an error, never a signal.

#pragma once

#include <netinet/in.h>

#include <functional>
#include <optional>
#include <string>

#include "Dev/BL/SRVCOMM/openssl_objects.h"
#include "Dev/BL/SRVCOMM/waiting.h"

// Why there is no connection.
struct NoConnection {
  const char* reason;  // for the log
  int result;          // an eOpenSSL_NETWORK_ERR_TYPE
  bool final;          // no other CA file will help

  // OpenSSL's verdict on the server's certificate, where a handshake failed.
  std::optional<long> verified{};
};

class TlsConnection {
 public:
  // Connects, and shakes hands with a server whose certificate comes from this CA file. Throws
  // NoConnection.
  TlsConnection(const sockaddr_in& address, const std::string& host, const std::string& caFile,
                const Waiting& waiting);
  ~TlsConnection();  // takes leave of the server, without waiting for it
  TlsConnection(const TlsConnection&) = delete;
  TlsConnection& operator=(const TlsConnection&) = delete;

  // True: all has left.
  bool Write(const std::string& data, const Waiting& waiting);

  // Appends what comes next. The server may be silent this long.
  enum class Came { Something, TheEnd, Nothing };
  Came Read(std::string& data, const Waiting& waiting, Waiting::Milliseconds silence);

  SSL* session() const { return session_.get(); }

 private:
  void ConnectSocket(const sockaddr_in& address, const Waiting& waiting);
  int Run(const std::function<int()>& step, const Waiting& waiting, Waiting::Milliseconds silence);
  bool SendOut(const Waiting& waiting);
  bool TakeIn(const Waiting& waiting);

  struct Socket {
    Socket();
    ~Socket();
    int number;
  };
  const TlsContext context_;
  const Socket socket_;
  TlsSession session_;
  // OpenSSL reads and writes these, and the socket is ours: its own would send signals, and wait.
  BIO* in_ = nullptr;   // the session's
  BIO* out_ = nullptr;  // the session's
};
