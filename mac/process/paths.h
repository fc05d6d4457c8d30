// Fixed Mac paths, and what lies behind them on this host.

#pragma once

#include <string>
#include <string_view>

namespace mac::process {

std::string FileName(std::string_view path);  // what follows the last slash

std::string SearchPath();  // for programs and shells: the layer's own programs come first

// The file that runs when `program` is started: a path, or a bare name to be looked for.
std::string ProgramFile(const std::string& program);

// Whether this host's own program answers there, such as a shell. None of these uses the layer.
bool IsHostProgram(const std::string& macPath);

// The Mac path of a file in the folder of the layer's programs; any other path as it is.
std::string MacPath(const std::string& hostPath);

std::string OwnPath();     // of this process's executable, whatever fault is on
std::string OwnMacPath();  // the same, of a program of the layer its Mac path

// A shell text whose Mac paths lead to what lies behind them, where a word or quoted word begins.
std::string HostText(const std::string& macText);

}  // namespace mac::process
