#include "Dev/BL/SRVCOMM/communicator.h"

#include <cerrno>
#include <fstream>

#include "Dev/BL/SRVCOMM/address_override.h"
#include "Dev/BL/SRVCOMM/http_request.h"
#include "Dev/BL/SRVCOMM/http_response.h"
#include "Dev/BL/SRVCOMM/message_cipher.h"
#include "Dev/BL/SRVCOMM/server_client.h"
#include "Dev/BL/SRVCOMM/uri_parser.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/user_data.h"

using OSAL::SystemUtilsImplMac;

namespace {

constexpr wchar_t kModule[] = L"SRVCOMM";
constexpr size_t kLongestAddress = 511;
constexpr char kDefaultPort[] = "443";
constexpr char kContentType[] = "application/x-www-form-urlencoded";

// What the user's file names; empty without one.
std::string AddressInFile() {
  if (SystemUtilsImplMac::GetCommonAppStorageDir().empty()) return "";
  const std::string path = UserDataFolder() / "ServerAddress";
  std::ifstream file(path, std::ios::binary);
  if (!file) {
    TP_LOG_AS("_GetServerAddressFromFile", kModule, Failure,
              L"Failed to open the path, path: " << path << L", error: " << errno);
    return "";
  }
  char text[kLongestAddress + 1] = {};
  file.read(text, kLongestAddress);
  return text;
}

eNETWORK_State MakeNetworkErrStateBySSL(int result) {
  switch (result) {
    case eSSL_ERR_HOST_LOOKUP:
      return eNET_ERR_HOST_LOOKUP;
    case eSSL_ERR_REVOKED:
    case eSSL_ERR_CERTIFICATE:
      return eNET_ERR_CERTIFICATE;
    default:
      return eNET_ERR_CONNECTION;
  }
}

}  // namespace

Communicator::Communicator() : serverUrl_(_GetServerAddressFromFile()) {}

std::string Communicator::_GetServerAddressFromFile() {
  const std::string address = AtBoundary(kModule, __func__, std::string(), AddressInFile);
  overridden_ = !address.empty() && MayReplaceAddress(address, "PolicyOverrides");
  return overridden_ ? address : InstallationText("PolicyUrl").value_or("");
}

bool Communicator::RequestAndResponse(const char* request, char** reply, const Waiting& waiting) {
  return AtBoundary(kModule, __func__, false, [&] {
    encodedRequest_.clear();
    encodedResponse_.clear();
    return Encode(request) && Exchange(waiting) && Decode(reply);
  });
}

// What can't be encrypted isn't sent: the server would take an empty request for a good one.
bool Communicator::Encode(const std::string& request) {
  try {
    encodedRequest_ = AES256AndBase64Encode(request);
    return true;
  } catch (const SRVCOMMLExcept& e) {
    TP_LOG_AS("RequestAndResponse", kModule, Failure, L"Encryption error " << e.code);
    return false;
  }
}

bool Communicator::Exchange(const Waiting& waiting) {
  UriParser server;
  if (!server.Parse(serverUrl_)) return false;
  if (server.Scheme() != "https") {
    TP_LOG_AS("RequestAndResponse", kModule, Failure, L"Does not support http protocol");
    return false;
  }
  const std::string port = server.Port().empty() ? kDefaultPort : server.Port();
  return _RequestAndResponseWithSSL(server.Host(), server.Path(), std::stoi(port), waiting);
}

bool Communicator::_RequestAndResponseWithSSL(const std::string& host, const std::string& path,
                                              int port, const Waiting& waiting) {
  OpenSSLMgr client(overridden_, platform_, waiting);
  int result = client.Connect(host, port);
  if (result != eSSL_OK) {
    TP_LOG(kModule, Failure, L"SSL Connection Error, policy check Fail");
    return Failed(MakeNetworkErrStateBySSL(result));
  }
  result = client.Verify_Certificate(host);
  if (result != eSSL_OK) {
    TP_LOG(kModule, Failure, L"SSL Verify Certificate Error, policy check Fail");
    return Failed(MakeNetworkErrStateBySSL(result));
  }

  std::string response;
  if (!client.Send(PostRequest(host, path, kContentType, encodedRequest_)) ||
      !client.Recv(response) || response.empty())
    return Failed(eNET_ERR_CONNECTION);

  const auto body = ExtractBodyFromResponse(response);
  if (!body)
    TP_LOG_AS("_ExtractBodyFromResponse", kModule, Failure, L"Has no body data on response");
  httpStatus_ = ExtractHttpStatusCodeFromResponse(response);
  if (httpStatus_ != 200) {
    TP_LOG(kModule, Failure,
           L"Server Communication Error: " << HttpStatus::GetReasonPhraseW(httpStatus_) << L" ("
                                           << httpStatus_ << L")");
    return Failed(eNET_ERR_HTTP);
  }
  encodedResponse_ = body.value_or("");
  return true;
}

bool Communicator::Decode(char** reply) {
  try {
    *reply = (encodedResponse_.empty() ? std::make_unique<char[]>(1)
                                       : AES256AndBase64Decode(encodedResponse_))
                 .release();
    return true;
  } catch (const SRVCOMMLExcept& e) {
    TP_LOG_AS("RequestAndResponse", kModule, Failure, L"Decryption error " << e.code);
    return Failed(eNET_ERR_HTTP);
  }
}

// The answer of a failed step.
bool Communicator::Failed(eNETWORK_State state) {
  networkState_ = state;
  return false;
}
