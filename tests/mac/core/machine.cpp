/*
 * Changes, settings, delayed work, listeners and faults of the simulated machine are tested on a
 * new TestMachine each time. Tests act through the machine's own calls and look at the result
 * through the control commands, or the other way round. Delayed work is registered by name at
 * namespace scope and leaves its traces in a shared list or in a setting.
 */
#include "mac/machine/machine.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include "mac/control/control.h"
#include "mac/machine/agenda.h"
#include "tests/support/macctl.h"

using mac::Value;
using mac::control::TestMachine;
using namespace std::chrono_literals;
namespace machine = mac::machine;

namespace {

std::vector<std::string> done;  // pieces of work, as they were carried out

const machine::Work kNote("test: note", [](const Value& data) {
  done.push_back(data["name"].asString());
  // Schedules its successor from within the work, so that a chain can be tested.
  if (data["next"].exists()) machine::Later(1s, "test: note", data["next"]);
});
// Writes before it throws: the setting must vanish with the failed work.
const machine::Work kFail("test: fail", [](const Value&) {
  machine::Set("half", "done");
  throw std::runtime_error("no");
});

Value Named(const std::string& name) { return Value::dictionary({{"name", name}}); }

}  // namespace

TEST(Machine, ChangeIsWholeOrNothing) {
  TestMachine mac;
  // Taken beforehand to show at the end that the event "lost" was never published.
  const Value events = Macctl("show events");
  EXPECT_THROW(machine::Change([](machine::Database&) {
                 machine::Set("outer", 1);
                 machine::Announce({"lost", "", {}});
                 throw std::runtime_error("no");
               }),
               std::runtime_error);
  EXPECT_FALSE(machine::Setting("outer").exists());

  machine::Change([](machine::Database&) {
    machine::Set("outer", 2);
    try {
      // An inner change is undone by itself: outer goes from 2 to 3 and back to 2, and the
      // surrounding change still takes effect.
      machine::Change([](machine::Database&) {
        machine::Set("outer", 3);
        EXPECT_EQ(machine::Setting("outer"), 3);
        throw std::runtime_error("no");
      });
    } catch (const std::runtime_error&) {
    }
    EXPECT_EQ(machine::Setting("outer"), 2);
  });
  EXPECT_EQ(machine::Setting("outer"), 2);
  EXPECT_EQ(Macctl("show events"), events);
  // Reading doesn't permit writing.
  EXPECT_THROW(machine::Read([](machine::Database&) { machine::Set("a", 1); }), std::logic_error);
}

TEST(Machine, KeysKeepTheirKind) {
  TestMachine mac;
  // Must stay a text: as a number, 14.10 would become 14.1.
  Macctl("set os.version 14.10");
  Macctl("set memory.size 1024");
  // The same kind of word becomes a boolean here, because the key decides and not the look of the
  // value.
  Macctl("set trim 0");
  mac::control::Run({"set", "net.hosts", R"({"a":"192.0.2.1"})"});
  // The word none removes the setting.
  Macctl("set os.name none");
  EXPECT_EQ(machine::Setting("os.version"), "14.10");
  EXPECT_EQ(machine::Setting("memory.size"), 1024);
  EXPECT_EQ(machine::Setting("trim"), false);
  EXPECT_EQ(machine::Setting("net.hosts")["a"], "192.0.2.1");
  EXPECT_FALSE(machine::Setting("os.name").exists());
  EXPECT_EQ(machine::Setting("prompt"), "grant");
}

TEST(Machine, WorkIsDoneInOrderOfTime) {
  TestMachine mac;
  Value first = Named("first");
  first.set("next", Named("third"));  // a second after the first
  // Due times are 10 s for first, 10.5 s for second, 10.6 s for the failing work and 30 s for
  // late. The clock goes to 9 s and then to 19 s.
  machine::Later(10s, "test: note", first);
  machine::Later(10500ms, "test: note", Named("second"));
  machine::Later(10600ms, "test: fail", {});
  machine::Later(30s, "test: note", Named("late"));
  mac::control::AdvanceClock(9s);
  EXPECT_TRUE(done.empty());
  mac::control::AdvanceClock(10s);
  // Third counts from when first was due, which gives 11 s. Counted from the 19 s reached by the
  // jump it would fall at 20 s and be missing. The failure at 10.6 s doesn't stop what comes after
  // it.
  EXPECT_THAT(done, testing::ElementsAre("first", "second", "third"));
  EXPECT_FALSE(machine::Setting("half").exists());
}

TEST(Machine, ListenerHearsAllFromItsReadOn) {
  TestMachine mac;
  machine::Announce({"count", "early", {}});
  std::vector<std::string> heard;
  std::atomic<std::size_t> count{0};
  std::shared_ptr<void> listening;
  machine::Read([&](machine::Database&) {
    // Listening starts inside a read, so the listener joins exactly at the state that was read:
    // "early" isn't heard, and everything later is.
    listening = machine::Listen([&](const std::vector<machine::News>& news) {
      for (const machine::News& one : news) heard.push_back(one.subject);
      count = heard.size();
    });
  });
  std::vector<std::thread> writers;
  for (int writer = 0; writer < 4; ++writer) {
    writers.emplace_back([] {
      for (int i = 0; i < 50; ++i) machine::Announce({"count", std::to_string(i), {}});
    });
  }
  for (std::thread& writer : writers) writer.join();
  // Four writers with 50 events each make 200.
  EXPECT_TRUE(machine::Await([&] { return count == 200; }, 1h));
  listening = nullptr;
  machine::Announce({"count", "late", {}});
  // Gives the late event time to arrive wrongly before the count is checked.
  std::this_thread::sleep_for(20ms);
  EXPECT_EQ(heard.size(), 200u);
  // One "49" from each writer.
  EXPECT_EQ(std::count(heard.begin(), heard.end(), "49"), 4);
}

TEST(Machine, FaultsCountTheirHits) {
  TestMachine mac;
  // Both words must be among those asked about, in any order and with others between them. The
  // first match is skipped, and the next two are hits.
  Macctl("fault point a b times=2 skip=1 code=0x10");
  auto hits = [](const std::vector<std::string>& words) {
    return machine::Fault("point", words).has_value();
  };
  EXPECT_FALSE(hits({"a"}));
  EXPECT_FALSE(hits({"b", "c", "a"}));  // skipped
  // The code 0x10 is read as 16, so the condition is false. A refused match must not use up one of
  // the two hits.
  EXPECT_FALSE(machine::Fault("point", {"a", "b"}, [](const auto& options) {
    return machine::Number(options, "code") != 16;
  }));
  EXPECT_TRUE(hits({"b", "c", "a"}));
  EXPECT_TRUE(hits({"a", "b"}));
  EXPECT_FALSE(hits({"a", "b"}));
  // A fault that has had its hits is no longer listed.
  EXPECT_EQ(Macctl("show faults").size(), 0u);
}
