// The machine as a whole, seen from outside: its life, clock, keys, faults, events and records.
#include "mac/control/control.h"

#include <sched.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <random>
#include <stdexcept>
#include <utility>

#include "mac/control/words.h"
#include "mac/machine/core.h"
#include "mac/machine/create.h"
#include "mac/machine/pulse.h"
#include "mac/machine/texts.h"
#include "mac/machine/transaction.h"
#include "mac/process/product.h"

namespace mac::control {

using machine::Database;
using machine::Rate;
using machine::Row;

// --- Machines ------------------------------------------------------------------------------------

namespace {

constexpr char kTestFolder[] = "/tmp/mac-";  // then the process's id, "-" and a random number

// Tests that were killed could not end their machines.
void ClearAbandoned() {
  std::error_code ignored;
  for (const auto& entry : std::filesystem::directory_iterator("/tmp", ignored)) {
    const std::string path = entry.path();
    if (path.rfind(kTestFolder, 0) != 0) continue;
    pid_t owner = std::atoi(path.c_str() + sizeof kTestFolder - 1);
    if (owner > 0 && kill(owner, 0) != 0 && errno == ESRCH) {
      std::filesystem::remove_all(path, ignored);
    }
  }
}

// A new machine, for this process and its children.
void Start(const std::string& folder, const std::vector<std::string>& drives) {
  machine::RemoveLostVolumes();
  machine::Create(folder, drives);
  setenv("MAC_MACHINE", folder.c_str(), 1);
  machine::Read([](Database&) {});  // the drives arrive
}

}  // namespace

TestMachine::TestMachine(const std::vector<std::string>& drives) {
  static bool made = false;
  if (std::exchange(made, true)) throw std::logic_error("this process has its machine already");
  ClearAbandoned();
  std::string folder =
      kTestFolder + std::to_string(getpid()) + "-" + std::to_string(std::random_device()());
  Start(folder, drives);
  LayOutOwnProduct();
}

TestMachine::~TestMachine() { machine::End(); }

namespace {

bool IsMachine(const std::string& folder) {
  return std::filesystem::exists(folder + "/machine.db");
}

Value New(const Arguments& arguments) {
  const auto& words = arguments.Expect("new FOLDER [DRIVE...]", 1, Arguments::kAnyNumber);
  const std::string& folder = words[0];
  if (IsMachine(folder)) throw std::runtime_error("there is a machine in " + folder);
  Start(folder, {words.begin() + 1, words.end()});
  return {};
}

Value End(const Arguments& arguments) {
  const std::string& folder = arguments.Expect("end FOLDER", 1)[0];
  if (!IsMachine(folder)) throw std::runtime_error("no machine in " + folder);
  setenv("MAC_MACHINE", folder.c_str(), 1);
  machine::End();
  return {};
}

}  // namespace

// --- Clock ---------------------------------------------------------------------------------------

namespace {

void ChangeRate(const std::function<void(Rate&)>& change) {
  machine::Change([&](Database&) {
    Rate rate = machine::CurrentRate();
    std::int64_t host = machine::HostTicks();
    rate.ticks += (host - rate.host) * rate.speed;
    rate.host = host;
    change(rate);
    machine::SetRate(rate);
  });
  machine::Read([](Database&) {});  // what has become due
}

// Seconds since 1970, or a date such as 2026-01-31T12:00:00 in UTC.
Time ReadTime(const std::string& text) {
  if (auto seconds = machine::RealNumber(text)) {
    return Time(std::chrono::microseconds(static_cast<std::int64_t>(*seconds * 1e6)));
  }
  std::tm parts{};
  const char* rest = strptime(text.c_str(), "%Y-%m-%dT%H:%M:%S", &parts);
  if (!rest || (*rest && std::string(rest) != "Z")) throw std::runtime_error("no time: " + text);
  return std::chrono::time_point_cast<std::chrono::microseconds>(
      std::chrono::system_clock::from_time_t(timegm(&parts)));
}

// How much of a processor each program gets here now. Twice as many as there are processors do
// without loss, since most of them wait.
double ShareOfProcessor() {
  cpu_set_t processors;
  double load = 0;
  if (sched_getaffinity(0, sizeof processors, &processors) != 0 || getloadavg(&load, 1) != 1)
    return 1;
  return std::min(1.0, 2 * CPU_COUNT(&processors) / std::max(load, 1.0));
}

double Decimal(const std::string& text) {
  auto number = machine::RealNumber(text);
  if (!number) throw std::runtime_error("no number: " + text);
  return *number;
}

Value ClockAdvance(const Arguments& arguments) {
  const double seconds = Decimal(arguments.Expect("clock advance SECONDS", 1)[0]);
  AdvanceClock(std::chrono::milliseconds(static_cast<std::int64_t>(seconds * 1000)));
  return {};
}

Value ClockSet(const Arguments& arguments) {
  SetClock(ReadTime(arguments.Expect("clock set TIME", 1)[0]));
  return {};
}

Value RebootWord(const Arguments&) {
  Reboot();
  return {};
}

Value ClockSpeed(const Arguments& arguments) {
  SetClockSpeed(static_cast<int>(Decimal(arguments.Expect("clock speed FACTOR", 1)[0])));
  return {};
}

}  // namespace

void AdvanceClock(std::chrono::milliseconds time) {
  ChangeRate([&](Rate& rate) { rate.ticks += time.count() * 1000; });
}

void SetClock(Time time) {
  ChangeRate([&](Rate& rate) { rate.wall = time.time_since_epoch().count() - rate.ticks; });
}

void SetClockSpeed(int factor) {
  if (factor < 1 || factor > 1000) throw std::runtime_error("the clock runs 1 to 1000 times");
  // On a busy host programs need longer, and their patience would end too soon.
  const int speed = std::max(1, static_cast<int>(factor * ShareOfProcessor()));
  ChangeRate([&](Rate& rate) { rate.speed = speed; });
}

void Reboot() { machine::Reboot(); }

// --- Keys ----------------------------------------------------------------------------------------

namespace {

// `text` as what the key's default is, if it can be that: "14.10" stays a version.
Value Typed(const std::string& text, const Value& like) {
  if (text == "none") return {};
  if (text[0] == '{' || text[0] == '[') return machine::FromJson(text);
  if (like.kind() == Value::Bool && (text == "true" || text == "false")) return text == "true";
  auto number = machine::RealNumber(text);
  if (!number) return text;
  if (like.kind() == Value::Bool && (*number == 0 || *number == 1)) return *number == 1;
  if (like.kind() == Value::Real) return *number;
  if (like.kind() == Value::Integer) return machine::FromJson(text);
  return text;
}

Value SetKey(const Arguments& arguments) {
  std::string key, text;
  if (arguments.words.size() == 2) {
    key = arguments.words[0], text = arguments.words[1];
  } else if (arguments.words.size() == 1 && arguments.options.size() == 1) {  // a value with "="
    const auto& [name, value] = *arguments.options.begin();
    key = arguments.words[0], text = name + "=" + value;
  } else {
    throw std::runtime_error("set KEY VALUE");
  }
  machine::Set(key, Typed(text, machine::Default(key)));
  return {};
}

}  // namespace

// --- Faults --------------------------------------------------------------------------------------

namespace {

Value FaultOff(const Arguments& arguments) {
  machine::Change([&](Database& database) {
    if (arguments.words.empty()) database.Run("DELETE FROM fault");
    for (const auto& point : arguments.words) {
      database.Run("DELETE FROM fault WHERE point = ?", {point});
    }
    machine::WakeOthersAfterwards();
  });
  return {};
}

Value SetFault(const Arguments& arguments) {
  const auto& given =
      arguments.Expect("fault POINT [WORD...] [KEY=VALUE...]", 1, Arguments::kAnyNumber);
  machine::Options parameters = arguments.options;
  Value hits = machine::Number(parameters, "times", 1);
  if (parameters["times"] == "always") hits = {};
  std::int64_t skip = machine::Number(parameters, "skip");
  parameters.erase("times");
  parameters.erase("skip");
  const Value words = Value::array({given.begin() + 1, given.end()});
  machine::Change([&](Database& database) {
    database.Run("INSERT INTO fault (point, words, parameters, skip, hits) VALUES (?, ?, ?, ?, ?)",
                 {given[0], words, machine::ToValue(parameters), skip, hits});
    machine::WakeOthersAfterwards();
  });
  return {};
}

}  // namespace

// --- What there is to see ------------------------------------------------------------------------

namespace {

// The rows as dictionaries; the columns in `json` are read.
Value Table(const std::string& name, const std::vector<std::string>& columns,
            const std::vector<std::string>& json) {
  std::string list;
  for (const std::string& column : columns) list += (list.empty() ? "" : ", ") + column;
  Value table = Value::array();
  machine::Read([&](Database& database) {
    for (const Row& row : database.Run("SELECT " + list + " FROM " + name + " ORDER BY id")) {
      Value line = Value::dictionary();
      for (std::size_t i = 0; i < columns.size(); ++i) {
        bool read = std::find(json.begin(), json.end(), columns[i]) != json.end();
        line.set(columns[i], read ? machine::FromJson(row[i].asString()) : row[i]);
      }
      table.add(line);
    }
  });
  return table;
}

Value ShowEvents(const Arguments&) {
  return Table("event", {"id", "time", "kind", "subject", "data"}, {"data"});
}

Value ShowFaults(const Arguments&) {
  return Table("fault", {"point", "words", "parameters", "skip", "hits"}, {"words", "parameters"});
}

Value ShowRecords(const Arguments& arguments) {
  return Value::array(Records(arguments.Expect("records KIND", 1)[0]));
}

const Words kWords = {
    {"new", New},
    {"end", End},
    {"clock advance", ClockAdvance},
    {"clock set", ClockSet},
    {"clock speed", ClockSpeed},
    {"reboot", RebootWord},
    {"set", SetKey},
    {"fault", SetFault},
    {"fault off", FaultOff},
    {"show events", ShowEvents},
    {"show faults", ShowFaults},
    {"records", ShowRecords},
};

}  // namespace

std::vector<Value> Records(const std::string& kind) {
  std::vector<Value> records;
  machine::Read([&](Database& database) {
    for (const Row& row :
         database.Run("SELECT members FROM record WHERE kind = ? ORDER BY id", {kind})) {
      records.push_back(machine::FromJson(row[0].asString()));
    }
  });
  return records;
}

std::optional<Value> AwaitRecord(const std::string& kind,
                                 const std::function<bool(const Value&)>& fits,
                                 std::chrono::milliseconds limit) {
  std::optional<Value> found;
  machine::Await(
      [&] {
        for (const Value& record : Records(kind)) {
          if (!fits || fits(record)) return found = record, true;
        }
        return false;
      },
      limit);
  return found;
}

}  // namespace mac::control
