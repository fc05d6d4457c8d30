#include "mac/drives/self_test.h"

#include <algorithm>

#include "mac/drives/trace.h"
#include "mac/machine/pulse.h"

// State: "test" is the latest test as it was started, until the next one or its own early end moves
// it to "test.log"; "test.count" is the number of tests ever entered there.

namespace mac::drives {
namespace {

constexpr int kSteps = 9;  // from F9h, "nine tenths remain", down to F1h, then the result
constexpr std::size_t kEntries = 21, kEntryLength = 24;
constexpr std::uint8_t kRunning = 0xF0, kAborted = 0x10, kInterrupted = 0x20;

int StepsDone(const Value& test) {
  const std::int64_t step = std::max<std::int64_t>(1, test["step"].asInt());
  const std::int64_t passed = std::max<std::int64_t>(0, machine::Ticks() - test["start"].asInt());
  return static_cast<int>(std::min<std::int64_t>(kSteps, passed / step));
}

// Status in the high half, remaining tenths in the low one.
std::uint8_t StatusOf(const Value& test) {
  const int done = StepsDone(test), end = static_cast<int>(test["at"].asInt());
  if (test["endless"].asBool()) return kRunning | std::max(1, kSteps - done);
  if (done < end) return kRunning | (kSteps - done);
  return static_cast<std::uint8_t>(test["status"].asInt() << 4 | (kSteps - end));
}

bool Runs(const Value& test) { return test.exists() && StatusOf(test) >= kRunning; }

void Enter(Drive& drive, const Value& test, std::uint8_t status) {
  Value entry = test;
  entry.set("ended", status);
  const std::uint64_t count = drive["test.count"].asUInt();
  std::vector<Value> log = drive["test.log"].items();
  log.resize(std::max<std::size_t>(log.size(), count % kEntries + 1));
  log[count % kEntries] = entry;
  drive.Set("test.log", Value::array(log));
  drive.Set("test.count", count + 1);
}

// Ends the running test with that status, or enters a finished one.
void Close(Drive& drive, std::uint8_t early) {
  const Value test = drive["test"];
  if (!test.exists()) return;
  const std::uint8_t status = StatusOf(test);
  drive.Set("test", Value());
  drive.Set("test.last", Runs(test) ? early | (status & 0x0F) : status);
  Enter(drive, test, static_cast<std::uint8_t>(drive["test.last"].asInt()));
}

void PutEntry(std::uint8_t* at, const Value& entry, std::uint8_t status) {
  at[0] = static_cast<std::uint8_t>(entry["kind"].asInt());
  at[1] = status;
  PutLittle(at + 2, 2, entry["hours"].asUInt());
  if (status >> 4 > 2) PutLittle(at + 5, 4, entry["lba"].asUInt());
}

}  // namespace

void StartSelfTest(Drive& drive, bool extended) {
  auto failure = FaultOf(drive, "drive.selftest", "at");
  if (!failure) failure = FaultOf(drive, "drive.selftest", "status");
  const bool endless = !failure && FaultOf(drive, "drive.selftest", "endless");
  const Options result = failure.value_or(Options{{"status", "0"}});
  Value test = Value::dictionary(
      {{"start", machine::Ticks()},
       {"step", machine::Seconds(drive.Option("testStep")).count() * 1000 * (extended ? 3 : 1)},
       {"kind", extended ? 2 : 1},
       {"hours", HoursOn(drive)},
       {"at", std::clamp<std::int64_t>(machine::Number(result, "at", kSteps), 0, kSteps)},
       {"status", machine::Number(result, "status", 7)},
       {"lba", machine::Number(result, "lba")},
       {"endless", endless}});
  drive.Change([&] {
    Close(drive, kAborted);
    drive.Set("test", test);
  });
}

void AbortSelfTest(Drive& drive) {
  drive.Change([&] {
    if (Runs(drive["test"])) Close(drive, kAborted);
  });
}

void InterruptSelfTest(Drive& drive) {
  if (Runs(drive["test"])) Close(drive, kInterrupted);
}

std::uint8_t SelfTestStatus(const Drive& drive) {
  return drive["test"].exists() ? StatusOf(drive["test"])
                                : static_cast<std::uint8_t>(drive["test.last"].asInt());
}

Bytes SelfTestLog(const Drive& drive) {
  Bytes log(512);
  const auto place = [&](std::uint64_t number) {
    return &log[2 + number % kEntries * kEntryLength];
  };
  PutLittle(&log[0], 2, 1);
  std::uint64_t count = drive["test.count"].asUInt();
  const std::vector<Value>& entries = drive["test.log"].items();
  for (std::size_t i = 0; i < entries.size(); ++i) {
    PutEntry(place(i), entries[i], static_cast<std::uint8_t>(entries[i]["ended"].asInt()));
  }
  const Value& latest = drive["test"];
  if (latest.exists() && !Runs(latest)) {
    std::fill_n(place(count), kEntryLength, 0);
    PutEntry(place(count++), latest, StatusOf(latest));
  }
  if (count) log[508] = static_cast<std::uint8_t>((count - 1) % kEntries + 1);
  return log;
}

}  // namespace mac::drives
