// Certificates and revocation lists, made as a test wants them.

#pragma once

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <ctime>
#include <memory>
#include <string>
#include <vector>

namespace certificates {

// Builds X.509 certificates and DER revocation lists in memory with OpenSSL. `Issue` turns a
// `Wanted` into an `Identity`, which can then be passed as the issuer of further certificates and
// of a `RevocationList`, so the issuer has to be made first. OpenSSL's objects sit in shared
// pointers with their matching free functions, and copies of an `Identity` share one certificate
// and one key.
template <class T>
using Kept = std::shared_ptr<T>;

constexpr long kYear = 365 * 24 * 3600;

// With its private key.
struct Identity {
  Kept<X509> certificate;
  Kept<EVP_PKEY> key;

  std::string Pem() const {
    const Kept<BIO> text(BIO_new(BIO_s_mem()), BIO_free);
    PEM_write_bio_X509(text.get(), certificate.get());
    char* data = nullptr;
    // `data` points into the BIO's own memory, so the text has to be copied before `text` goes.
    const long length = BIO_get_mem_data(text.get(), &data);
    return std::string(data, length);
  }
};

inline Kept<EVP_PKEY> NewKey() { return {EVP_EC_gen("P-256"), EVP_PKEY_free}; }

struct Wanted {
  std::string commonName;
  long serialNumber = 1;
  // Of the extension that names the revocation lists, as OpenSSL's configuration has it, such as
  // "URI:http://host/name.crl". Empty: none.
  std::string lists{};
  // Counted from now, while validity begins a year ago: -3600 gives a certificate that ran out an
  // hour ago.
  long validFor = 10 * kYear;  // seconds
  // Made anew for each `Wanted` that is given none. Two certificates issued from the same `Wanted`
  // share its key.
  Kept<EVP_PKEY> key = NewKey();
};

inline void Extend(X509& certificate, int kind, const std::string& value) {
  X509V3_CTX context;
  X509V3_set_ctx_nodb(&context);
  X509V3_set_ctx(&context, nullptr, &certificate, nullptr, nullptr, 0);
  X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, &context, kind, value.c_str());
  // Adds a copy at the end (-1), so the extension made here is still to be freed.
  X509_add_ext(&certificate, extension, -1);
  X509_EXTENSION_free(extension);
}

// Signed by `issuer`; by itself without one, and then it may sign others.
inline Identity Issue(const Wanted& wanted, const Identity* issuer = nullptr) {
  Identity made{{X509_new(), X509_free}, wanted.key};
  X509* certificate = made.certificate.get();
  // Counted from 0: 2 means version 3, which extensions need.
  X509_set_version(certificate, 2);
  ASN1_INTEGER_set(X509_get_serialNumber(certificate), wanted.serialNumber);
  X509_gmtime_adj(X509_getm_notBefore(certificate), -kYear);
  X509_gmtime_adj(X509_getm_notAfter(certificate), wanted.validFor);
  X509_set_pubkey(certificate, made.key.get());
  X509_NAME_add_entry_by_NID(X509_get_subject_name(certificate), NID_commonName, MBSTRING_UTF8,
                             reinterpret_cast<const unsigned char*>(wanted.commonName.data()),
                             static_cast<int>(wanted.commonName.size()), -1, 0);
  // Without an issuer this is the certificate itself, so its subject has to be set by now: the
  // next line copies it as the issuer's name.
  const Identity& by = issuer != nullptr ? *issuer : made;
  X509_set_issuer_name(certificate, X509_get_subject_name(by.certificate.get()));
  if (issuer == nullptr) Extend(*certificate, NID_basic_constraints, "critical,CA:TRUE");
  if (!wanted.lists.empty()) Extend(*certificate, NID_crl_distribution_points, wanted.lists);
  // Comes last, because the signature covers all the fields and extensions set above.
  X509_sign(certificate, by.key.get(), EVP_sha256());
  return made;
}

// A revocation list in DER form. It was issued `age` seconds ago, runs out after `validFor`
// seconds, and is for the certificates that `scope` says, as OpenSSL's configuration has it.
inline std::string RevocationList(const Identity& issuer, const std::vector<long>& revoked,
                                  long validFor = 10 * kYear, long age = kYear,
                                  const char* scope = nullptr) {
  const Kept<X509_CRL> list(X509_CRL_new(), X509_CRL_free);
  X509_CRL_set_version(list.get(), 1);
  X509_CRL_set_issuer_name(list.get(), X509_get_subject_name(issuer.certificate.get()));
  // Both times count from now: `age` 7200 with `validFor` -3600 gives a list issued two hours ago
  // that ran out one hour ago.
  const Kept<ASN1_TIME> begin(ASN1_TIME_adj(nullptr, std::time(nullptr), 0, -age), ASN1_TIME_free);
  const Kept<ASN1_TIME> end(ASN1_TIME_adj(nullptr, std::time(nullptr), 0, validFor),
                            ASN1_TIME_free);
  X509_CRL_set1_lastUpdate(list.get(), begin.get());
  X509_CRL_set1_nextUpdate(list.get(), end.get());
  for (const long number : revoked) {
    X509_REVOKED* entry = X509_REVOKED_new();
    const Kept<ASN1_INTEGER> serialNumber(ASN1_INTEGER_new(), ASN1_INTEGER_free);
    ASN1_INTEGER_set(serialNumber.get(), number);
    X509_REVOKED_set_serialNumber(entry, serialNumber.get());
    X509_REVOKED_set_revocationDate(entry, begin.get());
    // The list takes over the entry itself, whereas the number and the date were copied into it.
    // So `begin` can serve every entry, and `entry` isn't freed here.
    X509_CRL_add0_revoked(list.get(), entry);
  }
  X509_CRL_sort(list.get());
  if (scope != nullptr) {
    X509_EXTENSION* extension =
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_issuing_distribution_point, scope);
    X509_CRL_add_ext(list.get(), extension, -1);
    X509_EXTENSION_free(extension);
  }
  X509_CRL_sign(list.get(), issuer.key.get(), EVP_sha256());
  unsigned char* data = nullptr;
  // Given a null pointer, OpenSSL allocates the buffer, which must go back through OPENSSL_free.
  const int length = i2d_X509_CRL(list.get(), &data);
  std::string der(reinterpret_cast<char*>(data), length);
  OPENSSL_free(data);
  return der;
}

}  // namespace certificates
