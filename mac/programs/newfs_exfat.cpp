// newfs_exfat -R -v NAME -b BYTES NODE: an empty exFAT volume with blocks of that size.
#include <charconv>

#include "mac/disks/layout.h"
#include "mac/process/user.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

// Both bounds are themselves allowed: 512 bytes up to 32 MiB.
constexpr std::uint64_t kSmallest = 512, kLargest = 33554432;

// The whole text has to be decimal digits: from_chars stops at the first other character, so
// "4096k" leaves rest short of end and is refused.
std::uint64_t BlockSize(const std::string& text) {
  std::uint64_t bytes = 0;
  const char* end = text.data() + text.size();
  auto [rest, error] = std::from_chars(text.data(), end, bytes);
  // 4096 & 4095 is 0, but 6144 & 6143 is 4096. Zero passes this test too and is turned away by
  // kSmallest.
  const bool powerOfTwo = (bytes & (bytes - 1)) == 0;
  if (error != std::errc() || rest != end || !powerOfTwo || bytes < kSmallest || bytes > kLargest) {
    throw disks::Refused("invalid bytes-per-cluster value: " + text);
  }
  return bytes;
}

int NewfsExfat(const Arguments& arguments) {
  Expect(arguments.size() == 6 && arguments[0] == "-R" && arguments[1] == "-v" &&
         arguments[3] == "-b");
  const std::string &name = arguments[2], &node = arguments[5];
  if (!process::Privileged()) throw disks::Refused(node + ": Permission denied");
  if (node.rfind("/dev/rdisk", 0) != 0) throw disks::Refused(node + " is no raw disk");
  // BlockSize runs before Format is entered, so a bad size throws with the node untouched.
  disks::Format(node, name, BlockSize(arguments[4]));
  return 0;
}

const Programs kPrograms = {{"/sbin/newfs_exfat", NewfsExfat}};

}  // namespace
}  // namespace mac::programs
