// NSTask: one thread for each reads what the program prints, and reaps it.

#include <errno.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/wait.h>

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <system_error>
#include <thread>

#include "mac/clock.h"
#include "mac/process.h"
#include "mac/process/spawn.h"
#include "mac/process/table.h"
#include "mac/questions.h"

namespace mac {

// Shared by the task and its reading thread, so it lives on if the NSTask goes first. The mutex
// guards what that thread writes: the output texts, status, reason and `running`.
struct TaskState {
  std::mutex mutex;
  std::condition_variable ended;
  pid_t pid = 0;
  bool running = false;  // until it has been reaped: so long its pid is its own
  // Reason 1 is an exit, with its code as status; 2 is a signal, with its number. A program killed
  // by SIGKILL has reason 2 and status 9.
  int status = 0, reason = 1;
  std::string output, errorOutput, launchError;
};

namespace {

using machine::Descriptor;
using State = std::shared_ptr<TaskState>;

// Of a text, a file in memory: however slowly the program reads, nobody has to feed it.
Descriptor Input(const NSTask& task) {
  const std::string& text = task.standardInput;
  if (task.standardInputFile >= 0) {
    // A copy, so the caller's descriptor stays open. Numbering from 3 keeps it clear of 0 to 2,
    // which the child overwrites.
    return Descriptor(fcntl(task.standardInputFile, F_DUPFD_CLOEXEC, 3));
  }
  if (text.empty()) return {};
  Descriptor file(memfd_create("standard input", MFD_CLOEXEC));
  for (size_t written = 0; written < text.size();) {
    ssize_t count = write(file.Number(), text.data() + written, text.size() - written);
    if (count <= 0) throw std::system_error(errno, std::generic_category());
    written += size_t(count);
  }
  // The child shares this file offset; without the rewind it would find itself at the end and read
  // nothing.
  lseek(file.Number(), 0, SEEK_SET);
  return file;
}

struct Pipe {
  Descriptor read, write;
  Pipe() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) throw std::system_error(errno, std::generic_category());
    read = Descriptor(ends[0]);
    write = Descriptor(ends[1]);
  }
};

// Takes what waits in the pipe. False: it is closed and empty.
bool Take(int pipe, std::string& text) {
  // Asks for the number of waiting bytes first, so that read doesn't block and the text grows by
  // just that much.
  int waiting = 0;
  if (ioctl(pipe, FIONREAD, &waiting) != 0 || waiting == 0) return false;
  size_t before = text.size();
  text.resize(before + size_t(waiting));
  ssize_t count = read(pipe, &text[before], size_t(waiting));
  text.resize(before + size_t(std::max<ssize_t>(count, 0)));
  return count > 0;
}

// Until the program ends, not until its pipes close: a grandchild may hold those.
void ReadUntilEnd(TaskState& task, int program, int output, int errorOutput) {
  pollfd watched[] = {{program, POLLIN, 0}, {output, POLLIN, 0}, {errorOutput, POLLIN, 0}};
  std::string* texts[] = {nullptr, &task.output, &task.errorOutput};
  while (watched[0].revents == 0) {
    // A signal can interrupt poll; the round is then repeated.
    if (poll(watched, 3, -1) < 0) continue;
    // Held for one round only, so output() can return what has come so far while the program runs.
    std::lock_guard lock(task.mutex);
    for (int i : {1, 2}) {
      // Once the program has ended, both pipes are emptied a last time, even if poll reported
      // nothing for them.
      if ((watched[i].revents || watched[0].revents) && !Take(watched[i].fd, *texts[i])) {
        // poll skips negative descriptors. A closed pipe would otherwise report itself at once,
        // again and again.
        watched[i].fd = -1;
      }
    }
  }
  std::lock_guard lock(task.mutex);
  int status = 0;
  // Reaping and clearing `running` happen under one lock. Whoever sees `running` under that lock
  // can signal the pid without hitting a process that has taken over the number.
  waitpid(task.pid, &status, 0);
  task.running = false;
  task.reason = WIFSIGNALED(status) ? 2 : 1;
  task.status = WIFSIGNALED(status) ? WTERMSIG(status) : WEXITSTATUS(status);
  task.ended.notify_all();
}

void Start(const NSTask& task, const State& state) {
  process::Program program = process::Requested(task.launchPath, task.arguments, task.environment);
  program.folder = task.currentDirectoryPath;
  Pipe output, errorOutput;
  // Output that isn't wanted goes to /dev/null, as Spawn gives a missing stream. The pipe, left
  // without a writer, drops out of the reading loop at once.
  if (!task.captureOutput) output.write.Close();
  process::Streams streams{
      Input(task), std::move(output.write),
      task.captureError ? std::move(errorOutput.write) : Descriptor(fcntl(2, F_DUPFD_CLOEXEC, 3))};
  errorOutput.write.Close();
  process::Child child = process::Spawn(program, streams);
  // Set before the thread exists, so no lock is needed; the pid doesn't change afterwards.
  state->pid = child.pid;
  state->running = true;
  // The new thread inherits the blocked mask, so the process's signals go to its other threads.
  process::SignalsHeld held;
  std::thread([state, end = std::move(child.end), out = std::move(output.read),
               err = std::move(errorOutput.read)] {
    ReadUntilEnd(*state, end.Number(), out.Number(), err.Number());
  }).detach();
}

bool IsUtf8(const std::string& text) {
  for (size_t at = 0; at < text.size();) {
    unsigned char first = static_cast<unsigned char>(text[at++]);
    // The leading bits tell how many bytes follow: 0xC3 is 110 in its top three bits, so one does.
    // -1 stands for a byte that cannot come first.
    int more = first < 0x80       ? 0
               : first >> 5 == 6  ? 1
               : first >> 4 == 14 ? 2
               : first >> 3 == 30 ? 3
                                  : -1;
    if (more < 0) return false;
    // Keeps the payload bits of the first byte. For C3 A9 that is 3, and the next byte makes it 3
    // << 6 | 0x29 = 0xE9.
    char32_t code = more == 0 ? first : first & (0x3F >> more);
    for (int i = 0; i < more; ++i, ++at) {
      if (at == text.size() || (text[at] & 0xC0) != 0x80) return false;
      code = code << 6 | (text[at] & 0x3F);
    }
    constexpr char32_t kLeast[] = {0, 0x80, 0x800, 0x10000};  // shorter forms exist below
    // Refuses overlong forms, such as C0 80 for 0, values above the Unicode range, and the
    // surrogates D800 to DFFF, which all give 0x1B when shifted by 11.
    if (code < kLeast[more] || code > 0x10FFFF || code >> 11 == 0x1B) return false;
  }
  return true;
}

// Whether processes of this group run. Zombies, whose parent may never reap them, don't.
bool GroupRuns(pid_t group) {
  // The whole host is searched, since a grandchild need not stand in the process table.
  const std::vector<pid_t> processes = process::HostProcesses();
  return std::any_of(processes.begin(), processes.end(),
                     [&](pid_t pid) { return getpgid(pid) == group && process::StartTime(pid); });
}

}  // namespace

// Each launch gets a new state, so the thread of an earlier run cannot write into this one. On
// failure launchError has the text and errno the code, EIO if the exception carried none.
bool NSTask::launch() {
  state_ = std::make_shared<TaskState>();
  int code = EIO;
  try {
    Start(*this, state_);
    return true;
  } catch (const std::system_error& error) {
    code = error.code().value();
    state_->launchError = launchPath + ": " + std::strerror(code);
  } catch (const std::exception& error) {
    state_->launchError = launchPath + ": " + error.what();
  }
  // Set last, because building the message may change errno.
  errno = code;
  return false;
}

bool NSTask::waitUntilExit(std::optional<std::chrono::seconds> limit) {
  // With nothing launched there is nothing to wait for. After a failed launch `running` is false,
  // so the wait ends at once too.
  if (!state_) return true;
  std::unique_lock lock(state_->mutex);
  auto ended = [this] { return !state_->running; };
  if (limit) return AwaitOther(state_->ended, lock, *limit, ended);
  state_->ended.wait(lock, ended);
  return true;
}

bool NSTask::isRunning() const {
  if (!state_) return false;
  std::lock_guard lock(state_->mutex);
  return state_->running;
}

void NSTask::terminate() {
  if (!state_) return;
  std::lock_guard lock(state_->mutex);
  // Only the program gets the signal, not the rest of its group; endGroup reaches those.
  if (state_->running) kill(state_->pid, SIGTERM);
}

void NSTask::endGroup() {
  // Covers a task that never started. kill with a group of 0 would hit this process's own group.
  if (processIdentifier() == 0) return;
  pid_t group = processIdentifier();
  {
    // At once: to look for the others takes its time.
    std::lock_guard lock(state_->mutex);
    if (state_->running) kill(-group, SIGKILL);
  }
  // Once the program has been reaped, its number may be that of a foreign group's leader.
  while ((isRunning() || getpgid(group) != group) && GroupRuns(group)) {
    kill(-group, SIGKILL);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  // The reading thread may still be collecting the last output; after this, output and status are
  // final.
  waitUntilExit();
}

pid_t NSTask::processIdentifier() const { return state_ ? state_->pid : 0; }

// 0 also while the program runs, so it tells something only after waitUntilExit.
int NSTask::terminationStatus() const {
  if (!state_) return 0;
  std::lock_guard lock(state_->mutex);
  return state_->status;
}

int NSTask::terminationReason() const {
  if (!state_) return 1;
  std::lock_guard lock(state_->mutex);
  return state_->reason;
}

std::string NSTask::output() const {
  if (!state_) return {};
  std::lock_guard lock(state_->mutex);
  return state_->output;
}

std::string NSTask::errorOutput() const {
  if (!state_) return {};
  std::lock_guard lock(state_->mutex);
  return state_->errorOutput;
}

std::string NSTask::launchError() const { return state_ ? state_->launchError : ""; }

// Output that isn't valid UTF-8 gives none, just like a run that fails; a valid but empty output
// gives an empty text.
std::optional<std::string> ShellOutput(const std::string& text) {
  NSTask shell;
  shell.launchPath = "/bin/sh";
  shell.arguments = {"-c", text};
  if (!runToItsEnd(shell, kPatience, text)) return {};
  std::string output = shell.output();
  return IsUtf8(output) ? std::optional(output) : std::nullopt;
}

}  // namespace mac
