// Whether a server's certificate has been revoked. The lists that it names are kept as files, and
// fetched anew when they have run out. An older list never takes a newer one's place: whoever got
// hold of a certificate could serve the list from before it was revoked.

#pragma once

#include <string>
#include <vector>

#include "Dev/BL/SRVCOMM/openssl_objects.h"
#include "Dev/BL/SRVCOMM/tls_client.h"

class RevocationCheck {
 public:
  // `server` and `issuer` are those of the chain that was verified.
  RevocationCheck(const TlsUse& use, const ICPLManager* platform, const Waiting& waiting,
                  X509& server, X509& issuer);

  // eSSL_OK, eSSL_ERR_REVOKED, or eSSL_ERR_CRL when one of the lists can't be had. A certificate
  // that names none passes.
  int Run() const;

 private:
  struct Source {
    std::string url, file;
  };
  std::vector<Source> Sources() const;
  RevocationList ListOf(const Source& source) const;
  RevocationList Kept(const std::string& file) const;
  long VerdictOf(X509_CRL& list) const;
  RevocationList _GetCrlObj(const std::string& file) const;
  bool _DownloadCertRevocationList(const std::string& url, const std::string& file) const;

  const TlsUse& use_;
  const ICPLManager* const platform_;
  const Waiting& waiting_;
  X509& server_;
  X509& issuer_;
};
