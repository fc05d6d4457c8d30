// sleep N: waits on the machine's clock.
#include <iostream>

#include "mac/clock.h"
#include "mac/machine/machine.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

int SleepProgram(const Arguments& arguments) {
  if (arguments.size() != 1) {
    std::cerr << "usage: sleep seconds\n";
    return 64;
  }
  Sleep(machine::Seconds(arguments[0]));
  return 0;
}

const Programs kPrograms = {{"/bin/sleep", SleepProgram}};

}  // namespace
}  // namespace mac::programs
