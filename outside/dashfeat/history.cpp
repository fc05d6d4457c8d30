/*
 * Stores one row for each measured temperature and reads a drive's rows back in order of time. The
 * constructor opens the file, and both Add and Of do nothing without it. Add also repairs: if the
 * insert shows that the file is damaged, it replaces the file and tries once more.
 */
#include "outside/dashfeat/history.h"

#include "Dev/Foun/logger.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"
#include "mac/clock.h"

namespace {

constexpr int kPatience = 1000;  // milliseconds, while another thread has the file

std::string File() { return UserDataFolder() / "Hist.dat"; }

struct Finalize {
  void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
using Statement = std::unique_ptr<sqlite3_stmt, Finalize>;

// Null when the file isn't what it should be.
Statement About(sqlite3* file, const char* sql, const std::string& serialNumber) {
  // Stays null if the SQL can't be prepared. SQLite then answers the bind and step calls with an
  // error, so callers need no check. Parameters count from 1.
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(file, sql, -1, &statement, nullptr);
  sqlite3_bind_text(statement, 1, serialNumber.c_str(), -1, SQLITE_TRANSIENT);
  return Statement(statement);
}

}  // namespace

History::History(Use use) {
  const int flags =
      use == kRead ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE;
  sqlite3* file = nullptr;
  // SQLite may hand out a connection even when opening fails, so it is owned first and closed
  // after.
  const bool isOpen = sqlite3_open_v2(File().c_str(), &file, flags, nullptr) == SQLITE_OK;
  file_.reset(file);
  if (!isOpen) {
    file_.reset();
    return;
  }
  sqlite3_busy_timeout(file, kPatience);
  if (use == kRead) return;
  // The result isn't looked at here: a damaged file shows itself again at the insert in Add.
  sqlite3_exec(
      file, "CREATE TABLE IF NOT EXISTS temperature (serial TEXT, time INTEGER, degrees INTEGER)",
      nullptr, nullptr, nullptr);
}

void History::Add(const std::string& serialNumber, uint16_t temperature) {
  const auto insert = [&] {
    const Statement row =
        About(file_.get(), "INSERT INTO temperature VALUES (?, ?, ?)", serialNumber);
    sqlite3_bind_int64(row.get(), 2, mac::Now().time_since_epoch() / std::chrono::seconds(1));
    sqlite3_bind_int(row.get(), 3, temperature);
    // If preparing failed, the connection's error code still tells why, and Add decides by it.
    return sqlite3_step(row.get()) == SQLITE_DONE ? SQLITE_OK : sqlite3_errcode(file_.get());
  };
  if (!file_) return;
  int result = insert();
  const bool isDamaged = result == SQLITE_NOTADB || result == SQLITE_CORRUPT;
  // The statement is finalized when `insert` returns, as SQLite won't close a connection that
  // still has one. The second call uses the new `file_`.
  if (isDamaged && PutDamagedAside(File())) {
    *this = History(kWrite);
    result = file_ ? insert() : SQLITE_CANTOPEN;
  }
  if (result != SQLITE_OK)
    TP_LOG(L"DASHFEAT", Failure, L"Temperature not kept: " << sqlite3_errstr(result));
}

Json::Value History::Of(const std::string& serialNumber) const {
  Json::Value pairs(Json::arrayValue);
  if (!file_) return pairs;
  const Statement rows =
      About(file_.get(), "SELECT time, degrees FROM temperature WHERE serial = ? ORDER BY time",
            serialNumber);
  while (sqlite3_step(rows.get()) == SQLITE_ROW) {
    Json::Value pair;
    pair.append(Json::Int64{sqlite3_column_int64(rows.get(), 0)});
    pair.append(sqlite3_column_int(rows.get(), 1));
    pairs.append(pair);
  }
  return pairs;
}
