#include "Dev/App/BR/BACKUPFEAT/Stored/br_db_mgr.h"

#include <fcntl.h>
#include <sqlite3.h>

#include <algorithm>
#include <cctype>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/wipe.h"

namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"BACKUPFEAT";

constexpr char kCreate[] =
    "CREATE TABLE backup_info("
    "src_path TEXT NOT NULL, src_volume_guid TEXT NOT NULL, last_modified_time INTEGER, "
    "size INTEGER, PRIMARY KEY (src_path, src_volume_guid))";
constexpr char kSchema[] = "SELECT sql FROM sqlite_master WHERE sql IS NOT NULL";

constexpr char kWrite[] =
    "INSERT INTO backup_info(src_path, src_volume_guid, last_modified_time, size) "
    "VALUES (?, ?, ?, ?) ON CONFLICT(src_path, src_volume_guid) DO UPDATE SET "
    "last_modified_time = excluded.last_modified_time, size = excluded.size;";

// With `count` paths, and as many volumes or all of them. It also finds a path that is asked for on
// one volume and known on another.
std::string BuildSQL(size_t count, bool ofAllVolumes) {
  std::string places = "?";
  for (size_t i = 1; i < count; ++i) places += ",?";
  return "SELECT last_modified_time, size, src_path, src_volume_guid FROM backup_info "
         "WHERE src_path IN (" +
         places + ")" + (ofAllVolumes ? "" : " AND src_volume_guid IN (" + places + ")");
}

// Versions differ in their blanks.
std::string WithoutBlanks(std::string sql) {
  const auto isBlank = [](unsigned char letter) { return std::isspace(letter) != 0; };
  sql.erase(std::remove_if(sql.begin(), sql.end(), isBlank), sql.end());
  return sql;
}

// The end of a journal can name one above it, which SQLite deletes with the journal. Here there is
// none: somebody else has put that journal beside the database, and named a file that he wants
// gone.
int OpenOwnFile(sqlite3_vfs* files, const char* name, sqlite3_file* file, int flags, int* given) {
  if (flags & SQLITE_OPEN_SUPER_JOURNAL) return SQLITE_CANTOPEN_SYMLINK;
  return sqlite3_vfs_find(nullptr)->xOpen(files, name, file, flags, given);
}

// Somebody may have put a pipe there, which else waits for its other end. A new file is for its
// owner alone: the names of private files stand in it.
int OpenAtOnce(const char* path, int flags, int mode) {
  return open(path, flags | O_NONBLOCK, mode & 0600);
}

// How SQLite reaches the database.
const char* OwnFiles() {
  static sqlite3_vfs files = [] {
    sqlite3_vfs own = *sqlite3_vfs_find(nullptr);
    own.xSetSystemCall(&own, "open", reinterpret_cast<sqlite3_syscall_ptr>(OpenAtOnce));
    own.zName = "own files";
    own.xOpen = OpenOwnFile;
    return own;
  }();
  sqlite3_vfs_register(&files, false);
  return files.zName;
}

// What isn't committed by the end of the scope hasn't happened.
class Transaction {
 public:
  explicit Transaction(sqlite3* database) : database_(database) {}
  ~Transaction() {
    if (sqlite3_get_autocommit(database_) == 0) {
      sqlite3_exec(database_, "ROLLBACK;", nullptr, nullptr, nullptr);
    }
  }
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;

 private:
  sqlite3* database_;
};

class Statement {
 public:
  Statement(sqlite3* database, const std::string& sql) {
    sqlite3_prepare_v2(database, sql.c_str(), -1, &statement_, nullptr);
  }
  ~Statement() { sqlite3_finalize(statement_); }
  Statement(const Statement&) = delete;
  Statement& operator=(const Statement&) = delete;

  explicit operator bool() const { return statement_ != nullptr; }

  // Places are counted from 1, columns from 0.
  void Bind(int place, const std::string& text) {
    sqlite3_bind_text(statement_, place, text.data(), static_cast<int>(text.size()),
                      SQLITE_TRANSIENT);
  }
  void Bind(int place, int64_t number) { sqlite3_bind_int64(statement_, place, number); }
  int Step() { return sqlite3_step(statement_); }
  void Reset() { sqlite3_reset(statement_); }

  int64_t Number(int column) { return sqlite3_column_int64(statement_, column); }
  std::string Text(int column) {
    const void* text = sqlite3_column_text(statement_, column);
    return text == nullptr ? "" : static_cast<const char*>(text);
  }

 private:
  sqlite3_stmt* statement_ = nullptr;
};

}  // namespace

void BRDBMgr::Close::operator()(sqlite3* database) const { sqlite3_close(database); }

BRDBMgr::BRDBMgr(ICPLDisk& disk, const fs::path& file) : disk_(disk), path_(file.string()) {}

BRDBMgr::~BRDBMgr() = default;

void BRDBMgr::Log(const char* operation, const char* what) const {
  TP_LOG_AS(operation, kModule, Failure,
            what << "Error code:" << sqlite3_errcode(database_.get())
                 << "Error msg:" << sqlite3_errmsg(database_.get()));
}

bool BRDBMgr::Init() {
  if (database_) return true;
  isNew_ = !fs::exists(path_);
  int result = Open();
  if (result == SQLITE_NOTADB || result == SQLITE_CANTOPEN_SYMLINK) {
    TP_LOG(kModule, Failure, "The record database isn't this one's and is made anew");
    database_.reset();
    for (const char* part : {"", "-journal"}) fs::remove(path_ + part);
    isNew_ = true;
    result = Open();
  }
  if (result == SQLITE_OK) return true;
  Log(__func__, "Failed to open db, ");
  database_.reset();
  return false;
}

// SQLITE_NOTADB: it has another key, or another form. SQLITE_CANTOPEN_SYMLINK: it is a link, or its
// journal leads elsewhere.
int BRDBMgr::Open() {
  constexpr int kFlags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOFOLLOW;
  sqlite3* database = nullptr;
  const int result = sqlite3_open_v2(path_.c_str(), &database, kFlags, OwnFiles());
  database_.reset(database);
  if (result != SQLITE_OK) return sqlite3_extended_errcode(database);
  std::string key = InstallationText("BackupRecordKey").value_or("");
  const WipeAtEnd wipe(key);
  if (key.empty() || sqlite3_key(database, key.data(), static_cast<int>(key.size())) != SQLITE_OK) {
    TP_LOG(kModule, Failure, "Failed to set encryption key for db");
    return SQLITE_AUTH;
  }
  return CreateTables();
}

// Others may write to the volume, and a trigger of theirs would run with each record. So the whole
// schema is this one's.
int BRDBMgr::CreateTables() {
  Statement schema(database_.get(), kSchema);
  int result = schema ? schema.Step() : sqlite3_extended_errcode(database_.get());
  if (result == SQLITE_DONE) {
    return sqlite3_exec(database_.get(), kCreate, nullptr, nullptr, nullptr);
  }
  if (result != SQLITE_ROW) return result;
  const bool isOwn = WithoutBlanks(schema.Text(0)) == WithoutBlanks(kCreate);
  result = schema.Step();
  if (result == SQLITE_DONE && isOwn) return SQLITE_OK;
  return result == SQLITE_DONE || result == SQLITE_ROW ? SQLITE_NOTADB : result;
}

bool BRDBMgr::Execute(const char* sql) {
  if (sqlite3_exec(database_.get(), sql, nullptr, nullptr, nullptr) == SQLITE_OK) return true;
  Log(__func__, "Failed to execute SQL query, ");
  return false;
}

BRDBMgr::Key BRDBMgr::KeyOf(const FileChange& file) const {
  const fs::path path = disk_.GetRelativePathFromMountPoint(file.filePath, file.rootPath.empty());
  return {path.string(), file.volumeGuid};
}

BRDBMgr::Records BRDBMgr::GetMatchingRecords(const std::vector<FileChange>& files,
                                             bool ofAllVolumes) {
  return AtBoundary(kModule, __func__, Records(), [&] {
    Records records;
    if (!Init()) return records;
    const size_t batch = sqlite3_limit(database_.get(), SQLITE_LIMIT_VARIABLE_NUMBER, -1) / 2;
    for (size_t start = 0; start < files.size(); start += batch) {
      const size_t count = std::min(batch, files.size() - start);
      Statement find(database_.get(), BuildSQL(count, ofAllVolumes));
      if (!find) {
        Log("GetMatchingRecords", "Failed to prepare SQL, ");
        return Records();
      }
      for (size_t i = 0; i < count; ++i) {
        const auto [path, volume] = KeyOf(files[start + i]);
        find.Bind(static_cast<int>(i + 1), path);
        if (!ofAllVolumes) find.Bind(static_cast<int>(count + i + 1), volume);
      }
      while (find.Step() == SQLITE_ROW) {
        records[{find.Text(2), find.Text(3)}] = {
            static_cast<uint64_t>(find.Number(1)),
            FileTime(std::chrono::microseconds(find.Number(0))), "", ""};
      }
    }
    return records;
  });
}

bool BRDBMgr::AddOrUpdateRecords(const std::vector<FileChange>& files) {
  return AtBoundary(kModule, __func__, false, [&] {
    if (!Init()) return false;
    Statement write(database_.get(), kWrite);
    if (!write) {
      Log("AddOrUpdateRecords", "Failed to prepare SQL, ");
      return false;
    }
    const Transaction transaction(database_.get());
    if (!Execute("BEGIN IMMEDIATE TRANSACTION;")) return false;
    for (const FileChange& file : files) {
      const auto [path, volume] = KeyOf(file);
      write.Bind(1, path);
      write.Bind(2, volume);
      write.Bind(3, file.fileInfo.modifiedTime.time_since_epoch().count());
      write.Bind(4, static_cast<int64_t>(file.fileInfo.size));
      if (write.Step() != SQLITE_DONE) Log("AddOrUpdateRecords", "Failed to insert record, ");
      write.Reset();
    }
    return Execute("COMMIT;");
  });
}
