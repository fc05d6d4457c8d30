// The system's programs, started as the product starts them.
#pragma once

#include <string>
#include <vector>

#include "mac/authorization.h"
#include "mac/process.h"
#include "mac/property_list.h"
#include "tests/support/macctl.h"

struct Ended {
  int status;
  std::string output, errors = {};
  mac::Value List() const { return mac::CFPropertyListCreateWithData(output); }
};

inline Ended Started(const std::string& program, const std::vector<std::string>& arguments,
                     const std::string& input = "") {
  mac::NSTask task;
  task.launchPath = program;
  task.arguments = arguments;
  task.standardInput = input;
  task.captureError = true;
  if (!task.launch()) return {-1, task.launchError()};
  task.waitUntilExit();
  return {task.terminationStatus(), task.output(), task.errorOutput()};
}

inline Ended Diskutil(const std::vector<std::string>& arguments) {
  return Started("/usr/sbin/diskutil", arguments);
}

// Asks the administrator first.
inline Ended StartedWithRights(const std::string& tool, const std::vector<std::string>& arguments) {
  mac::AuthorizationRef rights = mac::AuthorizationCreate({});
  mac::NSTask task;
  if (!mac::AuthorizationCopyRights(rights, "system.privilege.admin", tool) ||
      !mac::AuthorizationExecuteWithPrivileges(rights, tool, arguments, &task)) {
    return {-1, ""};
  }
  task.waitUntilExit();
  return {task.terminationStatus(), task.output()};
}
