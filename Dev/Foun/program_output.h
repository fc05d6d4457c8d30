// What a program answers.

#pragma once

#include <optional>
#include <string>
#include <vector>

// Runs a program to its end, without a shell: each argument reaches it as it is. Its whole standard
// output, as it stands; none when it could not be started, hangs (mac/questions.h, also for `what`)
// or ended with a status other than 0. What it writes to standard error is dropped.
std::optional<std::string> ProgramOutput(const std::string& program,
                                         const std::vector<std::string>& arguments,
                                         const std::string& what = {});
