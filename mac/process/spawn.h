// Starting one program: what NSTask, launch jobs and tests have in common.

#pragma once

#include <signal.h>
#include <sys/types.h>

#include <map>
#include <string>
#include <vector>

#include "mac/machine/files.h"

namespace mac::process {

using machine::Descriptor;

struct Program {
  std::string path;  // the Mac path under which it stands in the process table
  std::string user;
  std::string file;                    // what runs
  std::vector<std::string> arguments;  // the first is the program's name
  std::vector<std::string> environment;
  std::string folder = {};  // in which it starts; empty: the caller's
};

// The program that a caller names, for the user in `environment` or else the caller's. Records the
// start. Throws std::system_error: there is none, or it cannot be started.
Program Requested(const std::string& path, const std::vector<std::string>& arguments,
                  const std::map<std::string, std::string>& environment);

// Its standard streams; one that is not there leads nowhere.
struct Streams {
  Descriptor input, output, errorOutput;
};

struct Child {
  pid_t pid;
  Descriptor end;  // can be read from once the program has ended
};

// Returns once the program runs, in a process group of its own; the caller reaps it. Throws
// std::system_error.
Child Spawn(const Program&, const Streams&);

// No signal of the process arrives on this thread, nor on those that it makes meanwhile.
class SignalsHeld {
 public:
  SignalsHeld() {
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before_);
  }
  ~SignalsHeld() { pthread_sigmask(SIG_SETMASK, &before_, nullptr); }
  SignalsHeld(const SignalsHeld&) = delete;
  SignalsHeld& operator=(const SignalsHeld&) = delete;

 private:
  sigset_t before_;
};

}  // namespace mac::process
