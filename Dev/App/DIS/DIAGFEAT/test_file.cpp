#include "Dev/App/DIS/DIAGFEAT/test_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <random>

#include "Dev/App/DIS/DIAGFEAT/log.h"
#include "Dev/Foun/whole_file.h"

namespace fs = ghc::filesystem;

namespace {

constexpr std::string_view kLetters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ", kEnding = "TAL.tmp";
constexpr size_t kRandomLetters = 6;

std::string NewName() {
  std::mt19937 random(std::random_device{}());
  std::string name;
  while (name.size() < kRandomLetters) name += kLetters[random() % kLetters.size()];
  return name.append(kEnding);
}

bool IsTestFileName(const std::string& name) {
  return name.size() == kRandomLetters + kEnding.size() &&
         name.find_first_not_of(kLetters) >= kRandomLetters &&
         name.compare(kRandomLetters, kEnding.size(), kEnding) == 0;
}

}  // namespace

std::unique_ptr<TestFile> TestFile::Make(const std::string& folder) {
  const std::string path = folder + "/" + NewName();
  // O_EXCL: neither what lies there already, nor what a link there leads to.
  Descriptor file(open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
  if (!file) return nullptr;
  flock(file.number(), LOCK_EX | LOCK_NB);  // on volumes without locks, lost files stay
  return std::unique_ptr<TestFile>(new TestFile(path, std::move(file)));
}

TestFile::~TestFile() {
  if (unlink(path_.c_str()) != 0 && errno != ENOENT) {
    TP_LOG(kModule, Failure, L"Failed to delete the file, error: " << errno);
  }
}

void RemoveLostTestFiles(const std::string& folder) {
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    if (IsTestFileName(entry->path().filename().string())) RemoveUnlessHeld(entry->path());
  }
}
