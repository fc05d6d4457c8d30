/*
 * Finds the CA file under which a server's certificate verifies, judges that certificate, and then
 * carries one request and one answer. The constructor gathers the CA files; Connect looks up the
 * host and makes a TlsConnection with one file after another until a handshake succeeds.
 * Verify_Certificate reads its verdict from that connection's session, so it comes after Connect
 * and before Send and Recv. They all draw on waiting_, whose time starts to run in the
 * constructor. A refusal or a failed transfer drops connection_, and later transfers fail until
 * Connect is called again.
 */
#include "Dev/BL/SRVCOMM/tls_client.h"

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <string_view>
#include <utility>

#include "Dev/BL/SRVCOMM/revocation.h"
#include "Dev/BL/SRVCOMM/tls_connection.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "mac/network.h"

using OSAL::SystemUtilsImplMac;
namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kSettings[] = L"SOFTWARE\\Orvenda Talveron";
constexpr std::string_view kCaFileEnd = ".crt";

// The length is checked first, since the subtraction would wrap around for a shorter name. For
// "root.crt" the comparison starts at 4; "root.CRT" is not taken, as case counts.
bool IsCaFile(const fs::path& file) {
  const std::string name = file.filename().string();
  return name.size() >= kCaFileEnd.size() &&
         name.compare(name.size() - kCaFileEnd.size(), name.npos, kCaFileEnd) == 0;
}

std::string Verdict(long verified) {
  return "[" + std::to_string(verified) + "] " + X509_verify_cert_error_string(verified);
}

// Empty without one.
std::string CommonNameOf(const X509& certificate) {
  const X509_NAME* subject = X509_get_subject_name(&certificate);
  const int at = X509_NAME_get_index_by_NID(subject, NID_commonName, -1);
  if (at < 0) return "";
  const ASN1_STRING* text = X509_NAME_ENTRY_get_data(X509_NAME_get_entry(subject, at));
  // As a whole: a zero byte in it belongs to the name.
  return std::string(reinterpret_cast<const char*>(ASN1_STRING_get0_data(text)),
                     static_cast<size_t>(ASN1_STRING_length(text)));
}

}  // namespace

void TlsUse::Log(const char* function, const std::string& text, const std::string& details) const {
  TP_LOG_AS(function, module, Failure, text << (briefRecords ? "" : details));
}

TlsClient::TlsClient(TlsUse use, const ICPLManager* platform)
    : use_(std::move(use)), platform_(platform), waiting_(use_.limits.whole, use_.stop) {
  // A folder that can't be read doesn't stop the making of the client. Without a single file
  // Connect answers eSSL_ERR_CERTIFICATE.
  try {
    const fs::path folder =
        SystemUtilsImplMac::MakeNativePath(SystemUtilsImplMac::GetCurrentExeDir());
    for (const auto& file : fs::directory_iterator(folder))
      if (IsCaFile(file)) caFiles_.push_back(file.path().string());
  } catch (const fs::filesystem_error& e) {
    use_.Log("OpenSSLMgr", "Failed to get Talveron path",
             " with error: " + std::to_string(e.code().value()));
  }
  // The stored index outlives the process, and a folder is read in no certain order. Sorted, the
  // same files keep the same index from one run to the next.
  std::sort(caFiles_.begin(), caFiles_.end());
}

// Stands here because unique_ptr needs the whole TlsConnection to delete it, and the header only
// declares it.
TlsClient::~TlsClient() = default;

int TlsClient::Connect(const std::string& host, int port) {
  return AtBoundary(use_.module, __func__, int{eSSL_ERR_INTERNAL}, [&]() -> int {
    Release();
    if (caFiles_.empty()) return eSSL_ERR_CERTIFICATE;
    // Lookup and first attempt share this time: ten seconds by default, or four when only four are
    // left of the whole.
    const Waiting waiting = waiting_.AtMost(use_.limits.connecting);
    const auto address = mac::ResolveHost(host, static_cast<uint16_t>(port),
                                          [&] { return waiting.Left().count() > 0; });
    if (!address) {
      use_.Log("_ConnectImp", "Failed to get ip address by host name");
      return eSSL_ERR_HOST_LOOKUP;
    }
    return TryCaFiles(*address, host, waiting);
  });
}

// The one that last worked comes first. A failed connection is what is told of several failures.
int TlsClient::TryCaFiles(const sockaddr_in& address, const std::string& host, Waiting waiting) {
  std::vector<size_t> order(caFiles_.size());
  std::iota(order.begin(), order.end(), 0);
  const size_t preferred = _GetCertIndex();
  // Moves the preferred file to the front and keeps the others in order: with four files and 2
  // preferred, 0 1 2 3 becomes 2 0 1 3. A stored index beyond the files, SIZE_MAX among them,
  // changes nothing.
  if (preferred < order.size())
    std::rotate(order.begin(), order.begin() + preferred, order.begin() + preferred + 1);

  int result = eSSL_ERR_HOST_LOOKUP;
  for (const size_t index : order) {
    try {
      connection_ = std::make_unique<TlsConnection>(address, host, caFiles_[index], waiting);
      if (index != preferred) _SetCertIndex(index);
      return eSSL_OK;
    } catch (const NoConnection& failure) {
      LogFailure(failure);
      // Once it is eSSL_ERR_CONNECTION it stays; otherwise the latest failure counts. Certificate,
      // connection, certificate gives connection.
      if (result != eSSL_ERR_CONNECTION) result = failure.result;
      if (failure.final) break;
      waiting = waiting_.AtMost(use_.limits.connecting);  // the server has answered
    }
  }
  return result;
}

void TlsClient::LogFailure(const NoConnection& failure) const {
  std::string text = failure.reason;
  if (failure.verified)
    text += use_.briefRecords ? " [" + std::to_string(*failure.verified) + "]"
                              : ": " + Verdict(*failure.verified);
  use_.Log("_ConnectImp", text);
}

// A number beyond all files when none has worked yet.
size_t TlsClient::_GetCertIndex() const {
  unsigned long index = 0;
  if (SystemUtilsImplMac::GetRegistryAppDataValue(kSettings, use_.policy, index)) return index;
  TP_LOG(use_.module, Progress, L"Policy is empty");
  return SIZE_MAX;
}

void TlsClient::_SetCertIndex(unsigned long index) const {
  if (!SystemUtilsImplMac::SetRegistryAppDataValue(kSettings, use_.policy, index))
    use_.Log(__func__, "Failed to policy to registry");
}

int TlsClient::Verify_Certificate(const std::string& host) {
  const int result =
      AtBoundary(use_.module, __func__, int{eSSL_ERR_CRL}, [&] { return Judge(host); });
  if (result != eSSL_OK) Release();
  return result;
}

int TlsClient::Judge(const std::string& host) const {
  const auto refused = [&](int result, const char* text, const std::string& details = "") {
    use_.Log("Verify_Certificate", text, details);
    return result;
  };
  if (!connection_) return eSSL_ERR_INTERNAL;
  SSL* session = connection_->session();
  const long verified = SSL_get_verify_result(session);
  if (verified != X509_V_OK)
    return refused(GetNetworkErrTypeByX509(verified), "server certificate is not verified",
                   ": " + Verdict(verified));
  // OpenSSL also reports X509_V_OK when no certificate came, so an empty chain has to be caught
  // here. The chain belongs to the session, and the references below hold as long as connection_
  // does.
  const STACK_OF(X509)* chain = SSL_get0_verified_chain(session);
  if (sk_X509_num(chain) < 1) return refused(eSSL_ERR_INTERNAL, "Failed to get certification info");
  X509& server = *sk_X509_value(chain, 0);
  if (CommonNameOf(server) != host)
    return refused(eSSL_ERR_CERTIFICATE, "not eq certificate common name");
  if (!use_.checksRevocation) return eSSL_OK;

  // A certificate that is trusted by itself is its own issuer.
  X509& issuer = *sk_X509_value(chain, sk_X509_num(chain) > 1 ? 1 : 0);
  const int result = RevocationCheck(use_, platform_, waiting_, server, issuer).Run();
  if (result == eSSL_OK) return result;
  return refused(result, "Revoked cert or internal error", ", ret: " + std::to_string(result));
}

bool TlsClient::Send(const std::string& data) {
  if (connection_ && connection_->Write(data, waiting_)) return true;
  use_.Log(__func__, "Failed to send the data");
  Release();
  return false;
}

bool TlsClient::Recv(std::string& answer) {
  // Gathered apart, so that an answer cut short never reaches the caller's string.
  std::string data;
  if (AtBoundary(use_.module, __func__, false, [&] { return ReadToTheEnd(data); })) {
    answer = std::move(data);
    return true;
  }
  use_.Log(__func__, "Failed to receive the data");
  Release();
  return false;
}

bool TlsClient::ReadToTheEnd(std::string& data) {
  // The size is checked before a read, so a last piece may go beyond the limit; the loop then ends
  // and the answer is refused. Only TheEnd makes it whole.
  while (connection_ && data.size() <= use_.limits.answer && waiting_.Left().count() > 0) {
    const TlsConnection::Came came = connection_->Read(data, waiting_, use_.limits.silence);
    if (came != TlsConnection::Came::Something) return came == TlsConnection::Came::TheEnd;
  }
  return false;
}

void TlsClient::Release() { connection_.reset(); }

eOpenSSL_NETWORK_ERR_TYPE TlsClient::GetNetworkErrTypeByX509(long result) {
  switch (result) {
    case X509_V_ERR_PROXY_PATH_LENGTH_EXCEEDED:
    case X509_V_ERR_PROXY_CERTIFICATES_NOT_ALLOWED:
    case X509_V_ERR_PROXY_SUBJECT_NAME_VIOLATION:
      return eSSL_ERR_CONNECTION;
    // X509_V_OK lands here too: a handshake that failed without a verdict counts as a certificate
    // failure.
    default:
      return eSSL_ERR_CERTIFICATE;
  }
}
