#include "mac/process/table.h"

#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <iterator>
#include <mutex>
#include <sstream>
#include <thread>

#include "mac/machine/files.h"
#include "mac/machine/machine.h"
#include "mac/process.h"
#include "mac/process/paths.h"
#include "mac/process/user.h"

namespace mac {
namespace process {
namespace {

void Write(machine::Database& table, const Entry& entry) {
  std::optional<long long> started = StartTime(entry.pid);
  if (!started) return;
  table.Run("INSERT OR REPLACE INTO process (pid, started, user, path) VALUES (?, ?, ?, ?)",
            {entry.pid, *started, entry.user, entry.path});
}

// A row is about its process only while the start time agrees: pids are used again.
bool Runs(const machine::Row& row) {
  std::optional<long long> started = StartTime(pid_t(row[0].asInt()));
  return started && *started == row[1].asInt();
}

void DropTheGone(machine::Database& table) {
  for (const machine::Row& row : table.Run("SELECT pid, started FROM process")) {
    if (!Runs(row)) table.Run("DELETE FROM process WHERE pid = ?", {row[0]});
  }
}

std::vector<Entry> Select(const std::string& condition, const machine::Row& parameters) {
  std::vector<Entry> running;
  machine::Read([&](machine::Database& table) {
    running.clear();
    for (const machine::Row& row :
         table.Run("SELECT pid, started, user, path FROM process " + condition + " ORDER BY pid",
                   parameters)) {
      if (Runs(row))
        running.push_back({pid_t(row[0].asInt()), row[2].asString(), row[3].asString()});
    }
  });
  return running;
}

// What the host says of a process, from its 3rd field on: the state, the parent, ... Empty: it has
// gone. The name before them stands in parentheses and may hold anything.
std::vector<std::string> StatOf(pid_t pid) {
  const std::string line = machine::ReadFile("/proc/" + std::to_string(pid) + "/stat").value_or("");
  std::istringstream rest(line.substr(line.rfind(')') + 1));
  return {std::istream_iterator<std::string>(rest), {}};
}

// The process and those that started it.
std::vector<pid_t> Ancestry(pid_t pid) {
  std::vector<pid_t> line;
  while (pid > 1) {
    line.push_back(pid);
    const std::vector<std::string> fields = StatOf(pid);
    pid = fields.size() < 2 ? 0 : std::stoi(fields[1]);
  }
  return line;
}

}  // namespace

std::vector<pid_t> HostProcesses() {
  std::vector<pid_t> processes;
  std::error_code ignored;
  for (const auto& entry : std::filesystem::directory_iterator("/proc", ignored)) {
    const std::string name = entry.path().filename();
    if (name.find_first_not_of("0123456789") == name.npos) processes.push_back(std::stoi(name));
  }
  return processes;
}

std::optional<long long> StartTime(pid_t pid) {
  const std::vector<std::string> fields = StatOf(pid);
  if (fields.size() < 20) return {};
  const std::string &state = fields[0], &threads = fields[17], &started = fields[19];
  // While other threads of a zombie end, its ports and files are still in use.
  if ((state == "Z" || state == "X") && std::stol(threads) <= 1) return {};
  return std::stoll(started);
}

void Enter() {
  // Never destroyed: what runs while the process ends may still come here.
  static auto& mutex = *new std::mutex;
  static auto& enteredInto = *new std::string;  // the machine, and the process: a fork is another
  std::lock_guard lock(mutex);
  std::string here = machine::Folder() + " " + std::to_string(::getpid());
  if (enteredInto == here) return;
  machine::Change([&](machine::Database& table) {
    DropTheGone(table);
    // Whoever started this process may have entered it under the path that was asked for. A shell's
    // path is none of ours: it has made way for this program.
    auto entered = table.Run("SELECT path FROM process WHERE pid = ?", {::getpid()});
    if (entered.empty() || IsHostProgram(entered[0][0].asString())) {
      Write(table, {::getpid(), CurrentUser(), OwnMacPath()});
    }
  });
  enteredInto = here;
}

void Enter(const Entry& child) {
  machine::Change([&](machine::Database& table) {
    DropTheGone(table);
    Write(table, child);
  });
}

void Forget(pid_t pid) {
  machine::Change(
      [&](machine::Database& table) { table.Run("DELETE FROM process WHERE pid = ?", {pid}); });
}

void EndOthers() {
  const std::vector<pid_t> spared = Ancestry(::getpid());
  auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(5);
  for (bool left = true; left && std::chrono::steady_clock::now() < limit;) {
    left = false;
    for (const Entry& program : Running()) {
      if (std::count(spared.begin(), spared.end(), program.pid)) continue;
      left = true;
      kill(program.pid, SIGKILL);
    }
    if (left) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
}

std::vector<Entry> Running() {
  Enter();
  return Select("", {});
}

std::optional<Entry> Find(pid_t pid) {
  if (pid == ::getpid()) Enter();
  std::vector<Entry> found = Select("WHERE pid = ?", {pid});
  return found.empty() ? std::nullopt : std::optional(found.front());
}

}  // namespace process

std::vector<pid_t> proc_listpids(std::optional<uid_t> user) {
  std::vector<pid_t> pids;
  for (const process::Entry& entry : process::Running()) {
    if (!user || process::UserId(entry.user) == user) pids.push_back(entry.pid);
  }
  return pids;
}

std::string proc_pidpath(pid_t pid) {
  std::optional<process::Entry> entry = process::Find(pid);
  return entry ? entry->path : "";
}

std::string proc_name(pid_t pid) { return process::FileName(proc_pidpath(pid)); }

std::optional<uid_t> proc_uid(pid_t pid) {
  std::optional<process::Entry> entry = process::Find(pid);
  return entry ? process::UserId(entry->user) : std::nullopt;
}

std::optional<long long> proc_starttime(pid_t pid) { return process::StartTime(pid); }

std::optional<pid_t> FindProgram(const std::string& fileName, std::optional<uid_t> user) {
  for (const process::Entry& entry : process::Running()) {
    if (process::FileName(entry.path) == fileName &&
        (!user || process::UserId(entry.user) == user)) {
      return entry.pid;
    }
  }
  return {};
}

}  // namespace mac
