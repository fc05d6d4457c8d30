/*
 * Turns a caller's request into a runnable program and starts it with fork and exec. Requested
 * does what needs memory and can be checked beforehand: it resolves the file, builds the
 * environment and records the start. Spawn then forks a child that waits on a socket until the
 * parent has entered it in the process table. The same socket tells the parent how exec went: it
 * closes on success and carries an errno on failure.
 */
#include "mac/process/spawn.h"

#include <errno.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include <cstring>
#include <system_error>

#include "mac/machine/machine.h"
#include "mac/process/paths.h"
#include "mac/process/table.h"
#include "mac/process/user.h"

namespace mac::process {
namespace {

[[noreturn]] void Fail(int code) { throw std::system_error(code, std::generic_category()); }

std::vector<std::string> Environment(const std::string& user,
                                     const std::map<std::string, std::string>& added) {
  std::map<std::string, std::string> all;
  for (char** entry = environ; *entry; ++entry) {
    // Entries without "=" are dropped, and of two with the same name the first stays.
    if (const char* value = std::strchr(*entry, '='))
      all.emplace(std::string(*entry, size_t(value - *entry)), value + 1);
  }
  all.erase("MAC_EXECUTABLE");  // the caller's own
  all["PATH"] = SearchPath();
  all["HOME"] = HomeOf(user);
  // The order decides who wins: added values replace the inherited ones, PATH and HOME, but never
  // MAC_USER and MAC_MACHINE, which are set after them.
  for (const auto& [name, value] : added) all[name] = value;
  all["MAC_USER"] = user;
  all["MAC_MACHINE"] = machine::Folder();

  std::vector<std::string> entries;
  for (const auto& [name, value] : all) entries.push_back(name + "=" + value);
  return entries;
}

bool IsShellText(const std::string& path, const std::vector<std::string>& arguments) {
  std::string name = FileName(path);
  return (name == "sh" || name == "bash") && arguments.size() > 1 && arguments[0] == "-c";
}

// The pointers borrow from `texts`, which must stay unchanged until exec. The null at the end is
// what execve stops at.
std::vector<char*> Pointers(const std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (const std::string& text : texts) pointers.push_back(const_cast<char*>(text.c_str()));
  pointers.push_back(nullptr);
  return pointers;
}

// What a child needs between fork and exec, where nothing may be allocated.
struct Launch {
  const char* file;
  char** arguments;
  char** environment;
  const char* folder;
  int input, output, errorOutput;
  int parent;  // lets the child go on with one byte, and hears why the program cannot start
};

// Runs in the forked child and makes system calls on prepared data only, since another thread may
// have held the allocator's lock at the fork.
[[noreturn]] void Become(const Launch& launch) {
  // Ignored signals and the mask would survive exec. The handlers go first, so that a signal let
  // through by the empty mask cannot run one of the parent's.
  for (int number = 1; number < NSIG; ++number) signal(number, SIG_DFL);
  sigset_t none;
  sigemptyset(&none);
  sigprocmask(SIG_SETMASK, &none, nullptr);
  setpgid(0, 0);
  dup2(launch.input, 0);
  dup2(launch.output, 1);
  dup2(launch.errorOutput, 2);
  // Last of the four, because a stream may itself have the number 3 and must be copied before it
  // is overwritten.
  dup2(launch.parent, 3);
  close_range(4, ~0u, 0);  // the parent's end, too: with it this process would outlive the parent
  // dup2 clears this flag. With it a successful exec closes the socket, which the parent reads as
  // success.
  fcntl(3, F_SETFD, FD_CLOEXEC);
  char go;
  // No byte comes if the parent gave up or has ended; the child then leaves without running
  // anything.
  if (read(3, &go, 1) == 1) {
    if (*launch.folder == '\0' || chdir(launch.folder) == 0) {
      execve(launch.file, launch.arguments, launch.environment);
    }
    int code = errno;
    (void)!write(3, &code, sizeof code);
  }
  // Not exit, which would run the parent's exit handlers and flush its copied buffers a second
  // time.
  _exit(127);
}

}  // namespace

Program Requested(const std::string& path, const std::vector<std::string>& arguments,
                  const std::map<std::string, std::string>& environment) {
  Program program;
  program.file = ProgramFile(path);
  program.path = path.find('/') == std::string::npos ? MacPath(program.file) : path;
  auto user = environment.find("MAC_USER");
  program.user = user == environment.end() ? CurrentUser() : user->second;
  program.environment = Environment(program.user, environment);
  program.arguments = arguments;
  // This must precede the insertion below, which moves "-c" from index 0 to 1. The record further
  // down keeps the text as the caller wrote it.
  if (IsShellText(program.path, arguments)) program.arguments[1] = HostText(arguments[1]);
  program.arguments.insert(program.arguments.begin(), path);

  if (auto fault = machine::Fault("process.launch", {FileName(program.path)})) {
    Fail(int(machine::Number(*fault, "errno", EAGAIN)));
  }
  struct stat file;
  // Checked here so that a missing or non-executable file fails before anything is recorded or
  // forked.
  if (stat(program.file.c_str(), &file) != 0) Fail(errno);
  if (!S_ISREG(file.st_mode) || ::access(program.file.c_str(), X_OK) != 0) Fail(EACCES);

  machine::Record("start", Value::dictionary({{"path", program.path},
                                              {"arguments", machine::ToValue(arguments)},
                                              {"user", program.user}}));
  return program;
}

Child Spawn(const Program& program, const Streams& streams) {
  Enter();
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) Fail(errno);
  Descriptor toChild(ends[0]), toParent(ends[1]);
  Descriptor nothing(open("/dev/null", O_RDWR | O_CLOEXEC));
  if (!toChild || !toParent || !nothing) Fail(EMFILE);

  std::vector<char*> arguments = Pointers(program.arguments);
  std::vector<char*> environment = Pointers(program.environment);
  // A stream that isn't there gets /dev/null, open for both reading and writing.
  auto numberOf = [&](const Descriptor& stream) { return (stream ? stream : nothing).Number(); };
  Launch launch = {program.file.c_str(),          arguments.data(),        environment.data(),
                   program.folder.c_str(),        numberOf(streams.input), numberOf(streams.output),
                   numberOf(streams.errorOutput), toParent.Number()};
  pid_t pid;
  {
    SignalsHeld held;  // the child must not run this process's handlers
    pid = fork();
    if (pid == 0) Become(launch);
  }
  if (pid < 0) Fail(errno);
  // While the parent held this end too, the read below would never see the socket close.
  toParent.Close();

  // The child stands in the table before its program runs, so it is found at once.
  int code = EIO;
  // Whatever throws in here leaves `code` at EIO, which is then reported.
  try {
    Descriptor end(int(syscall(SYS_pidfd_open, pid, 0)));
    if (!end) Fail(errno);
    Enter({pid, program.user, program.path});
    (void)!send(toChild.Number(), "", 1, MSG_NOSIGNAL);
    ssize_t length;
    do {
      length = read(toChild.Number(), &code, sizeof code);
    } while (length < 0 && errno == EINTR);
    // End of stream: exec has closed the child's end. Otherwise `code` now holds the errno that
    // the child sent.
    if (length == 0) return {pid, std::move(end)};
    Forget(pid);
  } catch (const std::exception&) {
    // Without the go byte the child is still waiting. Closing the socket ends its read, so waitpid
    // below returns.
    toChild.Close();
  }
  // The caller gets no Child on failure, so the process is reaped here.
  waitpid(pid, nullptr, 0);
  Fail(code);
}

}  // namespace mac::process
