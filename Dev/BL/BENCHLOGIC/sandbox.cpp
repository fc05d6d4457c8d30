// The folder on the measured volume: a test file of the wanted size, and the file through which
// each result passes.
//
// Whoever may write on the volume can put links in their places at any moment. So both files are
// new ones, and whoever works with them, fio too, has them open.

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <random>
#include <system_error>

#include "Dev/BL/BENCHLOGIC/benchmark_manager.h"
#include "mac/clock.h"
#include "mac/disks.h"

namespace {

namespace fs = ghc::filesystem;
using Milliseconds = std::chrono::milliseconds;

constexpr size_t kMebibyte = size_t{1} << 20;

// Its time follows in hexadecimal digits.
constexpr std::string_view kFolderName = "TalveronPerf";

std::string NameFrom(Milliseconds time) {
  char digits[16];
  const auto end = std::to_chars(digits, std::end(digits), time.count(), 16).ptr;
  return std::string(kFolderName) + std::string(digits, end);
}

// None: somebody else's folder.
std::optional<Milliseconds> TimeOf(const std::string& name) {
  constexpr size_t kDigits = 11;  // from 2004 to 2527
  if (name.size() != kFolderName.size() + kDigits) return {};
  if (name.compare(0, kFolderName.size(), kFolderName) != 0) return {};
  uint64_t time = 0;
  const char* const end = name.data() + name.size();
  const auto read = std::from_chars(end - kDigits, end, time, 16);
  if (read.ec != std::errc() || read.ptr != end) return {};
  return Milliseconds(time);
}

Milliseconds Now() {
  const auto now = mac::Now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::seconds>(now);
}

// Of runs whose process was killed, or whose drive was pulled: their files are large.
void DeleteLeftovers(const fs::path& mountPoint) {
  std::vector<fs::path> leftovers;
  for (const fs::directory_entry& entry : fs::directory_iterator(mountPoint)) {
    const auto time = TimeOf(entry.path().filename());
    if (time && Now() - *time > std::chrono::hours(24) && fs::is_directory(entry.symlink_status()))
      leftovers.push_back(entry.path());
  }
  std::error_code error;  // the next run tries again
  for (const fs::path& folder : leftovers) fs::remove_all(folder, error);
}

// New, so that nobody else's file can lie in it.
std::string MakeFolder(const Folder& volume) {
  for (Milliseconds time = Now();; ++time) {
    const std::string name = NameFrom(time);
    if (mkdirat(volume.descriptor(), name.c_str(), 0700) == 0) return name;
    if (errno != EEXIST) throw std::system_error(errno, std::generic_category(), name);
  }
}

constexpr char kResultFile[] = "result.txt";
std::string NameOfTestFile(const fs::path& folder) { return folder.filename().string() + ".dat"; }

Descriptor MakeFile(const Folder& folder, const std::string& name) {
  constexpr int kFlags = O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC;
  return Descriptor(openat(folder.descriptor(), name.c_str(), kFlags, 0600));
}

double InMebibytes(uint64_t bytes) { return static_cast<double>(bytes) / kMebibyte; }

}  // namespace

ePB_ERR_STATUS PerfBenchManager::_PrepareSandbox() {
  const std::string& name = input_.bsdName;
  const auto session = mac::DASessionCreate();
  if (!session) {
    TP_LOG(kModule, Failure, L"Failed to create session");
    return ePB_ERR_FAILED;
  }
  const auto disk = mac::DADiskCreateFromBSDName(session, name);
  if (!disk) {
    TP_LOG(kModule, Failure, L"Failed to create disk object for bsd name: " << name);
    return ePB_ERR_FAILED;
  }
  const std::string mountPoint =
      mac::DADiskCopyDescription(disk)[mac::kDADiskDescriptionVolumePathKey].asString();
  if (mountPoint.empty()) return ePB_ERR_FAILED;

  const bool isWritable = mac::access(mountPoint, W_OK) == 0;
  if (isWritable) AtBoundary(kModule, __func__, [&] { DeleteLeftovers(mountPoint); });

  mac::StatFs volume;
  const uint64_t size = input_.seqWrite.fileSize;
  if (mac::statfs(mountPoint, volume) && size > volume.free) {
    TP_LOG(kModule, Failure,
           L"[" << name << L"] Insufficient free space " << InMebibytes(volume.free)
                << L"(MB) available to create file " << InMebibytes(size) << L"(MB)");
    return ePB_ERR_NO_SPACE;
  }
  const ePB_ERR_STATUS status = isWritable ? _CreateSandbox(mountPoint) : ePB_ERR_FAILED;
  if (status == ePB_ERR_FAILED) {
    TP_LOG(kModule, Failure, L"Failed to find suitable volume for test");
  }
  return status;
}

ePB_ERR_STATUS PerfBenchManager::_CreateSandbox(const fs::path& mountPoint) {
  return AtBoundary(kModule, __func__, ePB_ERR_FAILED, [&] {
    const Folder volume(mountPoint);
    if (!volume) return ePB_ERR_FAILED;
    folder_ = mountPoint / MakeFolder(volume);
    Folder sandbox = volume.Inner(folder_.filename());
    if (!sandbox) return ePB_ERR_FAILED;
    sandbox_ = std::move(sandbox);
    testFile_ = MakeFile(*sandbox_, NameOfTestFile(folder_));
    resultFile_ = MakeFile(*sandbox_, kResultFile);
    return testFile_ && resultFile_ ? _FillTestFile() : ePB_ERR_FAILED;
  });
}

// With one buffer, and little in the host's memory: a stopped run ends soon, and what is measured
// afterwards is the drive.
ePB_ERR_STATUS PerfBenchManager::_FillTestFile() const {
  constexpr uint64_t kBetweenFlushes = 32;
  std::vector<char> buffer(kMebibyte);
  std::mt19937 random(static_cast<unsigned>(Now().count() / 1000));
  std::generate(buffer.begin(), buffer.end(), [&] { return static_cast<char>(random()); });

  const int file = testFile_.number();
  const uint64_t pieces = input_.seqWrite.fileSize / kMebibyte;
  for (uint64_t piece = 1; piece <= pieces; ++piece) {
    if (_IsStopped()) {
      TP_LOG_AS("_CreateSandbox", kModule, Failure, L"Benchmark stopped");
      return ePB_ERR_STOPPED;
    }
    if (write(file, buffer.data(), kMebibyte) != static_cast<ssize_t>(kMebibyte)) {
      TP_LOG_AS("_CreateSandbox", kModule, Failure,
                L"Failed to write file with error: 0x" << std::hex << errno);
      return ePB_ERR_FAILED;
    }
    if (piece % kBetweenFlushes != 0 && piece != pieces) continue;
    if (mac::DropCache(file) != 0) {
      TP_LOG_AS("_CreateSandbox", kModule, Failure,
                L"Failed to set file as non cacheable with error: 0x" << std::hex << errno);
      return ePB_ERR_FAILED;
    }
  }
  return ePB_ERR_NONE;
}

// Its files stay open when the drive is pulled, or another volume gets the mount point.
bool PerfBenchManager::_IsSandboxThere() const {
  mac::StatFs volume;
  return sandbox_ && mac::fstatfs(sandbox_->descriptor(), volume) &&
         volume.f_mntonname == folder_.parent_path();
}

void PerfBenchManager::_DeleteSandbox() {
  const auto remove = [&](const std::string& file, const wchar_t* failure) {
    for (int attempt = 0; attempt < 5; ++attempt) {
      if (unlinkat(sandbox_->descriptor(), file.c_str(), 0) == 0 || errno == ENOENT) return;
      mac::Sleep(Milliseconds(125));
    }
    TP_LOG_AS("_Finish", kModule, Failure, failure << std::hex << errno);
  };
  if (_IsSandboxThere()) {
    remove(kResultFile, L"Failed to delete the result file with error: 0x");
    remove(NameOfTestFile(folder_), L"Failed to delete the sandbox with error: 0x");
    std::error_code error;
    fs::remove_all(folder_, error);
    if (error) {
      TP_LOG_AS("_Finish", kModule, Failure,
                L"Failed to delete folder with error: 0x" << std::hex << error.value());
    }
  }
  sandbox_.reset();
  testFile_.Close();
  resultFile_.Close();
}
