#include "Dev/BL/TELEMETRY/report_poster.h"

#include "Dev/BL/SRVCOMM/address_override.h"
#include "Dev/BL/SRVCOMM/http_request.h"
#include "Dev/BL/SRVCOMM/http_response.h"
#include "Dev/BL/SRVCOMM/report_client.h"
#include "Dev/BL/SRVCOMM/uri_parser.h"
#include "Dev/BL/TELEMETRY/product_files.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/whole_file.h"

namespace {

constexpr wchar_t kModule[] = L"TELEMETRY";
constexpr wchar_t PROGRAM_DATA_SERVER_ADDRESS[] = L"/FITAddress";
constexpr size_t kLongestAddress = 512;
constexpr int kPort = 443;  // whatever the address says

std::string _GetServerAddressFromFile() {
  const std::string address = ReadWholeFile(ProductFile(PROGRAM_DATA_SERVER_ADDRESS))
                                  .value_or("")
                                  .substr(0, kLongestAddress);
  return MayReplaceAddress(address, "ReportOverrides") ? address
                                                       : InstallationText("ReportUrl").value_or("");
}

// What follows the address's path, by type.
constexpr const char* kSubAddresses[] = {"?type=feedback",
                                         "?type=bug",
                                         "?type=crash_new",
                                         "?type=hwinfo",
                                         "?type=smart_new",
                                         "?type=uninstall",
                                         "/la/Orvenda%20Talveron%20(Windows)/1/0",
                                         "?type=telemetry"};

bool Contains(const std::string& text, const char* word) { return text.find(word) != text.npos; }

}  // namespace

bool ReportPoster::SendReport(const std::string& body, FIT_REPORT_TYPE type) {
  return AtBoundary(kModule, __func__, false, [&] { return _SendReportImp(body, type); });
}

bool ReportPoster::_SendReportImp(const std::string& body, FIT_REPORT_TYPE type) const {
  const auto failed = [](const wchar_t* reason) {
    TP_LOG_AS("_SendReportImp", kModule, Failure, reason);
    return false;
  };
  UriParser server;
  if (!server.Parse(_GetServerAddressFromFile())) return failed(L"Invalid URL");

  telemetry::OpenSSLMgr client(platform_, stop_);
  if (!client.Connect(server.Host(), kPort))
    return failed(L"SSL Connection Error, policy check failed");
  if (!client.Verify_Certificate(server.Host())) return false;  // the client has logged why

  const std::string path = server.Path() + kSubAddresses[type];
  if (!client.Send(PostRequest(server.Host(), path, "application/json", body)))
    return failed(L"Failed to send data");
  std::string response;
  // A server that closes without a word has accepted nothing.
  if (!client.Recv(response) || response.empty()) return failed(L"Failed to recv data");

  const auto answer = ExtractBodyFromResponse(response);
  if (!answer) failed(L"Has no body data on response");
  if (type != kCrash) return true;
  if (answer && Contains(*answer, "Status") && Contains(*answer, "true")) return true;
  return failed(L"Server response the error");
}
