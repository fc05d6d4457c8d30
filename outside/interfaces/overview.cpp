#include "outside/interfaces/overview.h"

#include <cstdio>
#include <map>
#include <stdexcept>
#include <vector>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/registry_walk.h"
#include "mac/machine/machine.h"
#include "mac/registry.h"
#include "outside/interfaces/requests.h"

using mac::Value;

namespace {

// What the home dashboard knows of a drive. Throws when it doesn't answer.
Value HealthOf(const Value& drive, Conversation& service) {
  constexpr int kHealth = 7;
  const Value command =
      Value::dictionary({{"HOME_CMD_TYPE", kHealth}, {"DISK_INDEX", drive["index"]}});
  Order(service, "HOME", mac::machine::Json(command));
  Value health;
  service.Await([&](const Value& message) {
    health = mac::machine::FromJson(SaidByFeature(message).value_or("{}"));
    return health["DISK_INDEX"] == drive["index"];
  });
  return health;
}

// By the drives' indexes. Where the dashboard is offered but doesn't answer, as when its plug-in is
// missing, only the health is unknown.
std::map<int64_t, Value> HealthOfAll(const std::vector<Value>& drives, Conversation& service,
                                     Registration& registration) {
  std::map<int64_t, Value> health;
  registration.Subscribe("HOME");
  try {
    for (const Value& drive : drives) health[drive["index"].asInt()] = HealthOf(drive, service);
  } catch (const std::runtime_error&) {
  }
  return health;
}

void ShowIdentity(const Value& drive) {
  const std::string disk = DiskName(drive["phyNumber"].asUInt());
  const Value size = mac::IORegistryEntryCreateCFProperty(DiskNamed(disk), "Size");
  constexpr double kGigabyte = 1e9;
  std::printf("%s (%s%s)\n  DISK_INDEX %d, serial %s, firmware %s, %.1f GB",
              drive["mn"].asString().c_str(), disk.c_str(),
              drive["isOsDisk"].asBool() ? ", the system's" : "",
              static_cast<int>(drive["index"].asInt()), drive["sn"].asString().c_str(),
              drive["fr"].asString().c_str(), static_cast<double>(size.asUInt()) / kGigabyte);
}

void ShowHealth(const Value& health) {
  constexpr const char* kStates[] = {"not evaluated", "critical", "fair", "good"};
  constexpr int64_t kUnknown = 0xFFFF;
  const uint64_t state = health["HEALTH"].asUInt();
  const Value& temperature = health["TEMPERATURE"];
  if (temperature.exists() && temperature.asInt() != kUnknown)
    std::printf(", %d Celsius", static_cast<int>(temperature.asInt()));
  if (health["HEALTH"].exists() && state < std::size(kStates))
    std::printf(", health %s", kStates[state]);
}

std::string TitleOf(const std::string& code) {
  const product::Feature* feature = product::FindFeature(code);
  return feature && *feature->title ? feature->title : code;
}

bool Supports(const Value& feature, const Value& drive) {
  for (const Value& index : feature["supportedDevices"].items()) {
    if (index == drive["index"]) return true;
  }
  return false;
}

void ShowFeatures(const std::vector<Value>& features, const Value& drive) {
  std::string list;
  for (const Value& feature : features) {
    if (feature["feat"]["isBLOnly"].asBool() || !Supports(feature, drive)) continue;
    list += (list.empty() ? "" : ", ") + TitleOf(feature["feat"]["name"].asString());
  }
  if (!list.empty()) std::printf("  features: %s\n", list.c_str());
}

void ShowUpdate(const std::string& what, const Value& from, const Value& to) {
  if (to.asString().empty()) return;
  std::printf("  update: %s %s to %s\n", what.c_str(), from.asString().c_str(),
              to.asString().c_str());
}

void ShowUpdates(const std::vector<Value>& offers, const Value& drive) {
  for (const Value& offer : offers) {
    if (offer["diskIndex"] != drive["index"]) continue;
    ShowUpdate("firmware", offer["cur"], offer["next"]);
    ShowUpdate("bridge", offer["BridgeBoard"]["from"], offer["BridgeBoard"]["to"]);
    ShowUpdate("secure area", offer["SArea"]["from"], offer["SArea"]["to"]);
  }
}

}  // namespace

void ShowOverview() {
  Conversation service;
  Registration registration(service);
  AwaitScan(service);
  const Value policy = Ask(service, Request("givePolicy"), "thisIsPolicy")["param"];
  const Value updates = Ask(service, Request("giveUpdates"), "theseAreUpdate");
  const std::vector<Value> drives = policy["deviceInfo"].items();
  const std::vector<Value> features = policy["featList"].items();

  std::map<int64_t, Value> health;
  for (const Value& feature : features) {
    if (feature["feat"]["name"].asString() == "HOME")
      health = HealthOfAll(drives, service, registration);
  }
  for (const Value& drive : drives) {
    ShowIdentity(drive);
    ShowHealth(health[drive["index"].asInt()]);
    std::printf("\n");
    ShowFeatures(features, drive);
    ShowUpdates(updates["fw"].items(), drive);
  }
  if (drives.empty()) std::printf("No drives.\n");

  for (const Value& offer : updates["feat"].items())
    ShowUpdate(TitleOf(offer["featName"].asString()), offer["cur"], offer["next"]);
  ShowUpdate("Orvenda Talveron", updates["app"]["cur"], updates["app"]["next"]);
}
