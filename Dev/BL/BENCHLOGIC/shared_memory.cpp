// Removes the shared memory that a killed fio has left behind, and nobody else's.

#include <sys/shm.h>

#include <cerrno>
#include <cstring>
#include <sstream>

#include "Dev/BL/BENCHLOGIC/benchmark_manager.h"
#include "mac/questions.h"

namespace {

struct Segment {
  int id;
  pid_t creator;
};

// From the lines of `ipcs -m -p`: "m  65536 0x00000000 --rw------- first staff 4711 4712".
std::vector<Segment> SegmentsIn(const std::string& list) {
  std::vector<Segment> segments;
  std::istringstream lines(list);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string kind, key, mode, owner, group;
    Segment segment{};
    // A heading fails where the number of the segment is due, and is dropped like a blank line.
    // The example above gives id 65536 and creator 4711; the last number isn't read.
    if (words >> kind >> segment.id >> key >> mode >> owner >> group >> segment.creator &&
        kind == "m") {
      segments.push_back(segment);
    }
  }
  return segments;
}

}  // namespace

void PerfBenchManager::_ClearSHM() {
  mac::NSTask ipcs;
  ipcs.launchPath = "/usr/bin/ipcs";
  ipcs.arguments = {"-m", "-p"};
  if (!mac::runToItsEnd(ipcs, mac::kPatience, "ipcs")) {
    TP_LOG(kModule, Failure, L"Failed to launch task to run ipcs");
    return;
  }
  if (ipcs.terminationStatus() != 0) {
    TP_LOG(kModule, Failure, L"Failed to get shm segments using ipcs");
    return;
  }
  for (const Segment& segment : SegmentsIn(ipcs.output())) {
    // Segments are matched by the process that created them, so those of other programs are passed
    // over.
    if (fioProcesses_.count(segment.creator) == 0) continue;
    // The system frees a segment once no process has it attached any more. A failure is logged,
    // and the loop goes on with the rest.
    if (shmctl(segment.id, IPC_RMID, nullptr) != 0) {
      TP_LOG(kModule, Failure,
             L"Failed to remove shm segment using shmctl, error:" << std::strerror(errno));
    }
  }
  // Reached only when ipcs has given its list: after a failure above, the process numbers stay for
  // the next call.
  fioProcesses_.clear();
}
