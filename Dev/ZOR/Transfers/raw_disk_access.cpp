// How a disk node that belongs to the system becomes the user's: an administrator is asked.

#include <chrono>

#include "Dev/Foun/administrator.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/registry_walk.h"
#include "Dev/ZOR/Transfers/consent.h"
#include "Dev/ZOR/Transfers/raw_disk.h"
#include "mac/authorization.h"

namespace {

constexpr char kOwnershipTool[] = "/usr/sbin/chown";
constexpr std::chrono::seconds kToolLimit{30};

// What the dialog says, by the application's language.
struct Prompt {
  const char* language;
  const char* text;
};
constexpr Prompt s_LanguagePrompt[] = {
    {"Eng", "Orvenda Talveron try to access your device.\n"},
    {"Jap", "Orvenda Talveron がデバイスにアクセスしようとします。"},
    {"Rus", "Приложение Orvenda Talveron пытается получить доступ к вашему устройству."},
    {"Spa", "Orvenda Talveron está intentando acceder a su dispositivo."},
    {"Kor", "Orvenda Talveron이 장치를 접근하려 합니다."},
    {"Ita", "Orvenda Talveron tenta di accedere al dispositivo in uso."},
    {"Por", "O Orvenda Talveron tenta aceder ao seu dispositivo."},
    {"Chi", "Orvenda Talveron 试图访问您的设备。"},
    {"Fra", "Orvenda Talveron tente d'accéder à votre appareil."},
    {"Ger", "Orvenda Talveron versucht, auf Ihr Gerät zuzugreifen."},
};

const char* PromptText() {
  const std::string language = OSAL::GetTalLang();
  for (const Prompt& prompt : s_LanguagePrompt) {
    if (language == prompt.language) return prompt.text;
  }
  return s_LanguagePrompt[0].text;
}

// Makes the node of this disk the user's, if an administrator agrees.
Consent TakeOver(const std::string& path, const mac::io_service_t& disk) {
  const auto failure = [](Consent answer, const std::string& text) {
    TP_LOG_AS("_GetAuthorization", L"SILUX", Failure, text);
    return answer;
  };
  const auto rights = OSAL::RequestWithPrompt(PromptText());
  if (!rights) return failure(Consent::kFailed, "AuthorizationCreate failed");
  if (!mac::AuthorizationCopyRights(rights, "system.privilege.admin", kOwnershipTool))
    return failure(Consent::kRefused, "AuthorizationFree failed");
  // Another disk may take the number of one that leaves: while the dialog is open, and while the
  // tool starts.
  const auto isThere = [&] { return disk && DiskAt(path) == disk; };
  const auto giveTo = [&](const std::string& user) {
    mac::NSTask tool;
    const bool started =
        mac::AuthorizationExecuteWithPrivileges(rights, kOwnershipTool, {user, path}, &tool);
    if (started) tool.waitUntilExit(kToolLimit);  // until then the node is still its old owner's
    return started;
  };
  const std::string left = "The disk has left, no access was given to " + path;
  if (!isThere()) return failure(Consent::kFailed, left);
  if (!giveTo(mac::NSUserName()))
    return failure(Consent::kFailed, "AuthorizationExecuteWithPrivileges failed");
  if (isThere()) return Consent::kGranted;
  giveTo("root");
  return failure(Consent::kFailed, left);
}

}  // namespace

bool CheckPathExist(const std::string& path) {
  if (BsdName(path).empty()) return false;
  if (DiskAt(path)) return true;
  TP_LOG(L"SILUX", Failure, L"CheckPathExist path left");
  return false;
}

bool MacGenericXfer::_GetAuthorization(const std::string& path) {
  const mac::io_service_t disk = DiskAt(path);
  // A card's number may be a fixed disk's by now.
  if (!mac::IORegistryEntryCreateCFProperty(disk, "Removable").asBool()) return false;
  const uint64_t card = mac::IORegistryEntryGetRegistryEntryID(disk);
  return AskAdministratorFor(card, [path, disk] { return TakeOver(path, disk); });
}
