// What diagnosing a drive costs beyond what can't be spared.
#include "Dev/BL/DIAGLOGIC/diagnosis.h"

#include <fcntl.h>
#include <openssl/sha.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "Dev/Foun/loaded_library.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"
#include "bench.h"
#include "mac/clock.h"
#include "mac/disks.h"
#include "tests/support/service.h"

namespace bench {
namespace {

constexpr unsigned kBlocks = 885;

template <class Work>
double Seconds(Work work) {
  const auto begun = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
}

// Of the shortest times, taken in turn: a busy machine slows both down.
template <class Work, class Bare>
double Ratio(int rounds, Work work, Bare bare) {
  // Starts above any real time. Rounds of 3.0 and 2.4 s against 2.0 and 2.2 s give 2.4 / 2.0 =
  // 1.2.
  double longer = 1e9, shorter = 1e9;
  for (int i = 0; i < rounds; ++i) {
    longer = std::min(longer, Seconds(work));
    shorter = std::min(shorter, Seconds(bare));
  }
  return longer / shorter;
}

// Ends the whole program, so a step that failed can't pass as a fast one. With pread and pwrite, a
// short count fails too.
void Expect(int result, int wanted) {
  if (result != wanted) std::abort();
}

struct Diagnosis {
  Diagnosis() { manager->SetZOR(&service.List(), &service.Manager()); }
  // Stands before the manager, which gets pointers into it: so it is made first and destroyed
  // last.
  const Service service;
  const Loaded<IDIS> manager = LoadObject<CreateDiagnosisFunction>("DIAGLOGIC", "GetNewDIAGLOGIC");
};

// At most 1.2.
double FullScan() {
  const Diagnosis diagnosis;
  const auto reader = diagnosis.service.Make<ISILDevDMARead>("sata");
  Expect(reader->ExecIdentifyDisk(0), SCAN_OK);
  const uint64_t size = reader->GetSectorSize(), end = reader->GetMaxLBA();
  // In sectors: a limit of 1 MiB and sectors of 512 bytes give 2048.
  const uint64_t atOnce = reader->GetMaxXferLen() / size;
  const auto read = [&] {
    for (uint64_t first = 0; first < end;) {
      // Blocks have end / kBlocks sectors, and the last also takes the remainder. With 1,000,000
      // sectors that is 1129 each and 1964 in block 884. Sector 999,500 would fall into block 885,
      // which min turns into 884.
      const uint64_t block = std::min<uint64_t>(first / (end / kBlocks), kBlocks - 1);
      const uint64_t blockEnd = block == kBlocks - 1 ? end : (block + 1) * (end / kBlocks);
      // A read stops at the end of its block even if more could be transferred, so the bare reads
      // are cut by the same number of blocks as the scan is given.
      const uint64_t count = std::min(atOnce, blockEnd - first);
      Expect(reader->ExecDMARead(first, count, size), SCAN_OK);
      first += count;
    }
  };
  const auto scan = [&] {
    DIS_Run run(diagnosis.service.PlaceOf("sata"));
    run.SetReadScanRange(end, 0);
    Expect(diagnosis.manager->ExecReadScan(run, kBlocks), DIS_COMPLETED);
  };
  return Ratio(20, scan, read);
}

// A gigabyte, written and read in plain pieces, and its digests.
void PlainFile(const std::string& path) {
  // 1024 pieces of 1 MiB. Every piece is hashed on writing and again on reading.
  constexpr size_t kPiece = 1 << 20, kPieces = 1 << 10;
  std::vector<unsigned char> data(kPiece, 0x5A), digest(SHA256_DIGEST_LENGTH);
  const int file = open(path.c_str(), O_RDWR | O_CREAT, 0666);
  for (size_t i = 0; i < kPieces; ++i) {
    Expect(pwrite(file, data.data(), kPiece, i * kPiece), kPiece);
    SHA256(data.data(), kPiece, digest.data());
  }
  // Otherwise the reads below could come from the host's memory, and the bare side would look too
  // cheap.
  Expect(mac::DropCache(file), 0);
  for (size_t i = 0; i < kPieces; ++i) {
    Expect(pread(file, data.data(), kPiece, i * kPiece), kPiece);
    SHA256(data.data(), kPiece, digest.data());
  }
  close(file);
  std::filesystem::remove(path);
}

// At most 1.3.
double ShortScan() {
  const Diagnosis diagnosis;
  const std::string path = std::filesystem::temp_directory_path() / "bench-diagnosis";
  const auto scan = [&] {
    // Creates the file empty, or empties it, before each round.
    std::ofstream{path};
    DIS_Run run(diagnosis.service.PlaceOf("sata"));
    Expect(diagnosis.manager->WriteFileAndCheck(run, kBlocks, path), DIS_COMPLETED);
    Expect(diagnosis.manager->ReadFileAndCheck(run, kBlocks, path), DIS_COMPLETED);
    std::filesystem::remove(path);
  };
  const auto bare = [&] {
    // One pause per block for writing and one for reading: 1770 of 2 ms, or 3.54 s at the clock's
    // normal speed.
    for (unsigned i = 0; i < 2 * kBlocks; ++i) mac::Sleep(std::chrono::milliseconds(2));
    PlainFile(path);
  };
  // Only 3 rounds, as each takes seconds on both sides.
  return Ratio(3, scan, bare);
}

const Figures kDiagnosis = {{"full scan, beside its bare reads", FullScan},
                            {"short scan, beside pauses, digests and file", ShortScan}};

}  // namespace
}  // namespace bench
