#include "Dev/BL/SRVCOMM/revocation.h"

#include <algorithm>
#include <ctime>
#include <string_view>

#include "Dev/BL/SRVCOMM/fetch_file.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/whole_file.h"
#include "mac/clock.h"

using OSAL::SystemUtilsImplMac;

namespace {

constexpr std::string_view kFileEnd = ".crl";
constexpr uintmax_t kLargestList = 16 << 20;  // bytes

// What files' names consist of. All other signs are odd.
constexpr char kUsual[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789.-_";

// The file for the list at this address, which a server has named: "orvenda.crl". Empty for an
// address that isn't of the web, and for one that names no file.
std::string FileNameFor(const std::string& url) {
  const std::string lower = tp_strutils::LowerCase(url);
  if (lower.rfind("http://", 0) != 0 && lower.rfind("https://", 0) != 0) return "";
  if (std::any_of(url.begin(), url.end(), [](char c) { return c <= ' ' || c > '~'; })) return "";

  std::string name = url.substr(url.rfind('/') + 1);
  if (name.empty()) return "";
  for (size_t odd = 0; (odd = name.find_first_not_of(kUsual, odd)) != name.npos;) name[odd] = '_';
  const size_t end = name.rfind(kFileEnd);
  if (end == name.npos || end + kFileEnd.size() != name.size()) name += kFileEnd;
  return name;
}

bool IsInDate(const X509_CRL& list) {
  std::time_t now = std::chrono::system_clock::to_time_t(mac::Now());
  const ASN1_TIME* next = X509_CRL_get0_nextUpdate(&list);
  return next != nullptr && X509_cmp_time(next, &now) > 0;
}

bool IsLater(const X509_CRL& list, const X509_CRL& than) {
  return ASN1_TIME_compare(X509_CRL_get0_lastUpdate(&list), X509_CRL_get0_lastUpdate(&than)) > 0;
}

}  // namespace

RevocationCheck::RevocationCheck(const TlsUse& use, const ICPLManager* platform,
                                 const Waiting& waiting, X509& server, X509& issuer)
    : use_(use), platform_(platform), waiting_(waiting), server_(server), issuer_(issuer) {}

int RevocationCheck::Run() const {
  const std::vector<Source> sources = Sources();
  if (sources.empty() && X509_get_ext_by_NID(&server_, NID_crl_distribution_points, -1) >= 0) {
    use_.Log("_CheckRevocation", "Failed to get crl information");
    return eSSL_ERR_CRL;
  }
  for (const Source& source : sources) {
    const RevocationList list = ListOf(source);
    if (!list) return eSSL_ERR_CRL;
    if (VerdictOf(*list) != X509_V_OK) return eSSL_ERR_REVOKED;
  }
  return eSSL_OK;
}

// Lists with odd names count only where there are no others: they may be for a company's own
// network.
std::vector<RevocationCheck::Source> RevocationCheck::Sources() const {
  std::vector<Source> sources, odd;
  const DistributionPoints points(static_cast<CRL_DIST_POINTS*>(
      X509_get_ext_d2i(&server_, NID_crl_distribution_points, nullptr, nullptr)));
  const std::string folder = tp_strutils::WideToUTF8(SystemUtilsImplMac::GetSVCRunningDir());
  for (int i = 0; i < sk_DIST_POINT_num(points.get()); ++i) {
    const DIST_POINT_NAME* point = sk_DIST_POINT_value(points.get(), i)->distpoint;
    if (point == nullptr || point->type != 0) continue;  // relative to the issuer: no address
    for (int j = 0; j < sk_GENERAL_NAME_num(point->name.fullname); ++j) {
      const GENERAL_NAME* name = sk_GENERAL_NAME_value(point->name.fullname, j);
      if (name->type != GEN_URI) continue;
      const ASN1_IA5STRING* text = name->d.uniformResourceIdentifier;
      const std::string url(reinterpret_cast<const char*>(ASN1_STRING_get0_data(text)),
                            static_cast<size_t>(ASN1_STRING_length(text)));
      const std::string file = FileNameFor(url);
      const bool isOdd = url.find_first_not_of(kUsual, url.rfind('/') + 1) != url.npos;
      if (!file.empty()) (isOdd ? odd : sources).push_back({url, folder + file});
    }
  }
  return sources.empty() ? odd : sources;
}

// Of the kept list and a fetched one the later issue holds, even if it has run out.
RevocationList RevocationCheck::ListOf(const Source& source) const {
  RevocationList kept = Kept(source.file);
  if (kept && IsInDate(*kept)) return kept;

  // The old file stays until the new list has proved to be good.
  Replacement file(source.file);
  if (!file || !_DownloadCertRevocationList(source.url, file.path())) {
    use_.Log("_CheckRevocation", "Failed to download cert revocation list, URL: " + source.url);
    return nullptr;
  }
  RevocationList fetched = _GetCrlObj(file.path());
  if (!fetched) {
    use_.Log("_IsRevoked", "Failed to get crl information");
    return nullptr;
  }
  if (kept && IsLater(*kept, *fetched)) return kept;
  file.Finish();
  return fetched;
}

RevocationList RevocationCheck::Kept(const std::string& file) const {
  std::error_code ignored;
  if (ghc::filesystem::exists(file, ignored)) return _GetCrlObj(file);
  if (use_.briefRecords)
    TP_LOG_AS("_CheckCrlValidation", use_.module, Info, L"CRL file is not exists: " << file);
  else
    use_.Log("_CheckCrlValidation", "Failed to open the crl file, path: " + file);
  return nullptr;
}

// The list in this file. None unless it is one that tells of the server's certificate.
RevocationList RevocationCheck::_GetCrlObj(const std::string& file) const {
  std::error_code failed;
  const bool tooLarge = ghc::filesystem::file_size(file, failed) > kLargestList;
  const auto bytes = tooLarge ? std::nullopt : ReadWholeFile(file);
  if (!bytes) {
    use_.Log("_GetCrlObj", "Failed to read CRL, path: " + file);
    return nullptr;
  }
  const auto* data = reinterpret_cast<const unsigned char*>(bytes->data());
  RevocationList list(d2i_X509_CRL(nullptr, &data, static_cast<long>(bytes->size())));
  const long verdict = list ? VerdictOf(*list) : X509_V_ERR_UNSPECIFIED;
  if (verdict == X509_V_OK || verdict == X509_V_ERR_CERT_REVOKED) return list;
  use_.Log("_CheckCrlValidation", "CRL is not valid, path: " + file);
  return nullptr;
}

// What the list says of the server's certificate, whatever the date: X509_V_OK,
// X509_V_ERR_CERT_REVOKED, or why it says nothing. Its issuer must have signed it, and it may be
// for other certificates only.
long RevocationCheck::VerdictOf(X509_CRL& list) const {
  const CertificateStore store(X509_STORE_new());
  const CertificateCheck check(X509_STORE_CTX_new());
  if (!store || !check || X509_STORE_add_cert(store.get(), &issuer_) != 1 ||
      X509_STORE_add_crl(store.get(), &list) != 1 ||
      X509_STORE_CTX_init(check.get(), store.get(), &server_, nullptr) != 1)
    return X509_V_ERR_OUT_OF_MEM;
  X509_STORE_CTX_set_flags(
      check.get(), X509_V_FLAG_CRL_CHECK | X509_V_FLAG_PARTIAL_CHAIN | X509_V_FLAG_NO_CHECK_TIME);
  X509_verify_cert(check.get());
  return X509_STORE_CTX_get_error(check.get());
}

bool RevocationCheck::_DownloadCertRevocationList(const std::string& url,
                                                  const std::string& file) const {
  const char* failure = FetchFile(platform_, url, file, kLargestList, waiting_);
  if (failure != nullptr) use_.Log(__func__, failure);
  return failure == nullptr;
}
