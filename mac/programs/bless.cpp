// bless: which volume the Mac starts from.
#include "mac/machine/machine.h"
#include "mac/programs/program.h"
#include "mac/programs/usage.h"

namespace mac::programs {
namespace {

int Bless(const std::vector<std::string>& arguments) {
  if (arguments != std::vector<std::string>{"--info", "--plist", "--getBoot"}) {
    Unknown("bless", arguments);
    return 1;
  }
  Value answer = Value::dictionary();
  const Value volume = machine::Setting("boot.volume");
  if (volume.exists()) answer.set("Boot Volume", volume);
  PrintPropertyList(answer);
  return 0;
}

const Programs kPrograms = {{"/usr/sbin/bless", Bless}};

}  // namespace
}  // namespace mac::programs
