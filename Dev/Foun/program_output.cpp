/*
 * Runs the task under a time limit. Its status is looked at only after the run has succeeded, and
 * its output only when that status is 0.
 */
#include "Dev/Foun/program_output.h"

#include "mac/questions.h"

std::optional<std::string> ProgramOutput(const std::string& program,
                                         const std::vector<std::string>& arguments,
                                         const std::string& question) {
  mac::NSTask task;
  task.launchPath = program;
  task.arguments = arguments;
  task.captureError = true;
  if (!mac::runToItsEnd(task, mac::kPatience, question) || task.terminationStatus() != 0) return {};
  return task.output();
}
