// The yardsticks: what the host itself takes.
#include <fcntl.h>
#include <spawn.h>
#include <sqlite3.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <memory>
#include <thread>

#include "bench.h"

namespace bench {
namespace {

// Supplies the reference costs that entries of other tables name as their yardsticks. Each
// function opens its database, file or socket pair beforehand, so the returned closure repeats the
// bare operation alone. The names in the table are looked up as text, so a renamed entry must be
// renamed wherever it is cited.
std::function<void()> SqliteRead() {
  sqlite3* database;
  sqlite3_stmt* read;
  sqlite3_open(":memory:", &database);
  sqlite3_exec(database, "CREATE TABLE t (k TEXT PRIMARY KEY, v); INSERT INTO t VALUES ('a', 1)",
               nullptr, nullptr, nullptr);
  sqlite3_prepare_v2(database, "SELECT v FROM t WHERE k = 'a'", -1, &read, nullptr);
  return [=] {
    sqlite3_step(read);
    sqlite3_reset(read);
  };
}

std::function<void()> ReadPage() {
  char name[] = "/tmp/bench-XXXXXX";
  int file = mkstemp(name);
  // The file lives on without a name for as long as the descriptor is open.
  unlink(name);
  // 1 MiB holds the page at 8192 to 12287, so a full read is possible.
  if (ftruncate(file, 1 << 20) != 0) std::abort();
  return [=] {
    char page[4096];
    if (pread(file, page, sizeof page, 8192) != sizeof page) std::abort();
  };
}

std::function<void()> SocketRoundTrip() {
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) std::abort();
  std::thread([end = ends[1]] {
    char byte;
    // Echoes byte by byte and ends once a read or a write fails; it needs a thread of its own,
    // since the caller blocks until the byte is back.
    while (read(end, &byte, 1) == 1 && write(end, &byte, 1) == 1) {
    }
  }).detach();
  return [end = ends[0]] {
    char byte = 0;
    if (write(end, &byte, 1) != 1 || read(end, &byte, 1) != 1) std::abort();
  };
}

std::function<void()> ForkAndExec() {
  return [] {
    pid_t child;
    char name[] = "true";
    char* arguments[] = {name, nullptr};
    if (posix_spawn(&child, "/bin/true", nullptr, nullptr, arguments, environ) != 0) std::abort();
    waitpid(child, nullptr, 0);
  };
}

const Measurements kHost = {
    {"SQLite read", "", SqliteRead},
    {"4 KiB pread", "", ReadPage},
    {"socket round trip", "", SocketRoundTrip},
    {"fork and exec", "", ForkAndExec},
};

}  // namespace
}  // namespace bench
