// What a program answers.

#pragma once

#include <optional>
#include <string>
#include <vector>

// Runs a program to its end, without a shell: each argument reaches it as it is. Its whole standard
// output, as it stands; none when it could not be started, hangs or ended with a status other than
// 0. What it writes to standard error is dropped. A `question` with a name isn't asked again for a
// minute once it has hung (mac/questions.h); without one, the program is always tried.
std::optional<std::string> ProgramOutput(const std::string& program,
                                         const std::vector<std::string>& arguments,
                                         const std::string& question = {});
