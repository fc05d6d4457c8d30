// Acting on a machine from outside, for tests and for the command `macctl`.

#pragma once

#include <sys/types.h>

#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "mac/clock.h"
#include "mac/property_list.h"

namespace mac::control {

Value Run(const std::vector<std::string>& words);  // throws std::runtime_error with the text
class TestMachine {  // a machine for this process and its children, as `new` and `end`:
 public:             // the first thing that a test program makes, and only one of them
  explicit TestMachine(const std::vector<std::string>& drives = {});
  ~TestMachine();
};

void AdvanceClock(std::chrono::milliseconds);
void SetClock(Time);
void SetClockSpeed(int factor);
void SetIdentity(const std::string& team,
                 const std::string& identifier);  // of this process; empty: unsigned
// A user of this short name, whom MAC_USER then names; or another home for one whom there is.
void AddUser(const std::string& name, const std::string& home = "");
pid_t AddProcess(const std::string& user, const std::string& path);
void Reboot();
void Sign(const std::string& path, const std::string& team, const std::string& identifier);
void Install(const std::string& application, bool copy = false);  // into the user's home
std::vector<Value> Records(const std::string& kind);
std::optional<Value> AwaitRecord(const std::string& kind,
                                 const std::function<bool(const Value&)>& fits,
                                 std::chrono::milliseconds limit);  // earlier ones count, too

}  // namespace mac::control
