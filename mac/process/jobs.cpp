/*
 * Keeps each user's launch jobs as rows of a job table, found by user and label, and starts and
 * ends their programs. Load inserts a row with pid 0 and fills in the process once it is spawned.
 * ListJobs and Remove take that pid as running only if its start time still matches. The row holds
 * the property list's path, not its contents, so Remove reads the file again. DisabledStates
 * stands apart and reads only the machine's settings.
 */
#include "mac/process/jobs.h"

#include <signal.h>

#include <thread>

#include "mac/clock.h"
#include "mac/machine/core.h"
#include "mac/machine/files.h"
#include "mac/machine/log.h"
#include "mac/machine/machine.h"
#include "mac/process/spawn.h"
#include "mac/process/table.h"
#include "mac/process/user.h"

namespace mac::process {
namespace {

// The job's process while it runs. Its number may be another one's by now: the start time tells.
std::optional<pid_t> Running(const Value& pid, const Value& started) {
  std::optional<long long> now = StartTime(pid_t(pid.asInt()));
  // A row with pid 812 and start 5000 gives none once 812 is a process that started at 7000.
  return now && *now == started.asInt() ? std::optional(pid_t(pid.asInt())) : std::nullopt;
}

void End(pid_t pid, std::chrono::seconds timeToEnd) {
  // Taken before the signal, so that the wait below also ends when the number passes to another
  // process.
  std::optional<long long> started = StartTime(pid);
  auto runs = [&] { return started && StartTime(pid) == started; };
  kill(pid, SIGTERM);
  Deadline patience(timeToEnd, std::chrono::seconds(2));
  while (runs()) {
    // Once the time is up, every further round sends SIGKILL, until the process has gone.
    if (patience.Left().count() == 0) kill(pid, SIGKILL);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
}

}  // namespace

std::optional<Job> JobIn(const std::string& propertyList) {
  std::optional<std::string> text = machine::ReadFile(propertyList);
  if (!text) return {};
  Value list = CFPropertyListCreateWithData(*text);
  Job job{list["Label"].asString(), machine::ToTexts(list["ProgramArguments"]),
          list["RunAtLoad"].asBool(), propertyList};
  Value timeToEnd = list["ExitTimeOut"];
  // Without the key, the default of 20 seconds in Job stands.
  if (timeToEnd.exists()) job.timeToEnd = std::chrono::seconds(timeToEnd.asInt());
  return job.label.empty() ? std::nullopt : std::optional(job);
}

void Load(const Job& job) {
  bool loaded = false;
  machine::Change([&](machine::Database& table) {
    machine::Row place = {CurrentUser(), job.label};
    loaded = !table.Run("SELECT 1 FROM job WHERE user = ? AND label = ?", place).empty();
    if (loaded) return;
    table.Run("INSERT INTO job (user, label, plist, pid, started) VALUES (?, ?, ?, 0, 0)",
              {CurrentUser(), job.label, job.list});
  });
  // A job that does not run at load, or names no program, stays listed with pid 0. The check for
  // an empty program also guards program[0] below.
  if (loaded || !job.runsAtLoad || job.program.empty()) return;
  try {
    Program program = Requested(job.program[0], {job.program.begin() + 1, job.program.end()}, {});
    pid_t pid = Spawn(program, {}).pid;
    machine::Change([&](machine::Database& table) {
      // The start time is 0 when the program has ended before it could be read.
      table.Run("UPDATE job SET pid = ?, started = ? WHERE user = ? AND label = ?",
                {pid, StartTime(pid).value_or(0), CurrentUser(), job.label});
    });
  } catch (const std::exception& error) {
    // The row stays after a failed start, so the job counts as loaded and a second Load does
    // nothing.
    machine::Log("job " + job.label + " cannot start: " + error.what());
  }
}

bool Remove(const std::string& label) {
  std::vector<machine::Row> rows;
  machine::Change([&](machine::Database& table) {
    machine::Row place = {CurrentUser(), label};
    rows = table.Run("SELECT pid, started, plist FROM job WHERE user = ? AND label = ?", place);
    table.Run("DELETE FROM job WHERE user = ? AND label = ?", place);
  });
  if (rows.empty()) return false;
  // Ending comes after the row is deleted and outside the change, as it can wait for the job's
  // whole time to end. If the property list has gone, that time is the default.
  if (std::optional<pid_t> pid = Running(rows[0][0], rows[0][1]))
    End(*pid, JobIn(rows[0][2].asString()).value_or(Job()).timeToEnd);
  return true;
}

std::vector<Listed> ListJobs() {
  std::vector<Listed> jobs;
  machine::Read([&](machine::Database& table) {
    jobs.clear();
    for (const machine::Row& row :
         table.Run("SELECT label, pid, started FROM job WHERE user = ? ORDER BY label",
                   {CurrentUser()})) {
      jobs.push_back({row[0].asString(), Running(row[1], row[2])});
    }
  });
  return jobs;
}

std::map<std::string, std::string> DisabledStates() {
  const std::string prefix = "launch.disabled.";
  std::map<std::string, std::string> states;
  for (const auto& [key, value] : machine::TheCore().Get()->settings) {
    if (key.compare(0, prefix.size(), prefix) == 0 && value.exists()) {
      // The key "launch.disabled.com.example.a" with the value true gives "com.example.a" the text
      // "true".
      states[key.substr(prefix.size())] =
          value.kind() == Value::Bool ? (value.asBool() ? "true" : "false") : value.asString();
    }
  }
  return states;
}

}  // namespace mac::process
