/*
 * Serves as every program in one executable. The tables called kPrograms fill a shared map while
 * static objects are built, and main picks the entry by the file name under which it was started.
 * `words` must be set before a program runs, because faults and messages read it. A thrown
 * exception becomes a message and status 1.
 */
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <iostream>
#include <map>
#include <optional>
#include <stdexcept>

#include "mac/clock.h"
#include "mac/machine/machine.h"
#include "mac/machine/texts.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

namespace fs = std::filesystem;

std::map<std::string, Program>& AllPrograms() {  // by file name
  // Made on first use, since the tables of other files may be built before the globals of this
  // one.
  static std::map<std::string, Program> programs;
  return programs;
}

std::vector<std::string> words;  // file name and arguments, by which faults are narrowed

// For the build: the links by which the programs are found.
int MakeLinks(const fs::path& folder) {
  fs::path self = fs::read_symlink("/proc/self/exe");
  // Empties the folder first, so that links of programs that are gone do not stay.
  for (const auto& entry : fs::directory_iterator(folder)) fs::remove_all(entry);
  for (const auto& [name, program] : AllPrograms()) {
    // Without its leading slash the path can be appended; an absolute one would replace `folder`.
    // "/bin/df" gets the links bin/df and df.
    fs::path whole = folder / fs::path(program.path).relative_path();
    fs::create_directories(whole.parent_path());
    fs::create_symlink(self, whole);
    fs::create_symlink(self, folder / name);
  }
  return 0;
}

// The exit status, when the fault takes the place of the program's work.
std::optional<int> Apply(const machine::Options& fault) {
  Sleep(machine::Seconds(fault));
  std::cout << std::string(static_cast<std::size_t>(machine::Number(fault, "chatter")), '.');
  auto output = fault.find("output"), bytes = fault.find("bytes");
  if (output != fault.end()) std::cout << output->second;
  if (bytes != fault.end()) std::cout << machine::FromHex(bytes->second).value_or("");
  // The signal may end the process, and what is still buffered would be lost.
  std::cout.flush();
  if (fault.count("signal")) raise(static_cast<int>(machine::Number(fault, "signal")));
  // Waiting, chatter and a signal that is survived do not replace the program, which then runs as
  // usual after them.
  bool instead = output != fault.end() || bytes != fault.end() || fault.count("status");
  return instead ? std::optional<int>(machine::Number(fault, "status")) : std::nullopt;
}

int RunProgram(const Arguments& arguments) {
  auto found = AllPrograms().find(words[0]);
  if (found == AllPrograms().end()) {
    std::cerr << words[0] << ": no program of this name" << std::endl;
    return 127;
  }
  if (auto fault = machine::Fault("program", words)) {
    if (auto status = Apply(*fault)) return *status;
  }
  return found->second.run(arguments);
}

// Copies the value without `key` at every depth, inside arrays too.
Value Without(const Value& value, const std::string& key) {
  if (value.kind() == Value::Array) {
    Value array = Value::array();
    for (const Value& item : value.items()) array.add(Without(item, key));
    return array;
  }
  if (value.kind() != Value::Dictionary) return value;
  Value dictionary = Value::dictionary();
  for (const auto& [name, member] : value.members()) {
    if (name != key) dictionary.set(name, Without(member, key));
  }
  return dictionary;
}

}  // namespace

Programs::Programs(std::initializer_list<Program> table) {
  for (const Program& program : table) {
    // Two paths with the same file name share an entry, and the one registered later wins.
    AllPrograms()[fs::path(program.path).filename()] = program;
  }
}

void Expect(bool understood) {
  // Caught in main, which ends with status 1; Unknown below gives 64 instead.
  if (!understood) throw std::runtime_error("these arguments are not understood");
}

int Unknown(const Arguments& arguments) {
  std::cerr << words[0] << ": unknown arguments:";
  for (const std::string& argument : arguments) std::cerr << " " << argument;
  std::cerr << "\n";
  return 64;
}

void PrintPropertyList(const Value& value) {
  machine::Options fault = machine::Fault("plist", words).value_or(machine::Options());
  // The key is taken out before the list is written, so the result is still well formed.
  std::string list =
      CFPropertyListCreateData(fault.count("without") ? Without(value, fault["without"]) : value);
  // Half of the bytes, 50 of 100, make a list that breaks off in the middle.
  if (fault.count("cut")) list.resize(list.size() / 2);
  std::cout << list;
}

}  // namespace mac::programs

int main(int count, char** arguments) {
  using namespace mac::programs;
  std::vector<std::string> given(arguments + 1, arguments + count);
  words = given;
  // The name comes from the link that was called, not from the executable behind it.
  words.insert(words.begin(), fs::path(arguments[0]).filename());
  int status = 1;
  try {
    // Links are made only under the executable's own name, so "--links" stays an ordinary argument
    // for the programs.
    bool build = words[0] == "mac-program" && given.size() == 2 && given[0] == "--links";
    status = build ? MakeLinks(given[1]) : RunProgram(given);
  } catch (const std::exception& error) {
    std::cerr << words[0] << ": " << error.what() << std::endl;
  }
  std::cout.flush();
  return status;
}
