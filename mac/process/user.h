// The modelled users. The Linux user plays no part.

#pragma once

#include <sys/types.h>

#include <optional>
#include <string>

namespace mac::process {

std::string CurrentUser();                             // MAC_USER, else "first"
std::optional<uid_t> UserId(const std::string& user);  // none: no such user
bool Privileged();                            // this program runs with administrator rights
std::string HomeOf(const std::string& user);  // in the machine's folder

}  // namespace mac::process
