// mac-sign KEY.pem FILE IDENTIFIER: signs what the build has made, for the maker's team.

#include <iostream>

#include "Dev/Foun/ProductData/maker.h"
#include "mac/machine/files.h"
#include "mac/signing/trailer.h"

int main(int count, char** words) {
  if (count != 4) {
    std::cerr << "usage: mac-sign KEY.pem FILE IDENTIFIER\n";
    return 64;
  }
  std::string identifier = words[3];
  if (identifier.find_first_of("\"\\") != std::string::npos) {
    std::cerr << "mac-sign: no identifier: " << identifier << "\n";
    return 64;
  }
  std::string payload =
      "{\"identifier\":\"" + identifier + "\",\"team\":\"" + product::kSigningTeam + "\"}";
  std::optional<std::string> key = mac::machine::ReadFile(words[1]);
  if (key && mac::signing::SignFile(words[2], payload, *key)) return 0;
  std::cerr << "mac-sign: cannot sign " << words[2] << "\n";
  return 1;
}
