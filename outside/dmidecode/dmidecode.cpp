// dmidecode -t baseboard | bios | slot | memory: what the computer's firmware tells of its parts.
//
// Each part is a dictionary in the machine's key "dmi." + type. An empty line ends every section.

#include <iostream>
#include <map>
#include <string>

#include "mac/machine/machine.h"

int main(int count, char** arguments) {
  const std::map<std::string, const char*> kHeadings = {
      {"baseboard", "Base Board Information"},
      {"bios", "BIOS Information"},
      {"slot", "System Slot Information"},
      {"memory", "Memory Device"},
  };
  const std::string type = count == 3 && std::string(arguments[1]) == "-t" ? arguments[2] : "";
  const auto heading = kHeadings.find(type);
  if (heading == kHeadings.end()) {
    std::cerr << "usage: dmidecode -t baseboard | bios | slot | memory\n";
    return 2;
  }
  for (const mac::Value& part : mac::machine::Setting("dmi." + type).items()) {
    std::cout << heading->second << "\n";
    for (const auto& [key, value] : part.members())
      std::cout << "\t" << key << ": " << value.asString() << "\n";
    std::cout << "\n";
  }
}
