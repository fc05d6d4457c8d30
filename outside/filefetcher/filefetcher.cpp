// filefetcher URL PATH PID: downloads a file for the process PID, and ends with it.
//
// Status 0: PATH holds the whole file. 1: it doesn't, and what has arrived stays. Whoever starts
// this program waits without a limit of its own, so it gives up by itself: after 10 s without a
// connection, and after 30 s in which less than 1 KiB has come.

#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <thread>

#include "mac/clock.h"
#include "mac/host/web_request.h"
#include "mac/machine/machine.h"
#include "mac/process/table.h"

using namespace std::chrono_literals;
namespace machine = mac::machine;

namespace {

constexpr size_t kLeast = 1024;  // bytes for each limit

// The time by which the download must have got further.
class Limit {
 public:
  void Set(std::chrono::milliseconds time) {
    std::lock_guard lock(mutex_);
    deadline_ = mac::Deadline(time, 2s);  // however fast the machine's clock runs
  }
  bool HasPassed() {
    std::lock_guard lock(mutex_);
    return deadline_.Left().count() == 0;
  }

 private:
  std::mutex mutex_;
  mac::Deadline deadline_{std::chrono::milliseconds::max()};
};

struct Job {
  std::string url, path;
  std::optional<long long> callerStarted;
  pid_t caller;
  Limit limit;

  bool IsWanted() const {
    return callerStarted && mac::process::StartTime(caller) == callerStarted;
  }

  // Ends the program. Whichever thread comes first decides.
  [[noreturn]] void End(int status) {
    static std::atomic_flag ended = ATOMIC_FLAG_INIT;
    if (ended.test_and_set()) std::this_thread::sleep_for(1h);
    machine::Record("fetch",
                    mac::Value::dictionary({{"url", url}, {"path", path}, {"status", status}}));
    _exit(status);
  }
};

bool Download(Job& job) {
  job.limit.Set(10s);
  mac::host::WebRequest request(job.url, mac::host::WebRequest::Moment::max());
  if (!request) return false;
  job.limit.Set(30s);
  if (!request.Ask("GET") || request.Status() != 200) return false;

  // Without a buffer: whoever shows the progress looks at the file's size.
  std::FILE* file = std::fopen(job.path.c_str(), "wb");
  if (!file) return false;
  std::setbuf(file, nullptr);
  size_t count = 0;
  for (std::string piece; request.Read(piece);) {
    if (piece.empty()) return std::fclose(file) == 0;
    if (std::fwrite(piece.data(), 1, piece.size(), file) != piece.size()) return false;
    count += piece.size();
    if (count < kLeast) continue;
    count = 0;
    job.limit.Set(30s);
  }
  return false;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 4) {
    std::fprintf(stderr, "usage: filefetcher URL PATH PID\n");
    return 1;
  }
  const pid_t caller = std::atoi(arguments[3]);
  Job job{arguments[1], arguments[2], mac::process::StartTime(caller), caller, {}};
  if (machine::Fault("fetch", {job.url, "lie"})) job.End(0);

  std::thread([&job, hangs = machine::Fault("fetch", {job.url, "hang"}).has_value()] {
    if (!hangs) job.End(Download(job) ? 0 : 1);
  }).detach();
  while (job.IsWanted() && !job.limit.HasPassed()) std::this_thread::sleep_for(50ms);
  job.End(1);
}
