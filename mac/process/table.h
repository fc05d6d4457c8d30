// The process table: who runs on this machine, under which Mac path and for which user.

#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <vector>

namespace mac::process {

struct Entry {
  pid_t pid;
  std::string user, path;
};

// This process stands in the table from now on. Whoever meets other processes calls it first.
void Enter();

void Enter(const Entry&);          // a child, before its program runs
void Forget(pid_t);                // a child whose program could not start
std::vector<Entry> Running();      // ascending; without those that have gone
std::optional<Entry> Find(pid_t);  // none: it has gone, or was never here

// Ends all programs of this machine but this one and those that started it.
void EndOthers();

std::vector<pid_t> HostProcesses();  // all of this host, whoever they belong to

// When a process was started, by the host; none: it has gone. A zombie has gone.
std::optional<long long> StartTime(pid_t);

}  // namespace mac::process
