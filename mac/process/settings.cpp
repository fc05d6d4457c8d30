/*
 * Keeps settings as JSON rows in the machine's preference table, each under the user, the program
 * and the key. Reads go through Stored and writes through Store, and both enter this process in
 * the process table first. Nothing is cached here, so each call asks the database again.
 * Exceptions from it don't reach callers: a failed read looks like a missing key, and a failed
 * write returns false.
 */
#include "mac/settings.h"

#include <cstdlib>

#include "mac/bundle.h"
#include "mac/machine/machine.h"
#include "mac/process/paths.h"
#include "mac/process/table.h"
#include "mac/process/user.h"

namespace mac {
namespace {

// Whose settings these are: all libraries in one program share them.
std::string Program() {
  // Without an identifier, the executable's file name separates the settings of programs.
  std::string identifier = NSBundle::mainBundle().objectForInfoDictionaryKey("CFBundleIdentifier");
  if (!identifier.empty()) return identifier;
  return process::FileName(process::OwnPath());
}

Value Stored(const std::string& key) {
  Value value;
  try {
    process::Enter();
    machine::Row place = {process::CurrentUser(), Program(), key};
    machine::Read([&](machine::Database& table) {
      std::vector<machine::Row> rows = table.Run(
          "SELECT value FROM preference WHERE user = ? AND program = ? AND key = ?", place);
      if (!rows.empty()) value = machine::FromJson(rows[0][0].asString());
    });
  } catch (const std::exception&) {
    return {};
  }
  return value;
}

bool Store(const std::string& key, const Value& value) {
  try {
    process::Enter();
    // The fault is asked for before the change, so a refused write leaves the old value in place.
    if (machine::Fault("settings.write", {key})) return false;
    machine::Row row = {process::CurrentUser(), Program(), key, machine::Json(value)};
    machine::Change([&](machine::Database& table) {
      table.Run("INSERT OR REPLACE INTO preference (user, program, key, value) VALUES (?, ?, ?, ?)",
                row);
    });
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

NSUserDefaults& NSUserDefaults::standardUserDefaults() {
  static NSUserDefaults defaults;
  return defaults;
}

bool NSUserDefaults::hasObject(const std::string& key) const { return Stored(key).exists(); }

std::optional<std::string> NSUserDefaults::stringForKey(const std::string& key) const {
  Value value = Stored(key);
  if (!value.exists()) return {};
  // A number is given as its decimal text, so 42 set by setInteger reads as "42".
  return value.kind() == Value::Integer ? std::to_string(value.asInt()) : value.asString();
}

int64_t NSUserDefaults::integerForKey(const std::string& key) const {
  Value value = Stored(key);
  if (value.kind() != Value::String) return value.asInt();
  // Text counts up to its first non-digit: "12abc" gives 12 and "abc" gives 0. Numbers out of
  // range stop at the limits of long long.
  return std::strtoll(value.asString().c_str(), nullptr, 10);
}

bool NSUserDefaults::setString(const std::string& key, const std::string& value) {
  return Store(key, value);
}

bool NSUserDefaults::setInteger(const std::string& key, int64_t value) { return Store(key, value); }

}  // namespace mac
