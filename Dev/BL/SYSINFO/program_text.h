// How this library asks programs.

#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "Dev/Foun/program_output.h"
#include "Dev/Foun/texts.h"

// Nobody waits longer for one of them: the first scan needs what they tell, and the service can't
// be stopped during a scan.
inline constexpr std::chrono::seconds kProgramLimit{60};

// None: it failed or was ended. Empty, too, when its output is no UTF-8.
inline std::optional<std::string> ProgramText(const std::string& program,
                                              const std::vector<std::string>& arguments) {
  const auto output = ProgramOutput(program, arguments, kProgramLimit);
  if (!output) return {};
  return tp_strutils::WideToUTF8(tp_strutils::UTF8ToWide(*output));
}
