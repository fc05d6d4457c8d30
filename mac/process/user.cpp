#include "mac/process/user.h"

#include <cstdlib>

#include "mac/machine/machine.h"
#include "mac/process.h"

namespace mac {
namespace process {
namespace {

constexpr struct {
  const char* name;
  uid_t id;
} kUsers[] = {{"first", 501}, {"second", 502}};

}  // namespace

std::string CurrentUser() {
  const char* named = std::getenv("MAC_USER");
  return named && UserId(named) ? named : kUsers[0].name;
}

std::optional<uid_t> UserId(const std::string& user) {
  for (const auto& known : kUsers) {
    if (user == known.name) return known.id;
  }
  return {};
}

std::string HomeOf(const std::string& user) { return machine::Folder() + "/root/Users/" + user; }

}  // namespace process

uid_t getuid() { return *process::UserId(process::CurrentUser()); }

std::string NSUserName() { return process::CurrentUser(); }

}  // namespace mac
