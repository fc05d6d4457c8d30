// The TLS client as the telemetry sends its reports with it: true or false, and a stop flag.

#pragma once

#include "Dev/BL/SRVCOMM/tls_client.h"

namespace telemetry {

class OpenSSLMgr : private TlsClient {
 public:
  explicit OpenSSLMgr(const ICPLManager* platform, const std::atomic<bool>* stop = nullptr)
      : TlsClient({L"TELEMETRY", L"Policy2", true, true, stop}, platform) {}

  // True: the connection stands.
  bool Connect(const std::string& host, int port) {
    return TlsClient::Connect(host, port) == eSSL_OK;
  }
  // True: the server is trusted.
  bool Verify_Certificate(const std::string& host) {
    return TlsClient::Verify_Certificate(host) == eSSL_OK;
  }
  using TlsClient::Recv;
  using TlsClient::Release;
  using TlsClient::Send;
};

}  // namespace telemetry
