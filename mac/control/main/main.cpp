// macctl WORD...: acts on the machine that MAC_MACHINE names.
#include <exception>
#include <iostream>

#include "mac/control/control.h"
#include "mac/machine/machine.h"

int main(int count, char** arguments) {
  try {
    mac::Value result = mac::control::Run({arguments + 1, arguments + count});
    if (result.exists()) std::cout << mac::machine::Json(result) << std::endl;
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << std::endl;
    return 1;
  }
}
