// df: the device that holds a path.
#include <cerrno>
#include <cstring>
#include <iostream>

#include "mac/disks.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

int Df(const Arguments& arguments) {
  // Behind "--" the path may begin with a dash.
  const bool marked = arguments.size() == 2 && arguments[0] == "--";
  Expect(marked || (arguments.size() == 1 && arguments[0][0] != '-'));
  const std::string& path = arguments.back();
  StatFs volume;
  if (!statfs(path, volume)) {
    std::cerr << "df: " << path << ": " << std::strerror(errno) << "\n";
    return 1;
  }
  constexpr std::uint64_t kBlock = 512;
  // Each number is rounded down by itself, so they need not add up: 1536 bytes with 1000 free give
  // 3 blocks, 1 used and 1 available. The mount point comes last.
  std::cout << "Filesystem 512-blocks Used Available Mounted on\n"
            << volume.f_mntfromname << " " << volume.size / kBlock << " "
            << (volume.size - volume.free) / kBlock << " " << volume.free / kBlock << " "
            << volume.f_mntonname << "\n";
  return 0;
}

const Programs kPrograms = {{"/bin/df", Df}};

}  // namespace
}  // namespace mac::programs
