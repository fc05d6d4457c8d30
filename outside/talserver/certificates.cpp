/*
 * Draws the certificates and revocation lists of the secure servers and writes them below one
 * folder. The constructor of Certificates makes three authorities and an empty list;
 * MakeCertificates then has it issue, for each secure server, one sound certificate and one for
 * each flaw. Begun fills in a certificate, Extend adds to it, and the signature comes last,
 * because it covers everything before it. Check and Save turn failures into std::runtime_error.
 */
#include "outside/talserver/certificates.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>
#include <openssl/x509v3.h>

#include <functional>
#include <memory>
#include <stdexcept>

#include "Dev/Foun/whole_file.h"
#include "outside/talserver/servers.h"

namespace fs = ghc::filesystem;

namespace {

constexpr long kDay = 24 * 60 * 60;

template <auto free>
struct FreeBy {
  template <class T>
  void operator()(T* object) const {
    free(object);
  }
};
using Key = std::unique_ptr<EVP_PKEY, FreeBy<EVP_PKEY_free>>;
using Certificate = std::unique_ptr<X509, FreeBy<X509_free>>;
using List = std::unique_ptr<X509_CRL, FreeBy<X509_CRL_free>>;
using Time = std::unique_ptr<ASN1_TIME, FreeBy<ASN1_TIME_free>>;

void Check(bool done) {
  if (!done) throw std::runtime_error(ERR_error_string(ERR_get_error(), nullptr));
}
template <class T>
T Checked(T object) {
  Check(object != nullptr);
  return object;
}

// What OpenSSL writes.
std::string Written(const std::function<int(BIO*)>& write) {
  const std::unique_ptr<BIO, FreeBy<BIO_free>> memory(Checked(BIO_new(BIO_s_mem())));
  Check(write(memory.get()) == 1);
  char* text = nullptr;
  const long length = BIO_get_mem_data(memory.get(), &text);
  // The text belongs to the BIO and goes with it, so it is copied here, by length, since DER may
  // hold zero bytes.
  return std::string(text, static_cast<size_t>(length));
}

void Save(const fs::path& file, const std::string& content, unsigned mode = 0644) {
  fs::create_directories(file.parent_path());
  if (!ReplaceFile(file, content, mode)) throw std::runtime_error("cannot write " + file.string());
}
void Save(const fs::path& file, const Certificate& certificate) {
  Save(file, Written([&](BIO* out) { return PEM_write_bio_X509(out, certificate.get()); }));
}

struct Authority {
  Key key;
  Certificate certificate;
};

// The context gives OpenSSL both certificates: `hash` is computed from the key of `certificate`,
// while `keyid:always` is taken from `issuer`. So `certificate` needs its key before this.
void Extend(X509* certificate, X509* issuer, int kind, const std::string& value) {
  X509V3_CTX context;
  X509V3_set_ctx(&context, issuer, certificate, nullptr, nullptr, 0);
  const std::unique_ptr<X509_EXTENSION, FreeBy<X509_EXTENSION_free>> extension(
      Checked(X509V3_EXT_conf_nid(nullptr, &context, kind, value.c_str())));
  Check(X509_add_ext(certificate, extension.get(), -1) == 1);
}

// For `name`, which may hold a zero byte. Without an issuer it is to sign itself.
Certificate Begun(const std::string& name, long number, EVP_PKEY* key, const Authority* issuer) {
  Certificate certificate(Checked(X509_new()));
  X509* const made = certificate.get();
  X509_set_version(made, X509_VERSION_3);
  ASN1_INTEGER_set(X509_get_serialNumber(made), number);
  X509_gmtime_adj(X509_getm_notBefore(made), -365 * kDay);  // the clock may also be moved back
  X509_gmtime_adj(X509_getm_notAfter(made), 3650 * kDay);
  Check(X509_set_pubkey(made, key) == 1);
  // The size is passed explicitly, as -1 would end the name at its first zero byte.
  Check(X509_NAME_add_entry_by_NID(X509_get_subject_name(made), NID_commonName, MBSTRING_UTF8,
                                   reinterpret_cast<const unsigned char*>(name.data()),
                                   static_cast<int>(name.size()), -1, 0) == 1);
  // A self-signed certificate copies its own subject, which must therefore be set by now.
  Check(X509_set_issuer_name(
            made, X509_get_subject_name(issuer ? issuer->certificate.get() : made)) == 1);
  return certificate;
}

// Each authority has the number 1; they differ by name. The subject key identifier must be there
// before Issue uses this certificate, whose identifier goes into those it signs.
Authority NewAuthority(const std::string& name) {
  Authority authority{Key(Checked(EVP_RSA_gen(2048))), nullptr};
  authority.certificate = Begun(name, 1, authority.key.get(), nullptr);
  X509* const made = authority.certificate.get();
  Extend(made, made, NID_basic_constraints, "critical,CA:TRUE");
  Extend(made, made, NID_key_usage, "critical,keyCertSign,cRLSign");
  Extend(made, made, NID_subject_key_identifier, "hash");
  Check(X509_sign(made, authority.key.get(), EVP_sha256()) > 0);
  return authority;
}

Certificate Issue(const Authority& issuer, const std::string& name, long number, const Key& key,
                  const std::string& list) {
  Certificate certificate = Begun(name, number, key.get(), &issuer);
  X509* const made = certificate.get();
  Extend(made, issuer.certificate.get(), NID_basic_constraints, "critical,CA:FALSE");
  Extend(made, issuer.certificate.get(), NID_ext_key_usage, "serverAuth");
  Extend(made, issuer.certificate.get(), NID_authority_key_identifier, "keyid:always");
  Extend(made, issuer.certificate.get(), NID_crl_distribution_points,
         "URI:http://files.orvenda.example/crl/" + list);
  Check(X509_sign(made, issuer.key.get(), EVP_sha256()) > 0);
  return certificate;
}

// In the name of `issuer`. The number is that of the certificate in it; 0: it is empty.
List RevocationList(const Authority& issuer, const Authority& signer, long revoked,
                    bool isExpired) {
  List list(Checked(X509_CRL_new()));
  // An expired list was good for 30 days in 2001. Another one began a year ago and lasts 4015
  // days, so 3650 days remain, as with the certificates.
  const time_t begin = isExpired ? 1'000'000'000 : time(nullptr) - 365 * kDay;
  const Time from(Checked(ASN1_TIME_set(nullptr, begin)));
  const Time until(Checked(ASN1_TIME_set(nullptr, begin + (isExpired ? 30 : 4015) * kDay)));
  X509_CRL_set_version(list.get(), X509_CRL_VERSION_2);
  X509_CRL_set_issuer_name(list.get(), X509_get_subject_name(issuer.certificate.get()));
  X509_CRL_set1_lastUpdate(list.get(), from.get());
  X509_CRL_set1_nextUpdate(list.get(), until.get());
  if (revoked != 0) {
    X509_REVOKED* const entry = Checked(X509_REVOKED_new());
    const std::unique_ptr<ASN1_INTEGER, FreeBy<ASN1_INTEGER_free>> number(
        Checked(ASN1_INTEGER_new()));
    ASN1_INTEGER_set(number.get(), revoked);
    X509_REVOKED_set_serialNumber(entry, number.get());
    X509_REVOKED_set_revocationDate(entry, from.get());
    // From here the list owns the entry, which is why that is a bare pointer; the number was
    // copied and is freed here.
    Check(X509_CRL_add0_revoked(list.get(), entry) == 1);
  }
  // Where `signer` is not `issuer`, the list names one authority but its signature does not fit
  // that one's key.
  Check(X509_CRL_sign(list.get(), signer.key.get(), EVP_sha256()) > 0);
  return list;
}

std::string Der(const List& list) {
  return Written([&](BIO* out) { return i2d_X509_CRL_bio(out, list.get()); });
}

class Certificates {
 public:
  explicit Certificates(const fs::path& folder) : folder_(folder) {
    // After the three rounds authority_ is CA 3, which signs, and other_ is CA 2. The key of CA 1
    // is gone, but its certificate stays in `ca`.
    for (int i : {1, 2, 3}) {
      other_ = std::move(authority_);
      authority_ = NewAuthority("Orvenda CA " + std::to_string(i));
      Save(folder_ / "ca" / ("orvenda-ca-" + std::to_string(i) + ".crt"), authority_.certificate);
    }
    Save(folder_ / "server.key", Written([&](BIO* out) {
           return PEM_write_bio_PrivateKey(out, key_.get(), nullptr, nullptr, 0, nullptr, nullptr);
         }),
         0600);
    Save(folder_ / "crl/orvenda.crl", Der(RevocationList(authority_, authority_, 0, false)));
  }

  void Make(const std::string& host) {
    Save(folder_ / (host + ".pem"), Issue(authority_, host, ++number_, key_, "orvenda.crl"));
  }

  void MakeFlawed(const std::string& host, const std::string& list, const std::string& flaw) {
    // `longer` and `nul` both begin with the host. The literal has 13 characters with its leading
    // zero byte, and needs the length, or the string would be empty.
    const std::string name = flaw == "longer" ? host + ".example.net"
                             : flaw == "nul"  ? host + std::string("\0.example.net", 13)
                                              : host;
    Save(folder_ / (host + "." + flaw + ".pem"),
         Issue(flaw == "foreign" ? foreign_ : authority_, name, ++number_, key_, list));
    if (flaw == "nocrl") return;

    // number_ is still that of the certificate just issued, so this has to follow Issue.
    const List revocations = RevocationList(authority_, flaw == "unsigned" ? other_ : authority_,
                                            flaw == "revoked" ? number_ : 0, flaw == "expired");
    Save(folder_ / "crl" / list, flaw == "pem" ? Written([&](BIO* out) {
           return PEM_write_bio_X509_CRL(out, revocations.get());
         })
                                               : Der(revocations));
  }

 private:
  const fs::path folder_;
  const Key key_{Checked(EVP_RSA_gen(2048))};
  // Not saved in `ca`, so nothing there vouches for what it signs.
  const Authority foreign_ = NewAuthority("Foreign CA");
  Authority authority_, other_;
  // Raised before each use: the first certificate gets 101. It is never 0 there, which
  // RevocationList takes for an empty list.
  long number_ = 100;
};

}  // namespace

void MakeCertificates(const fs::path& folder) {
  Certificates certificates(folder);
  for (const ServerName& server : kServers) {
    if (!server.isSecure) continue;
    certificates.Make(server.host);
    // Each flaw has a list of its own, so that a broken one does not touch the server's other
    // certificates.
    for (const std::string flaw : kCertificateFlaws)
      certificates.MakeFlawed(server.host, ShortName(server) + "-" + flaw + ".crl", flaw);
  }
}
