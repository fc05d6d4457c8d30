// What tests and the control command do with programs.

#include "mac/control/control.h"

#include <sys/wait.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <thread>

#include "Dev/Foun/ProductData/maker.h"
#include "mac/control/words.h"
#include "mac/disks/picture.h"
#include "mac/host.h"
#include "mac/machine/machine.h"
#include "mac/process/paths.h"
#include "mac/process/product.h"
#include "mac/process/spawn.h"
#include "mac/process/user.h"

namespace mac::control {
namespace {

namespace fs = std::filesystem;

constexpr char kService[] =
    "/Contents/Service/OrvendaTalveronSVC.app/Contents/MacOS/OrvendaTalveronSVC";

enum class Files { kLinks, kCopies };

// Without the tests, and what one of them hides there for a moment. A library's second name stays a
// link to its first.
void LayOut(const fs::path& from, const fs::path& to, Files files) {
  fs::create_directories(to);
  for (const fs::directory_entry& entry : fs::directory_iterator(from)) {
    const fs::path& file = entry.path();
    const fs::path target = to / file.filename();
    if (file.filename() == "Tests" || file.filename().string()[0] == '.') continue;
    if (entry.is_symlink() && fs::read_symlink(file).is_relative())
      fs::copy_symlink(file, target);
    else if (entry.is_directory())
      LayOut(file, target, files);
    else if (files == Files::kCopies)
      fs::copy_file(file, target);
    else
      fs::create_symlink(fs::canonical(file), target);
  }
}

}  // namespace

void AddUser(const std::string& name, const std::string& home) {
  machine::Change([&](machine::Database&) {
    Value users = machine::Setting("users"), user = users[name];
    if (!user.exists()) user = Value::dictionary({{"id", 501 + users.size()}});
    if (!home.empty()) user.set("home", home);
    users.set(name, user);
    machine::Set("users", users);
  });
  const std::string library = process::HomeOf(name) + "/Library";
  fs::create_directories(library + "/Application Support");
  disks::SetHidden(library, true);
}

pid_t AddProcess(const std::string& user, const std::string& path) {
  if (!process::UserId(user)) throw std::runtime_error("no such user: " + user);
  process::Program waiting{path, user, "/bin/sleep", {path, "86400"}, {}};
  process::Child child = process::Spawn(waiting, {});
  process::SignalsHeld held;
  std::thread([pid = child.pid] { waitpid(pid, nullptr, 0); }).detach();
  return child.pid;
}

void Install(const std::string& path, bool copy) {
  const fs::path application = fs::canonical(path);  // without a slash at its end
  fs::path home = *UserDirectory(Directory::kLibrary);
  fs::path installed =
      home / "Application Support/Orvenda/Orvenda Talveron" / application.filename();
  fs::create_directories(installed.parent_path());
  fs::remove_all(installed);
  LayOut(application, installed, copy ? Files::kCopies : Files::kLinks);
  std::error_code present;
  fs::create_directory_symlink("Contents", installed / "contents", present);  // one caller's way

  fs::create_directories(home / "LaunchAgents");
  std::string label = product::kServiceIdentifier;
  std::ofstream(home / "LaunchAgents" / (label + ".plist")) << CFPropertyListCreateData(
      Value::dictionary({{"Label", label},
                         {"ProgramArguments", Value::array({installed.string() + kService})},
                         {"RunAtLoad", true},
                         {"ExitTimeOut", 200}}));
}

void LayOutOwnProduct() {
  const std::string program = process::OwnPath();
  const size_t library = program.rfind("/Library/Application Support/");
  const size_t contents = program.find("/Contents/Service/Tests/", library);
  if (std::getenv("MAC_EXECUTABLE") || contents == std::string::npos) return;
  const std::string own = machine::Folder() + program.substr(library);
  LayOut(program.substr(0, contents), own.substr(0, own.size() - (program.size() - contents)),
         Files::kLinks);
  fs::create_directories(fs::path(own).parent_path());
  fs::create_symlink(program, own);
  setenv("MAC_EXECUTABLE", own.c_str(), 1);
}

namespace {

Value UserWord(const Arguments& arguments) {
  const auto& words = arguments.Expect("user NAME [home=FOLDER]", 1);
  const auto home = arguments.options.find("home");
  AddUser(words[0], home == arguments.options.end() ? "" : home->second);
  return {};
}

Value ShowHome(const Arguments&) { return process::HomeOf(process::CurrentUser()); }

Value ProcessWord(const Arguments& arguments) {
  const auto& words = arguments.Expect("process USER PATH", 2);
  return AddProcess(words[0], words[1]);
}

Value SignWord(const Arguments& arguments) {
  const auto& words = arguments.Expect("sign PATH TEAM IDENTIFIER", 3);
  Sign(words[0], words[1], words[2]);
  return {};
}

Value InstallWord(const Arguments& arguments) {
  const auto& words = arguments.Expect("install PATH [copy]", 1, 2);
  Install(words[0], words.size() == 2 && words[1] == "copy");
  return {};
}

const Words kWords = {{"user", UserWord},
                      {"show home", ShowHome},
                      {"process", ProcessWord},
                      {"sign", SignWord},
                      {"install", InstallWord}};

}  // namespace
}  // namespace mac::control
