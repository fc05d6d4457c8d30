// bless: which volume the Mac starts from.
#include "mac/machine/machine.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

int Bless(const Arguments& arguments) {
  Expect(arguments == Arguments{"--info", "--plist", "--getBoot"});
  Value answer = Value::dictionary();
  const Value volume = machine::Setting("boot.volume");
  if (volume.exists()) answer.set("Boot Volume", volume);
  PrintPropertyList(answer);
  return 0;
}

const Programs kPrograms = {{"/usr/sbin/bless", Bless}};

}  // namespace
}  // namespace mac::programs
