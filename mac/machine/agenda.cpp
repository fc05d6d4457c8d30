#include "mac/machine/agenda.h"

#include "mac/clock.h"
#include "mac/machine/core.h"
#include "mac/machine/log.h"
#include "mac/machine/transaction.h"

namespace mac::machine {
namespace {

using Works = std::map<std::string, std::function<void(const Value&)>>;
Works& AllWorks() {
  static auto& works = *new Works;
  return works;
}

// While a piece of work is carried out: when it was due. What it notes for later counts from there,
// so that a clock moved by ten seconds brings back at once what was to return after one.
thread_local std::int64_t dueAt = -1;

void CarryOut(const std::string& work, const Value& data) {
  auto found = AllWorks().find(work);
  if (found == AllWorks().end()) return Log("nobody knows the work " + work);
  try {
    Change([&](Database&) { found->second(data); });
  } catch (const std::exception& error) {
    Log(work + " was due and failed: " + error.what());
  } catch (...) {
    Log(work + " was due and failed");
  }
}

void CarryOutNext(Database& database) {
  std::vector<Row> rows =
      database.Run("SELECT id, due, work, data FROM agenda WHERE due <= ? ORDER BY due, id LIMIT 1",
                   {Uptime().count()});
  if (rows.empty()) return;  // another process was quicker
  const Row& row = rows[0];
  const Value data = FromJson(row[3].asString());
  database.Run("DELETE FROM agenda WHERE id = ?", {row[0]});
  dueAt = row[1].asInt();
  CarryOut(row[2].asString(), data);
  dueAt = -1;
  WakeOthersAfterwards();
}

}  // namespace

void Later(Milliseconds after, const std::string& work, const Value& data) {
  if (after == Milliseconds::max()) return;
  std::int64_t start = dueAt >= 0 ? dueAt : Uptime().count();
  Change([&](Database& database) {
    database.Run("INSERT INTO agenda (due, work, data) VALUES (?, ?, ?)",
                 {start + after.count() * 1000, work, Json(data)});
    WakeOthersAfterwards();
    DoDueWorkAfterwards();
  });
}

Work::Work(const std::string& name, std::function<void(const Value&)> carryOut) {
  AllWorks()[name] = std::move(carryOut);
}

void DoDueWork() {
  thread_local bool busy = false;
  if (busy || InTransaction()) return;
  struct Busy {
    Busy() { busy = true; }
    ~Busy() { busy = false; }
  };
  while (TheCore().AsItStands()->due <= Uptime().count()) {
    Busy now;
    try {
      Change(CarryOutNext);
    } catch (const std::exception& error) {  // it stays due; who only looks must not fail for it
      return Log(std::string("due work has to wait: ") + error.what());
    }
  }
}

}  // namespace mac::machine
