// What a program answers.

#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

// Runs a program to its end, without a shell: each argument reaches it as it is. Its whole standard
// output, as it stands; none when it could not be started or ended with a status other than 0. One
// that is still running after `limit` is ended with all that it started, and gives none either.
// What it writes to standard error is dropped.
std::optional<std::string> ProgramOutput(const std::string& program,
                                         const std::vector<std::string>& arguments,
                                         std::optional<std::chrono::seconds> limit = {});
