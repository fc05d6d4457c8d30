// What tests and the control command do with programs.

#include "mac/control/control.h"

#include <sys/wait.h>

#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <thread>

#include "Dev/Foun/ProductData/maker.h"
#include "mac/control/words.h"
#include "mac/disks/picture.h"
#include "mac/host.h"
#include "mac/machine/machine.h"
#include "mac/process/spawn.h"
#include "mac/process/user.h"

namespace mac::control {
namespace {

namespace fs = std::filesystem;

constexpr char kService[] =
    "/Contents/Service/OrvendaTalveronSVC.app/Contents/MacOS/OrvendaTalveronSVC";

void CopyWithoutTests(const fs::path& from, const fs::path& to) {
  fs::create_directories(to);
  for (const fs::directory_entry& entry : fs::directory_iterator(from)) {
    fs::path target = to / entry.path().filename();
    if (entry.path().filename() == "Tests") continue;
    if (entry.is_directory() && !entry.is_symlink())
      CopyWithoutTests(entry.path(), target);
    else
      fs::copy(entry.path(), target, fs::copy_options::copy_symlinks);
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
  std::error_code present;
  fs::create_directory_symlink("Contents", application / "contents", present);  // one caller's way
  fs::remove_all(installed);
  if (copy)
    CopyWithoutTests(application, installed);
  else
    fs::create_directory_symlink(application, installed);

  fs::create_directories(home / "LaunchAgents");
  std::string label = product::kServiceIdentifier;
  std::ofstream(home / "LaunchAgents" / (label + ".plist")) << CFPropertyListCreateData(
      Value::dictionary({{"Label", label},
                         {"ProgramArguments", Value::array({installed.string() + kService})},
                         {"RunAtLoad", true}}));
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
