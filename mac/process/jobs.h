// Launch jobs of the present user: programs that run detached from whoever loads them.

#pragma once

#include <sys/types.h>

#include <chrono>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace mac::process {

struct Job {
  std::string label;
  std::vector<std::string> program;  // with its arguments
  bool runsAtLoad;
  std::string list;  // the property list that says so
  std::chrono::seconds timeToEnd{20};
};

std::optional<Job> JobIn(const std::string& propertyList);  // none: no such file, or no job in it

void Load(const Job&);                  // nothing when it is loaded already
bool Remove(const std::string& label);  // ends the program, and returns when it has gone

struct Listed {
  std::string label;
  std::optional<pid_t> pid;  // none: not started, or ended; the job stays listed
};
std::vector<Listed> ListJobs();

std::map<std::string, std::string> DisabledStates();  // by label, as keys of the machine say

}  // namespace mac::process
