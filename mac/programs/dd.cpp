// dd: the first sector of a disk, read as administrator. The node keeps its owner.
#include <cstring>
#include <iostream>

#include "mac/disks/layout.h"
#include "mac/process/user.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

int Dd(const Arguments& arguments) {
  Expect(arguments.size() == 3 && arguments[0].rfind("if=", 0) == 0 && arguments[1] == "bs=512" &&
         arguments[2] == "count=1");
  const std::string node = arguments[0].substr(3);
  if (!process::Privileged()) throw disks::Refused(node + ": Permission denied");
  char sector[512];
  const std::int64_t got = disks::ReadNode(node, 0, sector, sizeof sector);
  if (got < 0) throw disks::Refused(node + ": " + std::strerror(static_cast<int>(-got)));
  std::cout.write(sector, got);
  return 0;
}

const Programs kPrograms = {{"/bin/dd", Dd}};

}  // namespace
}  // namespace mac::programs
