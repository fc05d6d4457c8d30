// Small programs that say something of the host or act on its processes.

#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iostream>

#include "mac/machine/machine.h"
#include "mac/process.h"
#include "mac/process/boots.h"
#include "mac/process/user.h"
#include "mac/programs/program.h"

namespace mac::programs {
namespace {

// One line, or status 1 where the value is missing.
int Print(const Value& value) {
  // Nothing is printed then, so callers can tell a missing value from an empty one.
  if (!value.exists()) return 1;
  std::cout << value.asString() << "\n";
  return 0;
}

int SwVers(const Arguments& arguments) {
  std::string version = machine::Setting("os.version").asString();
  // Only a third part of zero is dropped: "11.0.0" becomes "11.0", while "11.0" and "10.15.7"
  // stay. Two dots also make sure that there are two characters to compare.
  if (std::count(version.begin(), version.end(), '.') > 1 &&
      version.compare(version.size() - 2, 2, ".0") == 0) {
    version.resize(version.size() - 2);
  }
  if (arguments == Arguments{"-productName"}) return Print("macOS");
  if (arguments == Arguments{"-productVersion"}) return Print(version);
  if (arguments == Arguments{"-buildVersion"}) return Print(machine::Setting("os.build"));
  return Unknown(arguments);
}

int Arch(const Arguments& arguments) {
  return arguments.empty() ? Print("i386") : Unknown(arguments);
}

int Defaults(const Arguments& arguments) {
  if (arguments != Arguments{"read", "-g", "AppleInterfaceStyle"}) {
    return Unknown(arguments);
  }
  // With no appearance set, this ends with status 1 and prints nothing.
  return Print(machine::Setting("appearance"));
}

int Trimforce(const Arguments& arguments) {
  if (arguments != Arguments{"enable"} && arguments != Arguments{"disable"}) {
    return Unknown(arguments);
  }
  std::string first, second;
  // Both lines are read before anything is decided. Input that ends early leaves them empty, which
  // counts as not confirmed.
  std::getline(std::cin, first);
  std::getline(std::cin, second);
  if (!process::Privileged() || first != "y" || second != "y") {
    std::cerr << "trimforce: not permitted, or not confirmed\n";
    return 1;
  }
  machine::Set("trim", arguments[0] == "enable");
  return 0;
}

int Open(const Arguments& arguments) {
  if (arguments.size() != 1) return Unknown(arguments);
  // The path is looked up where it lies on the host, but recorded as it was given. Nothing is
  // opened.
  if (!std::filesystem::exists(HostPath(arguments[0]))) {
    std::cerr << "The file " << arguments[0] << " does not exist.\n";
    return 1;
  }
  machine::Record("open", Value::dictionary({{"path", arguments[0]}}));
  return 0;
}

int Killall(const Arguments& arguments) {
  if (arguments.size() != 1) return Unknown(arguments);
  int ended = 0;
  for (pid_t pid : proc_listpids(getuid())) {
    // Its own process is passed over, as it could bear the name asked for. Only signals that could
    // be sent are counted, and nobody waits for the processes to end.
    if (pid != ::getpid() && proc_name(pid) == arguments[0]) ended += kill(pid, SIGTERM) == 0;
  }
  if (ended > 0) return 0;
  std::cerr << "No matching processes belonging to you were found\n";
  return 1;
}

int Ipconfig(const Arguments& arguments) {
  if (arguments.size() != 3 || arguments[0] != "getoption") return Unknown(arguments);
  // "getoption en0 router" reads "router" from the setting "net.options.en0".
  return Print(machine::Setting("net.options." + arguments[1])[arguments[2]]);
}

std::string Date(int64_t seconds) {
  std::time_t time = std::time_t(seconds);
  std::tm parts;
  char text[32];
  // Local time without year or seconds, such as "Thu Jan  1 00:00"; %e pads the day with a blank,
  // so the width stays the same.
  std::strftime(text, sizeof text, "%a %b %e %H:%M", localtime_r(&time, &parts));
  return text;
}

// User and terminal fill 11 columns; callers read the date from the 12th on.
int Last(const Arguments& arguments) {
  if (arguments != Arguments{"reboot"} && arguments != Arguments{"shutdown"}) {
    return Unknown(arguments);
  }
  std::vector<process::Boot> boots = process::Boots();
  // From the back, so that the last entry of Boots() is printed first.
  for (auto boot = boots.rbegin(); boot != boots.rend(); ++boot) {
    if (boot->name == arguments[0]) {
      // The name is padded to ten columns and "~" is the eleventh. The 25 blanks and the date
      // follow.
      std::printf("%-10s~%25s%s\n", boot->name.c_str(), "", Date(boot->time).c_str());
    }
  }
  // The time of the first entry, whichever name it has.
  std::printf("\nwtmp begins %s\n", Date(boots.front().time).c_str());
  return 0;
}

int Ipcs(const Arguments& arguments) {
  if (arguments != Arguments{"-m", "-p"}) return Unknown(arguments);
  std::cout << "Shared Memory:\n"
               "T     ID     KEY        MODE       OWNER    GROUP  CPID  LPID\n";
  // If this cannot be opened, the loops below do not run and only the heading is printed.
  std::ifstream segments("/proc/sysvipc/shm");
  std::string line;
  std::getline(segments, line);  // its heading
  while (std::getline(segments, line)) {
    int key = 0, id = 0, creator = 0, last = 0;
    unsigned mode = 0;
    unsigned long size = 0;
    // The first six columns are enough. The size is read only to get past it to the two process
    // numbers.
    if (std::sscanf(line.c_str(), "%d %d %o %lu %d %d", &key, &id, &mode, &size, &creator, &last) !=
        6) {
      continue;
    }
    std::string rights = "--rwarwarwa";
    // Bit 0 is the owner's read bit and belongs to the third character. Mode 0640 gives
    // "--rw-r-----".
    for (int bit = 0; bit < 9; ++bit) {
      if (!(mode & (0400u >> bit))) rights[size_t(2 + bit)] = '-';
    }
    // The key goes through unsigned to be printed as hex: -1 becomes 0xffffffff. Owner and group
    // are the present user and "staff", whoever made the segment on the host.
    std::printf("m  %d 0x%08x %s %s staff %d %d\n", id, unsigned(key), rights.c_str(),
                NSUserName().c_str(), creator, last);
  }
  return 0;
}

// Callers ask the process table. Whoever still starts one of these shall notice.
int Retired(const Arguments&) {
  std::cerr << program_invocation_short_name << ": ask mac/process.h instead\n";
  // The status by which shells report a command that was not found.
  return 127;
}

const Programs kPrograms = {
    {"/usr/bin/sw_vers", SwVers},       {"/usr/bin/arch", Arch}, {"/usr/bin/defaults", Defaults},
    {"/usr/sbin/trimforce", Trimforce}, {"/usr/bin/open", Open}, {"/usr/bin/killall", Killall},
    {"/usr/sbin/ipconfig", Ipconfig},   {"/usr/bin/last", Last}, {"/usr/bin/ipcs", Ipcs},
    {"/usr/bin/id", Retired},           {"/bin/ps", Retired},    {"/usr/bin/pgrep", Retired}};

}  // namespace
}  // namespace mac::programs
