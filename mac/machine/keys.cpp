// Keys, faults and records of the machine.
#include <algorithm>

#include "mac/machine/core.h"
#include "mac/machine/data.h"
#include "mac/machine/transaction.h"

namespace mac::machine {
namespace {

Core ReadCore(Database& database) {
  Core core;
  for (const Row& row : database.Run("SELECT key, value FROM setting")) {
    core.settings[row[0].asString()] = FromJson(row[1].asString());
  }
  for (const Row& row :
       database.Run("SELECT id, point, words, parameters, skip, hits FROM fault ORDER BY id")) {
    // A row without `hits` is a fault that never wears out; this is what `always` means.
    core.faults.push_back({row[0].asInt(), row[1].asString(), ToTexts(FromJson(row[2].asString())),
                           ToOptions(FromJson(row[3].asString())), row[4].asInt(),
                           !row[5].exists()});
  }
  // min() over an empty agenda still yields one row, holding null. `due` then keeps its largest
  // value, so nothing is due.
  if (Value due = database.Run("SELECT min(due) FROM agenda")[0][0]; due.exists()) {
    core.due = due.asInt();
  }
  return core;
}

// Each word of the fault must be among those given; order and further words do not matter. A fault
// for {"disk2"} fits {"erase", "disk2"}, and one without words fits whatever the words are.
bool Fits(const FaultRow& fault, const std::string& point, const std::vector<std::string>& words,
          const std::function<bool(const Options&)>& fits) {
  return fault.point == point &&
         std::all_of(fault.words.begin(), fault.words.end(),
                     [&](const std::string& word) {
                       return std::find(words.begin(), words.end(), word) != words.end();
                     }) &&
         (!fits || fits(fault.parameters));
}

// Counts a hit. False: the fault lets this one go, or another process has used it up.
bool Hit(const FaultRow& fault) {
  // Nothing to count, so the state is not written.
  if (fault.always && fault.skip == 0) return true;
  bool hit = false;
  Change([&](Database& database) {
    bool skipped =
        !database
             .Run("UPDATE fault SET skip = skip - 1 WHERE id = ? AND skip > 0 RETURNING id",
                  {fault.id})
             .empty();
    if (skipped) return;
    // With skip 1 and hits 2, the first call only lowers skip; the second and third hit, and the
    // third deletes the row. A process with an older copy then gets no row back, so false. Where
    // hits is null, null - 1 stays null and the DELETE below passes the row by.
    hit = !database.Run("UPDATE fault SET hits = hits - 1 WHERE id = ? RETURNING id", {fault.id})
               .empty();
    database.Run("DELETE FROM fault WHERE id = ? AND hits <= 0", {fault.id});
  });
  return hit;
}

}  // namespace

Copy<Core>& TheCore() {
  static auto& core = *new Copy<Core>(ReadCore);
  return core;
}

const Value& Default(const std::string& key) {
  static const Value& defaults = *new Value(FromJson(machineDefaultsText));
  return defaults[key];
}

Value Setting(const std::string& key) {
  // Holding the pointer keeps this copy alive while `found` points into it, even if another thread
  // reads a newer one.
  auto core = TheCore().Get();
  auto found = core->settings.find(key);
  return found == core->settings.end() ? Default(key) : found->second;
}

// A Missing value is stored as null and still counts as a row, so Setting() then returns Missing
// and not the default.
void Set(const std::string& key, const Value& value) {
  Change([&](Database& database) {
    database.Run("INSERT OR REPLACE INTO setting VALUES (?, ?)", {key, Json(value)});
    WakeOthersAfterwards();
  });
}

std::optional<Options> Fault(const std::string& point, const std::vector<std::string>& words,
                             const std::function<bool(const Options&)>& fits) {
  auto core = TheCore().Get();
  for (const FaultRow& fault : core->faults) {
    // Hit() comes second, so that only a fault that fits is counted. If it lets this one go, the
    // faults with higher ids get their turn.
    if (Fits(fault, point, words, fits) && Hit(fault)) return fault.parameters;
  }
  return {};
}

IOReturn FaultCode(const std::string& point, const std::vector<std::string>& words) {
  auto fault = Fault(point, words);
  // A fault without a "code" gives kIOReturnError, so it still acts as a failure.
  return fault ? static_cast<IOReturn>(Number(*fault, "code", kIOReturnError)) : kIOReturnSuccess;
}

void Record(const std::string& kind, const Value& members) {
  Change([&](Database& database) {
    database.Run("INSERT INTO record (kind, members) VALUES (?, ?)", {kind, Json(members)});
    WakeOthersAfterwards();
  });
}

}  // namespace mac::machine
