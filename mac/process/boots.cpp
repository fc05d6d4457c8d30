#include "mac/process/boots.h"

#include "mac/clock.h"
#include "mac/host.h"
#include "mac/machine/create.h"
#include "mac/machine/machine.h"

namespace mac {
namespace {

Value AsValue(const process::Boot& boot) {
  return Value::dictionary({{"name", boot.name}, {"time", boot.time}});
}

}  // namespace

namespace process {

std::vector<Boot> Boots() {
  std::vector<Boot> boots;
  for (const Value& boot : machine::Setting("boots").items()) {
    boots.push_back({boot["name"].asString(), boot["time"].asInt()});
  }
  if (boots.empty()) {
    boots.push_back({"reboot", *sysctlbyname<int64_t>("kern.boottime")});
  }
  return boots;
}

}  // namespace process

namespace {

const machine::AtReboot kRestart([] {
  Value boots = Value::array();
  for (const process::Boot& boot : process::Boots()) boots.add(AsValue(boot));
  const int64_t now =
      std::chrono::duration_cast<std::chrono::seconds>(Now().time_since_epoch()).count();
  for (const char* name : {"shutdown", "reboot"}) boots.add(AsValue({name, now}));
  machine::Set("boots", boots);
});

}  // namespace
}  // namespace mac
