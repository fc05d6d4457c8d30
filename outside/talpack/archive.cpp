#include "outside/talpack/archive.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>
#include <vector>

namespace fs = ghc::filesystem;

namespace {

// To its end, without a shell.
bool Run(const fs::path& folder, std::vector<std::string> words) {
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addchdir_np(&actions, folder.c_str());
  pid_t child = 0;
  const int failed =
      posix_spawnp(&child, arguments[0], &actions, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  int status = 0;
  return failed == 0 && waitpid(child, &status, 0) == child && status == 0;
}

}  // namespace

Archive::Archive() {
  std::string name = (fs::temp_directory_path() / "talpack-XXXXXX").string();
  if (mkdtemp(name.data()) == nullptr) throw std::runtime_error("cannot make " + name);
  folder_ = name;
  fs::create_directory(folder_ / "content");
}

Archive::~Archive() {
  std::error_code ignored;
  fs::remove_all(folder_, ignored);
}

fs::path Archive::operator/(const std::string& path) const {
  const fs::path file = folder_ / "content" / path;
  fs::create_directories(file.parent_path());
  return file;
}

void Archive::Write(const fs::path& file) const {
  fs::remove(file);  // or zip would add to it
  std::vector<std::string> words = {"zip", "-q", "-r", "-y", "-X", fs::absolute(file).string(),
                                    "."};
  for (const auto& entry : fs::directory_iterator(folder_)) {
    const std::string name = entry.path().filename().string();
    if (name != "content") words.push_back("../" + name);
  }
  if (!Run(folder_ / "content", words)) throw std::runtime_error("zip failed");
}
