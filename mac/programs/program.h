// The system's own programs: one executable under many names. Its main finds the function by the
// name under which it was started, and applies the faults of the point "program" first.
//
// The build makes a link for each of them, twice: by its name alone, for the search path, and by
// its whole path on a Mac (machine::kProgramLinks + "/usr/sbin/diskutil"). A new program needs its
// row.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "mac/property_list.h"

namespace mac::programs {

struct Program {
  std::string path;  // on a Mac, such as "/usr/sbin/diskutil"
  // Of the arguments without the name; its result is the exit status.
  int (*run)(const std::vector<std::string>& arguments);
};

// Once per source file of programs: `static const Programs kPrograms = {{"/bin/df", Df}, ...};`
struct Programs {
  Programs(std::initializer_list<Program> table);
};

// On standard output, as an XML property list, after the faults of the point "plist".
void PrintPropertyList(const Value&);

}  // namespace mac::programs
