// Other processes on the test's machine.

#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

// Runs `work` in a child, whose status is 0 when all that it expects holds and it throws nothing.
template <class Work>
pid_t Child(Work work) {
  const pid_t child = fork();
  if (child != 0) return child;
  try {
    work();
  } catch (...) {  // or the child would go on with the rest of the test
    ADD_FAILURE() << "exception in a child process";
  }
  _exit(testing::Test::HasFailure());
}

inline int StatusOf(pid_t child) {
  int status = -1;
  waitpid(child, &status, 0);
  return status;
}
