// The TLS client for the maker's servers. Its two users have a thin form of it each:
// server_client.h and report_client.h.
//
//   if (server.Connect(host, 443) != eSSL_OK) return false;
//   if (server.Verify_Certificate(host) != eSSL_OK) return false;
//   return server.Send(request) && server.Recv(answer);
//
// A server is trusted when its certificate comes from one of the CA files (*.crt) beside the
// product's libraries, bears exactly the host's name, and stands in none of the revocation lists
// that it names. The lists are kept in the installed product's folder.

#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

#include "Dev/BL/SRVCOMM/waiting.h"

class ICPLManager;
class TlsConnection;
struct NoConnection;
struct sockaddr_in;

enum eOpenSSL_NETWORK_ERR_TYPE : int {
  eSSL_ERR_INTERNAL = 0,  // something of our own couldn't be set up
  eSSL_OK = 1,
  eSSL_ERR_HOST_LOOKUP = 2,  // no such name
  eSSL_ERR_CONNECTION = 3,
  eSSL_ERR_REVOKED = 4,
  eSSL_ERR_CRL = 5,          // a revocation list can't be had
  eSSL_ERR_CERTIFICATE = 6,  // any other failure of certificate or handshake; no CA file at all
};

struct TlsLimits {
  std::chrono::milliseconds connecting = std::chrono::seconds(10);
  std::chrono::milliseconds silence = std::chrono::seconds(10);  // of a server that shall answer
  std::chrono::milliseconds whole = std::chrono::seconds(120);   // from the client's making on
  size_t answer = 1 << 20;                                       // bytes
};

// What is the user's own.
struct TlsUse {
  const wchar_t* module;  // the word in the log
  std::wstring policy;    // the setting that keeps the index of the CA file that last worked
  bool checksRevocation = true;
  bool briefRecords = false;  // failures are logged without their details

  // All that waits ends soon after it is set. It outlives the client.
  const std::atomic<bool>* stop = nullptr;
  TlsLimits limits{};

  // Writes down a failure.
  void Log(const char* function, const std::string& text, const std::string& details = "") const;
};

// One exchange with one server, on one thread. Nothing is thrown.
class TlsClient {
 public:
  // `platform` downloads revocation lists. It may be null: then only those can be used that are
  // there.
  TlsClient(TlsUse use, const ICPLManager* platform);
  ~TlsClient();
  TlsClient(const TlsClient&) = delete;
  TlsClient& operator=(const TlsClient&) = delete;

  // eSSL_OK, or why there is no connection.
  int Connect(const std::string& host, int port);
  // eSSL_OK, or why the server isn't trusted.
  int Verify_Certificate(const std::string& host);

  bool Send(const std::string& data);
  // All that the server sends until it closes the connection. False: `answer` stays as it was.
  bool Recv(std::string& answer);

  // Closes the connection. Nothing happens without one.
  void Release();

  // Why a handshake failed that ended with this result of the certificate check.
  static eOpenSSL_NETWORK_ERR_TYPE GetNetworkErrTypeByX509(long result);

 private:
  int TryCaFiles(const sockaddr_in& address, const std::string& host, Waiting waiting);
  void LogFailure(const NoConnection& failure) const;
  size_t _GetCertIndex() const;
  void _SetCertIndex(unsigned long index) const;
  int Judge(const std::string& host) const;
  bool ReadToTheEnd(std::string& data);

  const TlsUse use_;
  const ICPLManager* const platform_;
  const Waiting waiting_;             // for the whole exchange
  std::vector<std::string> caFiles_;  // whole paths, in the order of their names
  std::unique_ptr<TlsConnection> connection_;
};
