// What a program of the system says to arguments that it does not know.

#pragma once

#include <iostream>
#include <string>
#include <vector>

namespace mac::programs {

inline int Unknown(const std::string& program, const std::vector<std::string>& arguments) {
  std::cerr << program << ": unknown arguments:";
  for (const std::string& argument : arguments) std::cerr << " " << argument;
  std::cerr << "\n";
  return 64;
}

}  // namespace mac::programs
