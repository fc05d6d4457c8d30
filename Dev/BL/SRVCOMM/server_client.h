// The TLS client as the exchanges with the policy server use it.

#pragma once

#include "Dev/BL/SRVCOMM/tls_client.h"

class OpenSSLMgr : public TlsClient {
 public:
  OpenSSLMgr(bool skipsRevocation, const ICPLManager* platform)
      : TlsClient({L"SRVCOMM", L"Policy", !skipsRevocation}, platform) {}
};
