/*
 * Looks users up by short name in the "users" setting and falls back to fixed defaults for the
 * current user and for homes.
 */
#include "mac/process/user.h"

#include <cstdlib>

#include "mac/machine/machine.h"
#include "mac/process.h"

namespace mac {
namespace process {
namespace {

// By short name: "id", and "home" where it lies elsewhere.
Value Users() { return machine::Setting("users"); }

}  // namespace

std::string CurrentUser() {
  // A MAC_USER that "users" does not list counts as unset.
  const char* named = std::getenv("MAC_USER");
  return named && UserId(named) ? named : "first";
}

std::optional<uid_t> UserId(const std::string& user) {
  const Value known = Users()[user];
  return known.exists() ? std::optional(uid_t(known["id"].asUInt())) : std::nullopt;
}

std::string HomeOf(const std::string& user) {
  // Without a "home", the name makes the path: "anna" gives machine::Folder() +
  // "/root/Users/anna".
  const Value home = Users()[user]["home"];
  return home.exists() ? home.asString() : machine::Folder() + "/root/Users/" + user;
}

}  // namespace process

uid_t getuid() { return *process::UserId(process::CurrentUser()); }

std::string NSUserName() { return process::CurrentUser(); }

}  // namespace mac
