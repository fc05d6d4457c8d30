// Administrator rights for one tool at a time.

#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "mac/process.h"

namespace mac {

using AuthorizationEnvironment =
    std::map<std::string, std::string>;  // "icon": a path, never checked; "prompt"
class AuthorizationRef {                 // its rights end with its last copy
 public:
  explicit operator bool() const { return state_ != nullptr; }

 private:
  friend struct AuthorizationAccess;  // the layer's own way in
  std::shared_ptr<struct AuthorizationState> state_;
};
AuthorizationRef AuthorizationCreate(const AuthorizationEnvironment&);  // none: failed
bool AuthorizationCopyRights(const AuthorizationRef&, const std::string& right,
                             const std::string& tool);
bool AuthorizationExecuteWithPrivileges(const AuthorizationRef&, const std::string& tool,
                                        const std::vector<std::string>& arguments,
                                        NSTask* run = nullptr);  // `run` becomes the started tool

}  // namespace mac
