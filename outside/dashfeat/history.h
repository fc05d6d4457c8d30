// The drives' temperatures, as a SQLite file in the user's product folder.

#pragma once

#include <json/value.h>
#include <sqlite3.h>

#include <cstdint>
#include <memory>
#include <string>

// One thread at a time. Without its file it is empty, and keeps nothing. A damaged one is put aside
// for a new one.
class History {
 public:
  enum Use { kRead, kWrite };  // writing makes the file, but not the folder

  explicit History(Use use);

  void Add(const std::string& serialNumber, uint16_t temperature);
  Json::Value Of(const std::string& serialNumber) const;  // [[seconds since 1970, degrees], ...]

 private:
  struct Close {
    void operator()(sqlite3* file) const { sqlite3_close(file); }
  };
  std::unique_ptr<sqlite3, Close> file_;
};
