/*
 * Wraps one SQLite connection to the machine's database. Run() takes a prepared statement from a
 * cache, binds the parameters by position and collects all rows; Script() runs several statements
 * and drops their results. The constructor also keeps a pointer into the shared memory of the
 * write-ahead log's index, from which CurrentHead() reads without any SQL. Errors of SQLite in
 * these calls end in Fail(), which throws. The connection is opened without SQLite's own mutex, so
 * callers must not use it from two threads at once.
 */
#include "mac/machine/database.h"

#include <sqlite3.h>
#include <unistd.h>

#include <memory>
#include <stdexcept>

namespace mac::machine {
namespace {

constexpr int kBusySeconds = 10;
constexpr int kPauseMicroseconds = 200;
constexpr std::size_t kMostStatements = 300;
constexpr int kLogRegion = 32 * 1024;  // size of the piece of shared memory that holds the head

// SQLite calls this again while a lock is held elsewhere, with the number of calls so far. After
// 10 * 1,000,000 / 200 = 50,000 pauses, at least ten seconds, 0 gives up and the statement fails
// as busy.
int WaitForOthers(void*, int times) {
  if (times > kBusySeconds * 1'000'000 / kPauseMicroseconds) return 0;
  usleep(kPauseMicroseconds);
  return 1;
}

void Bind(sqlite3_stmt* statement, int place, const Value& value) {
  switch (value.kind()) {
    case Value::Missing:
      sqlite3_bind_null(statement, place);
      break;
    case Value::Bool:
    case Value::Integer:
      sqlite3_bind_int64(statement, place, value.asInt());
      break;
    case Value::Real:
      sqlite3_bind_double(statement, place, value.asReal());
      break;
    case Value::Data: {
      std::string bytes = value.asString();
      // SQLITE_TRANSIENT makes SQLite take its own copy, as `bytes` is gone at the end of this
      // block.
      sqlite3_bind_blob64(statement, place, bytes.data(), bytes.size(), SQLITE_TRANSIENT);
      break;
    }
    default: {
      // Arrays and dictionaries go in as JSON text. Column() gives them back as plain strings, so
      // whoever reads such a column must parse it.
      std::string text = value.kind() == Value::String ? value.asString() : Json(value);
      sqlite3_bind_text64(statement, place, text.data(), text.size(), SQLITE_TRANSIENT,
                          SQLITE_UTF8);
    }
  }
}

Value Column(sqlite3_stmt* statement, int place) {
  switch (sqlite3_column_type(statement, place)) {
    case SQLITE_INTEGER:
      return static_cast<std::int64_t>(sqlite3_column_int64(statement, place));
    case SQLITE_FLOAT:
      return sqlite3_column_double(statement, place);
    case SQLITE_NULL:
      return {};
    default:
      break;
  }
  auto bytes = static_cast<const char*>(sqlite3_column_blob(statement, place));
  // For an empty blob SQLite returns a null pointer, from which no std::string may be built.
  std::string content(bytes ? bytes : "", sqlite3_column_bytes(statement, place));
  return sqlite3_column_type(statement, place) == SQLITE_BLOB ? Value::data(content)
                                                              : Value(content);
}

}  // namespace

Connection::Connection(const std::string& path) {
  int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX;
  sqlite3* opened = nullptr;
  const int result = sqlite3_open_v2(path.c_str(), &opened, flags, nullptr);
  // Even a failed open can leave a handle. It is owned before the check, so that Fail() can read
  // its message and it is closed.
  database_.reset(opened);
  if (result != SQLITE_OK) Fail(path);
  sqlite3_busy_handler(database_.get(), WaitForOthers, nullptr);
  sqlite3_db_config(database_.get(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
  // The SELECT is a first read in WAL mode: it brings the log's index into being before xShmMap()
  // asks for it below without leave to create it.
  Script(
      "PRAGMA synchronous=OFF; PRAGMA journal_mode=WAL; PRAGMA temp_store=MEMORY;"
      "SELECT count(*) FROM sqlite_schema");
  sqlite3_file* file = nullptr;
  sqlite3_file_control(database_.get(), "main", SQLITE_FCNTL_FILE_POINTER, &file);
  void volatile* region = nullptr;
  if (file->pMethods->xShmMap(file, 0, kLogRegion, 0, &region) != SQLITE_OK || !region) Fail(path);
  head_ = static_cast<const volatile std::uint64_t*>(region);
}

// The statements go first, because sqlite3_close() refuses to close a connection that still has
// some.
Connection::~Connection() {
  for (auto& [sql, statement] : statements_) sqlite3_finalize(statement);
}

void Connection::Closing::operator()(sqlite3* database) const { sqlite3_close(database); }

std::vector<Row> Connection::Run(const std::string& sql, const Row& parameters) {
  // The deleter resets rather than finalizes, on a throw as well. The statement stays in the cache
  // but no longer holds its read lock.
  std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> statement(Prepared(sql), sqlite3_reset);
  for (std::size_t i = 0; i < parameters.size(); ++i) {
    Bind(statement.get(), static_cast<int>(i) + 1, parameters[i]);
  }
  std::vector<Row> rows;
  int result;
  while ((result = sqlite3_step(statement.get())) == SQLITE_ROW) {
    Row row;
    int columns = sqlite3_column_count(statement.get());
    for (int i = 0; i < columns; ++i) row.push_back(Column(statement.get(), i));
    rows.push_back(std::move(row));
  }
  if (result != SQLITE_DONE) Fail(sql);
  return rows;
}

void Connection::Script(const std::string& sql) {
  if (sqlite3_exec(database_.get(), sql.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK) Fail(sql);
}

Head Connection::CurrentHead() const {
  Head head;
  for (std::size_t i = 0; i < head.size(); ++i) head[i] = head_[i];
  return head;
}

std::int64_t Connection::Writes() const { return sqlite3_total_changes64(database_.get()); }

sqlite3_stmt* Connection::Prepared(const std::string& sql) {
  if (auto found = statements_.find(sql); found != statements_.end()) {
    // Bindings outlive a reset; without this a parameter left out would keep its value from the
    // last run.
    sqlite3_clear_bindings(found->second);
    return found->second;
  }
  // The whole cache goes at once. None of its statements is in use here, as Run() is the only
  // caller and resets its own before it returns.
  if (statements_.size() >= kMostStatements) {
    for (auto& [text, statement] : statements_) sqlite3_finalize(statement);
    statements_.clear();
  }
  sqlite3_stmt* statement = nullptr;
  if (sqlite3_prepare_v2(database_.get(), sql.c_str(), -1, &statement, nullptr) != SQLITE_OK)
    Fail(sql);
  return statements_[sql] = statement;
}

void Connection::Fail(const std::string& sql) const {
  throw std::runtime_error(std::string(sqlite3_errmsg(database_.get())) + ": " + sql);
}

}  // namespace mac::machine
