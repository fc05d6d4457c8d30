// File calls that fail or end the process, for test programs that use `filefaults`.
//
// A power cut at every step in turn:
//
//   int step = 1;
//   while (IsCutOff("rename", step, folder, [&] { Install(); })) {
//     EXPECT_TRUE(IsWhole(folder)) << "cut off at step " << step++;
//   }
//   EXPECT_GT(step, 1);
#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "mac/filefaults/filefaults.h"
#include "mac/machine/machine.h"
#include "tests/support/child_process.h"

// Runs `work` in a child process, whose file call of this kind and number (from 1 on) below the
// folder does `what` (mac/filefaults/filefaults.h). Gives the child's status.
template <class Work>
int StatusWith(const std::string& kind, int number, const std::string& what,
               const std::string& folder, Work work) {
  return StatusOf(Child([&] {
    SetFileFault((kind + ":" + std::to_string(number) + ":" + what + ":" + folder).c_str());
    work();
  }));
}

// Whether the work was cut off at that call. False: it came to its end without so many calls.
template <class Work>
bool IsCutOff(const std::string& kind, int number, const std::string& folder, Work work) {
  const int status = StatusWith(kind, number, "kill", folder, work);
  if (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL) return true;
  EXPECT_EQ(status, 0) << "at its end without a fault";
  return false;
}

// What a program's environment needs for that, with the library `filefaults` and its setting. At a
// space in the library's path the loader would divide it, so the machine's folder gets a link.
inline std::map<std::string, std::string> FileFaultIn(const char* library,
                                                      const std::string& fault) {
  const std::string link = mac::machine::Folder() + "/libfilefaults.so";
  std::error_code isThere;
  std::filesystem::create_symlink(library, link, isThere);
  return {{"LD_PRELOAD", link},
          {"MAC_FILE_FAULT", fault},
          {"ASAN_OPTIONS", "verify_asan_link_order=0"}};
}
