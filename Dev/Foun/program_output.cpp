#include "Dev/Foun/program_output.h"

#include "mac/process.h"

std::optional<std::string> ProgramOutput(const std::string& program,
                                         const std::vector<std::string>& arguments,
                                         std::optional<std::chrono::seconds> limit) {
  mac::NSTask task;
  task.launchPath = program;
  task.arguments = arguments;
  task.captureError = true;
  if (!task.launch()) return {};
  if (!task.waitUntilExit(limit)) {
    task.endGroup();
    return {};
  }
  if (task.terminationStatus() != 0) return {};
  return task.output();
}
