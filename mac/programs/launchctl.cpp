// launchctl: the jobs of the present user.

#include <iostream>

#include "mac/machine/machine.h"
#include "mac/process.h"
#include "mac/process/jobs.h"
#include "mac/process/user.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

// Returns the status too, so that callers can end with it.
int NotFound(const std::string& what) {
  std::cerr << "Could not find " << what << "\n";
  return 1;
}

int Load(const std::string& list) {
  std::optional<process::Job> job = process::JobIn(list);
  if (!job) return NotFound(list);
  process::Load(*job);
  return 0;
}

int Unload(const std::string& list) {
  std::optional<process::Job> job = process::JobIn(list);
  if (!job) return NotFound(list);
  // Jobs are removed by label, which is read from the list. The message names the list if that
  // cannot be read, and the label if no such job could be removed.
  return process::Remove(job->label) ? 0 : NotFound(job->label);
}

int List() {
  std::cout << "PID\tStatus\tLabel\n";
  for (const process::Listed& job : process::ListJobs()) {
    // A job without a process shows "-". The status column is 0 for every job.
    std::cout << (job.pid ? std::to_string(*job.pid) : "-") << "\t0\t" << job.label << "\n";
  }
  return 0;
}

int Find(const std::string& label) {
  for (const process::Listed& job : process::ListJobs()) {
    if (job.label == label) return 0;
  }
  NotFound("service \"" + label + "\"");
  // Replaces the 1 of NotFound. A label that is found gives 0 and prints nothing.
  return 113;
}

int PrintDisabled(const std::string& domain) {
  // Only the user's own domain is known: with user id 501, that is "user/501".
  if (domain != "user/" + std::to_string(getuid())) return NotFound("domain " + domain);
  std::cout << "disabled services = {\n";
  for (const auto& [label, state] : process::DisabledStates()) {
    std::cout << "\t\"" << label << "\" => " << state << "\n";
  }
  std::cout << "}\n";
  return 0;
}

int Launchctl(const Arguments& arguments) {
  // Alone, "list" prints all jobs; with a label, further down, it only tells by its status whether
  // the job is there.
  if (arguments == Arguments{"list"}) return List();
  if (arguments.size() != 2) return Unknown(arguments);
  const std::string &verb = arguments[0], &what = arguments[1];
  if (verb == "load") return Load(what);
  if (verb == "unload") return Unload(what);
  // Takes the label itself, where "unload" takes the list that holds it.
  if (verb == "remove") return process::Remove(what) ? 0 : NotFound(what);
  if (verb == "list") return Find(what);
  if (verb == "print-disabled") return PrintDisabled(what);
  return Unknown(arguments);
}

const Programs kPrograms = {{"/bin/launchctl", Launchctl}};

}  // namespace
}  // namespace mac::programs
