#include "mac/process/paths.h"

#include <errno.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string_view>

#include "mac/machine/files.h"
#include "mac/machine/machine.h"
#include "mac/machine/places.h"
#include "mac/process.h"

namespace mac {
namespace process {
namespace {

// Programs of this host that answer as those of a Mac do.
constexpr std::string_view kHostPrograms[] = {"/bin/sh",        "/bin/bash",     "/usr/bin/awk",
                                              "/usr/bin/unzip", "/usr/bin/true", "/usr/bin/false"};

// Below these, nothing else is there but the layer's own programs. The build lays a link for each
// of them into one folder, twice: by its whole Mac path, and by its name alone for the search path.
constexpr std::string_view kProgramFolders[] = {"/bin/", "/sbin/", "/usr/"};
constexpr std::string_view kMachineFolders[] = {"/System/", "/Library/", "/Applications/"};

constexpr char kLicence[] =
    "/System/Library/CoreServices/Setup Assistant.app/Contents/Resources/en.lproj/"
    "OSXSoftwareLicense.rtf";

bool BeginsWith(std::string_view text, std::string_view prefix) {
  return text.substr(0, prefix.size()) == prefix;
}

std::string InLayer(const std::string& macPath) { return machine::kProgramLinks + macPath; }

bool Exists(const std::string& path) { return ::access(path.c_str(), F_OK) == 0; }

std::string Nowhere(const std::string& macPath) { return InLayer("/missing" + macPath); }

// Callers read the system's name from the title line of the licence. The backslash at its end
// matters: they drop the line's last character, or else all backslashes.
void LayDownLicence() {
  std::string text = "{\\rtf1\\ansi\n{\\b SOFTWARE LICENSE AGREEMENT FOR macOS " +
                     machine::Setting("os.name").asString() + "\\\n}}\n";
  std::filesystem::path file = machine::Folder() + "/root" + kLicence;
  if (machine::ReadFile(file) == text) return;
  std::error_code ignored;
  std::filesystem::create_directories(file.parent_path(), ignored);
  std::string beside = file.string() + "." + std::to_string(::getpid());
  std::ofstream(beside) << text;
  std::filesystem::rename(beside, file, ignored);
}

constexpr std::string_view kBetweenWords = " \t\n;|&()<>'\"`";

// How much of a word, quoted or not, is a Mac path that leads elsewhere here.
size_t MappedLength(std::string_view word) {
  constexpr std::string_view kSystem = "/System/Library/";
  if (BeginsWith(word, kSystem)) return kSystem.size();
  std::string path(word.substr(0, word.find_first_of(kBetweenWords)));
  bool mapped = BeginsWith(path, "/") && (IsHostProgram(path) || Exists(InLayer(path)));
  return mapped ? path.size() : 0;
}

// For a shell text, outside quotes. The build may lie below a folder with a space in its name.
std::string Escaped(const std::string& path) {
  std::string text;
  for (const unsigned char c : path) {
    if (c < 0x80 && !std::isalnum(c) && !std::strchr("/-_.", c)) text += '\\';
    text += static_cast<char>(c);
  }
  return text;
}

}  // namespace

std::string FileName(std::string_view path) {
  return std::string(path.substr(path.rfind('/') + 1));
}

std::string SearchPath() { return std::string(machine::kProgramLinks) + ":/usr/bin:/bin"; }

std::string ProgramFile(const std::string& program) {
  if (program.find('/') != std::string::npos) return HostPath(program);
  std::istringstream folders(SearchPath());
  for (std::string folder; std::getline(folders, folder, ':');) {
    std::string file = folder + "/" + program;
    if (program.empty() || ::access(file.c_str(), X_OK) != 0) continue;
    return machine::Fault("program.missing", {MacPath(file)}) ? Nowhere("/" + program) : file;
  }
  return Nowhere("/" + program);
}

bool IsHostProgram(const std::string& macPath) {
  return std::find(std::begin(kHostPrograms), std::end(kHostPrograms), macPath) !=
         std::end(kHostPrograms);
}

std::string MacPath(const std::string& hostPath) {
  std::string name = "/" + FileName(hostPath);
  for (const char* folder : {"/bin", "/sbin", "/usr/bin", "/usr/sbin"}) {
    std::string macPath = folder + name;
    if (hostPath == InLayer(name) || hostPath == InLayer(macPath)) {
      if (Exists(InLayer(macPath))) return macPath;
    }
  }
  return hostPath;
}

std::string OwnMacPath() {
  std::string path = OwnPath();
  // The layer's programs are one executable: which of them it is, says the name it was started by.
  if (FileName(path) == "mac-program") path = InLayer("/" + FileName(program_invocation_name));
  return MacPath(path);
}

std::string HostText(const std::string& macText) {
  std::string text;
  for (size_t at = 0; at < macText.size();) {
    bool begins = at == 0 || kBetweenWords.find(macText[at - 1]) != std::string_view::npos;
    size_t length = begins ? MappedLength(std::string_view(macText).substr(at)) : 0;
    if (length > 0) {
      const bool quoted = at > 0 && std::strchr("'\"", macText[at - 1]);
      const std::string path = HostPath(macText.substr(at, length));
      text += quoted ? path : Escaped(path);
    } else {
      text += macText[at++];
    }
    at += length;
  }
  return text;
}

}  // namespace process

std::string HostPath(const std::string& macPath) {
  using namespace process;
  if (machine::Fault("program.missing", {macPath})) return Nowhere(macPath);
  if (IsHostProgram(macPath)) return macPath;
  for (std::string_view folder : kMachineFolders) {
    if (!BeginsWith(macPath, folder)) continue;
    if (folder == "/System/") LayDownLicence();
    return machine::Folder() + "/root" + macPath;
  }
  for (std::string_view folder : kProgramFolders) {
    if (BeginsWith(macPath, folder)) return InLayer(macPath);
  }
  return macPath;
}

}  // namespace mac
