// How this library asks programs.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Dev/Foun/program_output.h"
#include "Dev/Foun/texts.h"

// None: it failed or was ended. Empty, too, when its output is no UTF-8. A program that hangs
// counts as one, whatever it is asked for: otherwise each of its command lines would cost a minute.
inline std::optional<std::string> ProgramText(const std::string& program,
                                              const std::vector<std::string>& arguments) {
  const auto output = ProgramOutput(program, arguments, program);
  if (!output) return {};
  return tp_strutils::WideToUTF8(tp_strutils::UTF8ToWide(*output));
}
