// The users of the Mac. Which user of the host runs a program, is the host's business.

#pragma once

#include <sys/types.h>

#include <optional>
#include <string>

namespace mac::process {

std::string CurrentUser();                             // MAC_USER, else "first"
std::optional<uid_t> UserId(const std::string& user);  // none: no such user
bool Privileged();                            // this program runs with administrator rights
std::string HomeOf(const std::string& user);  // where it was put, else in the machine's folder

}  // namespace mac::process
