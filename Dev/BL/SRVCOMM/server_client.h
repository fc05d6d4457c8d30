// The TLS client as the exchanges with the policy server use it.

#pragma once

#include <algorithm>

#include "Dev/BL/SRVCOMM/tls_client.h"

class OpenSSLMgr : public TlsClient {
 public:
  // Its own limits hold within `waiting`.
  OpenSSLMgr(bool skipsRevocation, const ICPLManager* platform,
             const Waiting& waiting = Waiting(TlsLimits().whole))
      : TlsClient(UseWithin(waiting, !skipsRevocation), platform) {}

 private:
  static TlsUse UseWithin(const Waiting& waiting, bool checksRevocation) {
    TlsUse use{L"SRVCOMM", L"Policy", checksRevocation};
    use.stop = waiting.stop();
    use.limits.whole = std::min(use.limits.whole, waiting.Left());
    return use;
  }
};
