// The maker's servers and their names.
#pragma once

#include <string>

struct ServerName {
  const char* host;
  int port;  // as in URLs
  bool isSecure;
};

inline constexpr ServerName kServers[] = {
    {"policy.orvenda.example", 443, true},
    {"report.orvenda.example", 443, true},
    {"files.orvenda.example", 443, true},
    {"files.orvenda.example", 80, false},
};

// "policy".
inline std::string ShortName(const ServerName& server) {
  const std::string host = server.host;
  return host.substr(0, host.find('.'));
}

// What can be wrong with a certificate, or with the revocation list that it names.
inline constexpr const char* kCertificateFlaws[] = {
    "foreign",   // of a CA that nobody knows
    "longer",    // its name has more behind the server's
    "nul",       // and a zero byte between them
    "revoked",   // stands in its list
    "nocrl",     // there is no such list
    "pem",       // the list has the wrong form,
    "unsigned",  // is signed by another CA,
    "expired",   // or is past its date
};
