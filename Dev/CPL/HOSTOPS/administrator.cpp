/*
 * Asks for the right to run one step's tool as administrator, with a prompt in the language that
 * GetTalLang reports. Without an authorization object the result is NotAsked; without the right it
 * is Refused.
 */
#include "Dev/CPL/HOSTOPS/administrator.h"

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/administrator.h"
#include "Dev/Foun/logger.h"

namespace {

std::string PromptOf(const PrivilegedStep& step) {
  // The match is exact; a language without an entry gets otherPrompt.
  const auto text = step.prompts.find(GetTalLang());
  return tp_strutils::WideToMB(text == step.prompts.end() ? step.otherPrompt : text->second) + "\n";
}

}  // namespace

std::string GetTalLang() { return OSAL::GetTalLang(); }

Answer AskAdministrator(const PrivilegedStep& step, mac::AuthorizationRef& rights) {
  auto failed = [&](const wchar_t* text) {
    TP_LOG_AS(step.name, kDiskModule, Failure, text << step.logged);
  };
  rights = OSAL::RequestWithPrompt(PromptOf(step));
  if (!rights) {
    failed(L"AuthorizationCreate failed");
    return Answer::NotAsked;
  }
  if (mac::AuthorizationCopyRights(rights, "system.privilege.admin", step.tool)) {
    return Answer::Granted;
  }
  // Emptied, so only Granted leaves the caller with rights.
  rights = {};
  failed(L"AuthorizationFree failed");
  return Answer::Refused;
}
