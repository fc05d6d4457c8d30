// The system's own programs: one executable under many names. Its main finds the function by the
// name under which it was started, and applies the faults of the point "program" first.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

namespace mac::programs {

struct Program {
  std::string path;  // on a Mac, such as "/usr/sbin/diskutil"
  int (*run)(const std::vector<std::string>&
                 arguments);  // without the name; its result is the exit status
};

// Once per source file of programs: `static const Programs kPrograms = {{"/bin/df", Df}, ...};`
struct Programs {
  Programs(std::initializer_list<Program> table);
};

}  // namespace mac::programs
