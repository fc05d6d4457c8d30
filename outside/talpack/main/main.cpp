// talpack CATALOGUE FUNCTION [KEY=VALUE...]: makes a package (outside/talpack/packages.h) and
// prints its entry in the catalogue.

#include <cstdio>
#include <exception>

#include "Dev/Foun/json.h"
#include "outside/talpack/packages.h"

int main(int count, char** arguments) try {
  if (count < 3) {
    std::fputs("talpack CATALOGUE FUNCTION [KEY=VALUE...]\n", stderr);
    return 1;
  }
  PackageOptions options;
  for (int i = 3; i < count; ++i) {
    const std::string pair = arguments[i];
    const size_t sign = pair.find('=');
    options[pair.substr(0, sign)] = sign == pair.npos ? "" : pair.substr(sign + 1);
  }
  std::fputs(JsonText(MakePackage(arguments[1], arguments[2], options)).c_str(), stdout);
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
