#include "Dev/BL/SRVCOMM/fetch_file.h"

#include "Dev/CPL/system.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/texts.h"

using OSAL::SystemUtilsImplMac;
using tp_strutils::UTF8ToWide;

const char* FetchFile(const ICPLManager* platform, const std::string& url, const std::string& path,
                      uint64_t mostBytes, const Waiting& waiting) {
  const auto system = platform != nullptr ? Make<ICPLSystem>(*platform) : nullptr;
  if (!system) return "Failed to create CPL object";
  CPLProcessInfo fetcher;
  fetcher.program = SystemUtilsImplMac::GetCurrentExeDir() + L"/filefetcher";
  fetcher.argumentList = {UTF8ToWide(url), UTF8ToWide(path),
                          std::to_wstring(SystemUtilsImplMac::GetCurrentProcessID())};
  fetcher.waitSeconds = std::chrono::ceil<std::chrono::seconds>(waiting.Left()).count();
  fetcher.stop = waiting.stop();
  fetcher.written = UTF8ToWide(path);
  fetcher.mostWritten = mostBytes;
  const bool fetched = fetcher.waitSeconds > 0 && system->ExecuteProcessAsUser(fetcher);
  return fetched ? nullptr : "Failed to execute process";
}
