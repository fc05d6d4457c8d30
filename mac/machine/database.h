// This process's connection to machine.db. Everything goes through one, behind one lock: a closed
// file would drop the locks of a second one.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

#include "mac/machine/machine.h"

struct sqlite3;
struct sqlite3_stmt;

namespace mac::machine {

// Says whether the state has moved: the head of the write-ahead log's index, which SQLite renews in
// shared memory with each commit of any process. Comparing it costs nothing.
using Head = std::array<std::uint64_t, 6>;

class Connection {
 public:
  explicit Connection(const std::string& path);  // opens; throws std::runtime_error
  ~Connection();                                 // leaves the log alone
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  std::vector<Row> Run(const std::string& sql, const Row& parameters);
  void Script(const std::string& sql);  // several statements
  Head CurrentHead() const;
  std::int64_t Writes() const;  // rows that this connection has ever changed

 private:
  sqlite3_stmt* Prepared(const std::string& sql);
  [[noreturn]] void Fail(const std::string& sql) const;

  struct Closing {
    void operator()(sqlite3*) const;
  };
  std::unique_ptr<sqlite3, Closing> database_;
  const volatile std::uint64_t* head_ = nullptr;
  std::unordered_map<std::string, sqlite3_stmt*> statements_;
};

}  // namespace mac::machine
