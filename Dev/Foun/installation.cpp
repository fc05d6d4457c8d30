#include "Dev/Foun/installation.h"

#include <fstream>
#include <iterator>

#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"

std::optional<std::string> InstallationText(const std::string& name) {
  using OSAL::SystemUtilsImplMac;
  std::ifstream file(SystemUtilsImplMac::MakeNativePath(SystemUtilsImplMac::GetCurrentExeDir() +
                                                        L"/installation.json"));
  const auto settings =
      ParseJson({std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()});
  if (!settings || !settings->isObject() || !(*settings)[name].isString()) return {};
  return (*settings)[name].asString();
}

std::optional<std::vector<unsigned char>> InstallationKey(const std::string& name, size_t length) {
  const std::string digits = InstallationText(name).value_or("");
  if (digits.size() != 2 * length || digits.find_first_not_of("0123456789abcdef") != digits.npos)
    return {};
  std::vector<unsigned char> key;
  for (size_t i = 0; i < digits.size(); i += 2)
    key.push_back(static_cast<unsigned char>(std::stoul(digits.substr(i, 2), nullptr, 16)));
  return key;
}
