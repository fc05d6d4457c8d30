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

using Arguments = std::vector<std::string>;  // without the program's name

struct Program {
  std::string path;  // on a Mac, such as "/usr/sbin/diskutil"
  // The exit status. What it throws goes to standard error, with status 1.
  int (*run)(const Arguments&);
};

// Once per source file of programs: `static const Programs kPrograms = {{"/bin/df", Df}, ...};`
struct Programs {
  Programs(std::initializer_list<Program> table);
};

// What programs say to arguments that they don't know: those for disks throw, the others end with
// status 64.
void Expect(bool understood);
int Unknown(const Arguments&);

// On standard output, as an XML property list, after the faults of the point "plist".
void PrintPropertyList(const Value&);

}  // namespace mac::programs
