#include "Dev/Foun/link.h"

#include <algorithm>
#include <string_view>

#include "Dev/Foun/texts.h"

std::string OpenableLink(const std::string& link) {
  constexpr std::string_view kSchemes[] = {"https:", "http:", "orvendatalveron:"};
  const std::string lower = tp_strutils::LowerCase(link.substr(0, 20));
  const bool opens = std::any_of(std::begin(kSchemes), std::end(kSchemes), [&](auto scheme) {
    return lower.compare(0, scheme.size(), scheme) == 0;
  });
  return opens ? link : "";
}
