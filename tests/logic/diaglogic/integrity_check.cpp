// The check writes a gigabyte, so there are few cases here.

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "mac/control/control.h"
#include "tests/logic/diaglogic/played_disks.h"
#include "tests/support/file_faults.h"

namespace {
// Whether a read at this place fails, as at a damaged sector.
std::function<bool(off_t)> failsAt;
}  // namespace

// Defined in the program itself, this takes precedence over the C library's pread, so the reads of
// the code under test come through here as well.
extern "C" ssize_t pread(int file, void* data, size_t length, off_t offset) {
  if (failsAt && failsAt(offset)) return errno = EIO, -1;
  // The system call is made directly, because calling pread would lead back into this function.
  return syscall(SYS_pread64, file, data, length, offset);
}

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
namespace fs = std::filesystem;

// 2^30 / 885 gives 1213267 with 529 bytes left over. Those belong to the last block, which is thus
// longer than the others.
constexpr unsigned kBlocks = 885, kBlock = (1 << 30) / kBlocks;

struct IntegrityCheck : testing::Test {
  IntegrityCheck() {
    mac::control::SetClockSpeed(1000);  // without the pauses between blocks
    // Makes an empty file, since the check writes only to one that is already there.
    std::ofstream{path};
  }
  ~IntegrityCheck() override { fs::remove_all(folder); }

  int Write(DIS_Run& run) { return diagnosis->WriteFileAndCheck(run, kBlocks, path); }
  int Read(DIS_Run& run) { return diagnosis->ReadFileAndCheck(run, kBlocks, path); }
  int Recover() {
    DIS_Run recovery(0);
    return diagnosis->RecovIntegrityCheckErr(recovery, kBlocks, path);
  }
  std::vector<unsigned> Changed() const {
    std::vector<DIS_ExecResult> errors;
    diagnosis->GetIntegrityCheckErrStatus(0, errors);
    std::vector<unsigned> blocks;
    for (const DIS_ExecResult& error : errors) blocks.push_back(error.block);
    return blocks;
  }
  char ByteAt(uint64_t offset) const {
    std::ifstream file(path, std::ios::binary);
    file.seekg(static_cast<std::streamoff>(offset));
    return static_cast<char>(file.get());
  }
  void Change(uint64_t offset) const {
    // Opened for reading too, because a stream opened for output alone would empty the file.
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(static_cast<std::streamoff>(offset));
    // One more than the present value differs from it whatever it was, even where it wraps around.
    file.put(static_cast<char>(ByteAt(offset) + 1));
  }
  // How many of the file's pages the computer still has in memory.
  long Remembered() const {
    const size_t size = fs::file_size(path);
    const int file = open(path.c_str(), O_RDONLY);
    void* data = mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0);
    std::vector<unsigned char> pages(size / 4096);
    // Mapping the file reads none of it. mincore then tells for each page whether it is in memory,
    // in the lowest bit of its byte.
    EXPECT_EQ(mincore(data, size, pages.data()), 0);
    munmap(data, size);
    close(file);
    return std::count_if(pages.begin(), pages.end(), [](int page) { return page & 1; });
  }

  const mac::control::TestMachine machine;
  const fs::path folder = [] {
    std::string name = fs::temp_directory_path() / "check-XXXXXX";
    return fs::path(mkdtemp(name.data()));
  }();
  // Members are set up in the order of their declaration: `folder` has to come before `path`, and
  // `disk` before the diagnosis that points to it.
  const std::string path = folder / "ABC123TAL.tmp";
  PlayedDisk disk{1000};
  const Diagnosis diagnosis{{&disk}};
  DIS_Run run{0};
};

TEST_F(IntegrityCheck, FindsWhatHasChangedOnTheDriveAndWritesItAgain) {
  ASSERT_EQ(Write(run), DIS_COMPLETED);
  ASSERT_EQ(fs::file_size(path), 1 << 30);
  // Pages still in memory would be read back from there, and a change on the drive would go
  // unnoticed.
  EXPECT_LT(Remembered(), 100) << "of 262144 pages";

  Change(3 * kBlock);
  // The very last byte lies in the 529 left over, and must still be reported as part of block 884.
  Change((1 << 30) - 1);
  ASSERT_EQ(Read(run), DIS_COMPLETED);
  EXPECT_THAT(Changed(), ElementsAre(3, kBlocks - 1));

  // Without its disk the repair fails, and the errors have to stay on the list for the repair that
  // follows.
  disk.isThere = false;
  EXPECT_EQ(Recover(), DIS_FAILED);
  disk.isThere = true;

  // In place: the blocks beside it keep their data, and the file its length.
  const char before = ByteAt(3 * kBlock - 1), behind = ByteAt(4 * kBlock);
  EXPECT_EQ(Recover(), DIS_COMPLETED);
  EXPECT_EQ(ByteAt(3 * kBlock - 1), before);
  EXPECT_EQ(ByteAt(4 * kBlock), behind);
  EXPECT_EQ(fs::file_size(path), 1 << 30);
  diagnosis->RemoveRecoveredErr(0, false);
  EXPECT_THAT(Changed(), IsEmpty());
}

// Block 3 has a damaged sector; in block 5 one answer gets lost. While it is repaired, the volume
// is ejected by force, and back the next time.
TEST_F(IntegrityCheck, FindsWhatCantBeRead) {
  ASSERT_EQ(Write(run), DIS_COMPLETED);
  bool isLost = false;
  failsAt = [&](off_t offset) {
    // exchange returns false the first time and true from then on, so block 5 fails once and can
    // be read at the second try. Block 3 fails every time.
    return offset == 3 * kBlock || (offset == 5 * kBlock && !std::exchange(isLost, true));
  };
  ASSERT_EQ(Read(run), DIS_COMPLETED);
  EXPECT_THAT(Changed(), ElementsAre(3));
  // The block is written again but still can't be read, which is a different result from a repair
  // that couldn't be carried out.
  EXPECT_EQ(Recover(), DIS_NOT_CURED);

  const fs::path away = folder / "away";
  std::error_code isAway;
  // The first read moves the file away and then fails. The error code keeps later calls, which
  // find nothing to move, from throwing.
  failsAt = [&](off_t) { return fs::rename(path, away, isAway), true; };
  EXPECT_EQ(Recover(), DIS_FAILED);
  fs::rename(away, path);
  // The function refers to variables of this test, so it has to go before they do.
  failsAt = nullptr;
  EXPECT_EQ(Recover(), DIS_COMPLETED);
}

// Its folder is then another one.
TEST_F(IntegrityCheck, GoesOnWhenTheVolumeIsRenamed) {
  ASSERT_EQ(Write(run), DIS_COMPLETED);
  const fs::path renamed = folder.string() + "-renamed";
  failsAt = [&](off_t offset) {
    // The folder gets its new name in the middle of the reading, so looking the file up by its
    // path again would find nothing.
    if (offset == 3 * kBlock) fs::rename(folder, renamed);
    return false;
  };
  EXPECT_EQ(Read(run), DIS_COMPLETED);
  failsAt = nullptr;
  // Moved back so that the fixture finds the folder and can remove it.
  fs::rename(renamed, folder);
}

TEST_F(IntegrityCheck, NeverMakesTheFile) {
  fs::remove(path);
  EXPECT_EQ(Write(run), DIS_FAILED);
  EXPECT_FALSE(fs::exists(path));
}

// Whoever may write in the folder can have put one in the file's place.
TEST_F(IntegrityCheck, WritesToNoFileThatALinkLeadsTo) {
  const fs::path letter = folder / "letter";
  // A hard link looks like any regular file when it is opened, so refusing symbolic links alone
  // wouldn't be enough.
  for (const bool isHard : {false, true}) {
    std::ofstream(letter) << "dear";
    fs::remove(path);
    isHard ? fs::create_hard_link(letter, path) : fs::create_symlink(letter, path);
    EXPECT_EQ(Write(run), DIS_FAILED) << isHard;
    EXPECT_EQ(fs::file_size(letter), 4) << isHard;
  }
}

TEST_F(IntegrityCheck, EndsWhenItIsStoppedOrCantGoOn) {
  // The lambdas below capture nothing, so they reach the run and the disk through statics.
  static DIS_Run* running;
  static PlayedDisk* pulled;
  running = &run;
  diagnosis->SetGUIBlockUpdateCallbackFunc([](DIS_ExecResult) { running->Stop(); });
  EXPECT_EQ(Write(run), DIS_STOPPED);

  DIS_Run second(0);
  pulled = &disk;
  diagnosis->SetGUIBlockUpdateCallbackFunc([](DIS_ExecResult) { pulled->isThere = false; });
  EXPECT_EQ(Write(second), DIS_FAILED);
  // The disk goes away with the first update, so the writing has to end within two blocks instead
  // of filling the gigabyte.
  EXPECT_LE(fs::file_size(path), 2 * kBlock);

  disk.isThere = true;
  diagnosis->SetGUIBlockUpdateCallbackFunc(nullptr);
  // 28 is ENOSPC, which strikes when part of the file has already been written.
  SetFileFault(("write:1000:28:" + path).c_str());  // the volume is full
  EXPECT_EQ(Write(second), DIS_FAILED);
  SetFileFault(nullptr);
}

}  // namespace
