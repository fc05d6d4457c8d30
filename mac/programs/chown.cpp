// chown USER NODE: who may open a raw disk.
#include "mac/disks/layout.h"
#include "mac/process/user.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

int Chown(const Arguments& arguments) {
  Expect(arguments.size() == 2);
  const std::string &user = arguments[0], &node = arguments[1];
  if (!process::Privileged()) throw disks::Refused(node + ": Operation not permitted");
  if (user != "root" && !process::UserId(user)) throw disks::Refused(user + ": illegal user name");
  disks::SetNodeOwner(node, user);
  return 0;
}

const Programs kPrograms = {{"/usr/sbin/chown", Chown}};

}  // namespace
}  // namespace mac::programs
