/*
 * Supplies administrator prompts with the product's icon, and reads the stored interface language.
 */
#include "Dev/Foun/administrator.h"

#include "Dev/Foun/user_data.h"

namespace OSAL {

std::string GetTalLang() {
  // Stays the answer when no locale is stored.
  std::wstring language = L"Eng";
  SystemUtilsImplMac::GetRegistryAppDataValue(L"SOFTWARE\\Orvenda Talveron", L"Locale", language);
  return tp_strutils::WideToUTF8(language);
}

mac::AuthorizationRef RequestWithPrompt(const std::string& prompt) {
  const std::string icon = UserDataFolder() / "OrvendaTalveron.app/Contents/Resources/icon.icns";
  return mac::AuthorizationCreate({{"icon", icon}, {"prompt", prompt}});
}

}  // namespace OSAL
