// Reading and changing the state: transactions, one at a time in a process, nested on their thread.
#include "mac/machine/machine.h"

#include <pthread.h>

#include <atomic>
#include <cstdlib>
#include <stdexcept>

#include "mac/machine/copy.h"
#include "mac/machine/create.h"
#include "mac/machine/pulse.h"
#include "mac/machine/transaction.h"

namespace mac::machine {
namespace {

struct Transaction {
  bool writes;
  Head head;
  std::int64_t before = 0;  // what had been written when it began
  std::int64_t reading = -1;
  bool wakes = false, due = false;
};
thread_local Transaction* running = nullptr;

std::mutex& turn = *new std::mutex;  // held by the thread whose transaction runs
std::atomic<Connection*> connection;
Connection* parents = nullptr;  // in a forked child: not to be used, only to be closed
std::atomic<std::int64_t> undone{0};
std::atomic<std::int64_t> unmarked{-1};

// A fork waits for the running transaction, and the child opens a connection of its own.
void KeepForksApart() {
  pthread_atfork(
      [] {
        if (!running) turn.lock();
      },
      [] {
        if (!running) turn.unlock();
      },
      [] {
        parents = connection.exchange(nullptr);
        if (!running) turn.unlock();
        running = nullptr;
      });
}

// With `turn` held, or before there is a second thread that could open, too.
Connection& Opened() {
  if (!connection) {
    static const int once = (KeepForksApart(), 0);
    (void)once;
    delete std::exchange(parents, nullptr);
    connection = new Connection(Folder() + "/machine.db");
  }
  return *connection;
}

std::int64_t Written(Connection& open) { return open.Writes() + undone; }

void Run(bool writes, const std::function<void(Database&)>& work, Transaction& transaction) {
  std::lock_guard lock(turn);
  Connection& open = Opened();
  transaction.writes = writes;
  Head before = open.CurrentHead();
  open.Run(writes ? "BEGIN IMMEDIATE" : "BEGIN", {});
  try {
    if (!writes) open.Run("SELECT 1 FROM setting LIMIT 1", {});  // from here on its view is fixed
    transaction.head = open.CurrentHead();
    if (!writes && transaction.head != before) transaction.reading = --unmarked;
    transaction.before = Written(open);
    running = &transaction;
    Database database;
    work(database);
    running = nullptr;
    open.Run("COMMIT", {});
  } catch (...) {
    running = nullptr;
    ++undone;
    try {
      open.Run("ROLLBACK", {});
    } catch (const std::runtime_error&) {  // SQLite has rolled back itself
    }
    throw;
  }
}

// A change inside a change: undone alone when it fails, and the outer one may go on.
void RunInside(const std::function<void(Database&)>& work) {
  if (!running->writes) throw std::logic_error("a change inside a read");
  Database database;
  database.Run("SAVEPOINT inside");
  try {
    work(database);
  } catch (...) {
    ++undone;
    database.Run("ROLLBACK TO inside");
    database.Run("RELEASE inside");
    throw;
  }
  database.Run("RELEASE inside");
}

}  // namespace

std::string Folder() {
  static const std::string& folder = *new std::string(UsedMachine());
  return folder;
}

std::vector<Row> Database::Run(const std::string& sql, const Row& parameters) {
  return connection.load()->Run(sql, parameters);
}

void ReadAsItStands(const std::function<void(Database&)>& look) {
  Database database;
  if (running) return look(database);
  Transaction transaction;
  Run(false, look, transaction);
}

void Read(const std::function<void(Database&)>& look) {
  DoDueWork();
  ReadAsItStands(look);
}

void Change(const std::function<void(Database&)>& work) {
  if (running) return RunInside(work);
  DoDueWork();
  Transaction transaction;
  Run(true, work, transaction);
  if (transaction.wakes) Beat();
  if (transaction.due) DoDueWork();
}

bool InTransaction() { return running; }
void WakeOthersAfterwards() { running->wakes = true; }
void DoDueWorkAfterwards() { running->due = true; }

Mark CurrentMark() {
  if (running) {
    std::int64_t written = Written(*connection);
    return {running->head, written == running->before ? running->reading : written};
  }
  Connection* open = connection;
  if (!open) {
    std::lock_guard lock(turn);
    open = &Opened();
  }
  return {open->CurrentHead(), -1};
}

}  // namespace mac::machine
