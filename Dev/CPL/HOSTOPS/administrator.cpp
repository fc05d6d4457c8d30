#include "Dev/CPL/HOSTOPS/administrator.h"

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"

using OSAL::SystemUtilsImplMac;

namespace {

std::string PromptOf(const PrivilegedStep& step) {
  const auto text = step.prompts.find(GetTalLang());
  return tp_strutils::WideToMB(text == step.prompts.end() ? step.otherPrompt : text->second) + "\n";
}

std::string Icon() {
  return tp_strutils::WideToMB(SystemUtilsImplMac::GetCommonAppStorageDir()) +
         "/Orvenda/Orvenda Talveron/OrvendaTalveron.app/Contents/Resources/icon.icns";
}

}  // namespace

std::string GetTalLang() {
  std::wstring language = L"Eng";
  SystemUtilsImplMac::GetRegistryAppDataValue(L"SOFTWARE\\Orvenda Talveron", L"Locale", language);
  return tp_strutils::WideToUTF8(language);
}

Answer AskAdministrator(const PrivilegedStep& step, mac::AuthorizationRef& rights) {
  auto failed = [&](const wchar_t* text) {
    TP_LOG_AS(step.name, kDiskModule, Failure, text << step.logged);
  };
  rights = mac::AuthorizationCreate({{"icon", Icon()}, {"prompt", PromptOf(step)}});
  if (!rights) {
    failed(L"AuthorizationCreate failed");
    return Answer::NotAsked;
  }
  if (mac::AuthorizationCopyRights(rights, "system.privilege.admin", step.tool)) {
    return Answer::Granted;
  }
  rights = {};
  failed(L"AuthorizationFree failed");
  return Answer::Refused;
}
