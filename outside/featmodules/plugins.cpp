#include "outside/featmodules/plugins.h"

#include <algorithm>
#include <deque>
#include <thread>
#include <vector>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"
#include "mac/clock.h"
#include "outside/featmodules/messages.h"

using std::chrono::milliseconds;
using std::chrono::seconds;

namespace {

constexpr wchar_t kModule[] = L"FEATMODULES";
constexpr seconds kPatience{60}, kPatienceAtEnd{30};
constexpr seconds kFresh{15};       // an order that others have held up no longer than this
constexpr milliseconds kLook{500};  // how often a plug-in that is to end is asked whether it can

constexpr const char* kBackup = product::FeatureId("BR");

// What stops a feature that may work for hours: its Release waits for the end of that. Null for all
// others.
const char* StopOf(const std::string& featureId) {
  if (featureId == kBackup) return R"({"BR_CMD_TYPE":9})";
  if (featureId == product::FeatureId("DIS")) return R"({"CMD_TYPE":9,"DISK_INDEX":0})";
  return nullptr;
}

// Whether a command has this number under this name.
bool IsCommand(const std::string& json, const char* name, int number) {
  const auto command = ParseJson(json);
  return command && command->isObject() && (*command)[name] == Json::Value(number);
}

// Who ordered a while ago that a drive be emptied may have stored files there by now.
bool EmptiesDrives(const std::string& featureId, const std::string& json) {
  const auto is = [&](const char* code) { return featureId == product::FeatureId(code); };
  return is("SE") || is("PR") || is("DP") || is("OVG") ||
         (is("RIRA") && IsCommand(json, "CMD_TYPE", 23));
}

// What the plug-in gets in place of such an order, and refuses. The one for portable drives answers
// no other commands than its own: this is the same for a drive that there never is.
std::string Refusable(const std::string& featureId) {
  return featureId == product::FeatureId("RIRA") ? R"({"CMD_TYPE":23,"diskIndex":255})" : "";
}

// A stop of the backup feature, which may count files for minutes, in commands of other users. It
// must not wait behind them.
bool OvertakesOthers(const std::string& featureId, const std::string& json) {
  return featureId == kBackup && IsCommand(json, "BR_CMD_TYPE", 9);
}

// It means what waits, too: each is stopped again as soon as it has begun.
void StopAll(std::deque<PlugInCommand>& waiting, const std::string& stop) {
  std::deque<PlugInCommand> stopped;
  for (const PlugInCommand& command : waiting) {
    if (!OvertakesOthers(kBackup, command.json)) stopped.insert(stopped.end(), {command, {stop}});
  }
  waiting.swap(stopped);
}

enum class Stage {
  kMaking,
  kServing,
  kClosing,  // serves on until no command runs; for good, if that takes too long
  kEnding,
  kLeft,   // its end has failed: nobody knows what of it still runs
  kGone,   // the thread has nothing more to do, the library can be freed
  kFreed,  // no longer in the table
};

}  // namespace

struct PlugIn {
  PlugIn(unsigned feature, std::string name) : feature(feature), name(std::move(name)) {}

  const unsigned feature;
  const std::string name;

  Stage stage = Stage::kMaking;
  bool served = false;
  bool givenUp = false;  // nobody waits for it any more
  std::string id;        // since it serves
  std::deque<PlugInCommand> commands, stops;
  bool isTaking = false;               // one of the commands
  std::deque<PlugInCommand> repeated;  // the stop that has come meanwhile: it means that one, too
  std::chrono::microseconds free{};    // when it could begin with the next command
  std::condition_variable wake;
  std::thread thread;

  // The thread's own.
  LoadedLibrary library;
  IFeatCommonObj* object = nullptr;

  bool Settled() const { return stage == Stage::kServing || stage > Stage::kEnding || givenUp; }

  void Close() {
    if (stage == Stage::kServing) stage = Stage::kClosing;
    wake.notify_all();
  }

  void Run(const std::string& command) const {
    AtBoundary(kModule, "ProcessCmd", 2, [&] { return object->ProcessCmd(command.c_str()); });
  }

  void RunNext(std::unique_lock<std::mutex>& lock, std::deque<PlugInCommand>& queue) {
    if (queue.empty()) return;
    PlugInCommand command = std::move(queue.front());
    queue.pop_front();
    const bool isLate = free - command.arrival > kFresh;
    if (isLate && EmptiesDrives(id, command.json)) command.json = Refusable(id);
    lock.unlock();
    Run(command.json);
    lock.lock();
    free = mac::Uptime();
  }
};

int PlugIns::Load(unsigned feature, const std::string& name) {
  Lock lock(mutex_);
  const int result = Load(lock, feature, name);
  if (result == 2) held_.erase(feature);
  return result;
}

int PlugIns::Load(Lock& lock, unsigned feature, const std::string& name) {
  while (const auto there = Find(lock, feature)) {
    if (there->name != name || there->givenUp) return 2;
    if (there->stage == Stage::kServing) return 6;
    if (!mac::AwaitOther(changed_, lock, kPatience, [&] { return there->Settled(); })) return 2;
  }

  const auto plugin = std::make_shared<PlugIn>(feature, name);
  plugin->thread = std::thread([this, plugin = plugin.get()] { Live(*plugin); });
  plugins_[feature] = plugin;
  const auto made = [&] { return plugin->served || plugin->stage > Stage::kEnding; };
  if (!mac::AwaitOther(changed_, lock, kPatience, made)) {
    TP_LOG(kModule, Failure, L"Plug-in doesn't come back while it is made: " << name);
    plugin->givenUp = true;
    changed_.notify_all();
  }
  if (plugin->served) return 1;
  Find(lock, feature);  // frees it, if it has gone
  return 2;
}

int PlugIns::Unload(unsigned feature) {
  Lock lock(mutex_);
  while (const auto plugin = Find(lock, feature)) {
    if (plugin->givenUp) return 2;
    plugin->Close();
    const auto ending = [&] { return plugin->stage == Stage::kEnding || plugin->Settled(); };
    if (!mac::AwaitOther(changed_, lock, kPatience, ending)) {
      if (plugin->stage == Stage::kClosing) plugin->stage = Stage::kServing;
      changed_.notify_all();
      return 2;
    }
    if (!mac::AwaitOther(changed_, lock, kPatience, [&] { return plugin->Settled(); })) {
      TP_LOG(kModule, Failure, L"Plug-in doesn't come to its end: " << plugin->name);
      plugin->givenUp = true;
      return 2;
    }
  }
  return 1;
}

int PlugIns::Send(const std::string& featureId, const std::string& json) {
  const bool overtakes = OvertakesOthers(featureId, json);
  const Lock lock(mutex_);
  for (const auto& [feature, plugin] : plugins_) {
    const bool serves = plugin->stage == Stage::kServing || plugin->stage == Stage::kClosing;
    if (!serves || plugin->id != featureId) continue;
    if (overtakes) StopAll(plugin->commands, json);
    if (overtakes && plugin->isTaking) plugin->repeated = {{json}};
    (overtakes ? plugin->stops : plugin->commands).push_back({json});
    plugin->wake.notify_all();
    return 1;
  }
  for (auto& [feature, away] : held_) {
    if (away.id != featureId) continue;
    if (overtakes) StopAll(away.commands, json);
    if (!overtakes || away.commands.empty()) away.commands.push_back({json});
    return 1;
  }
  return 2;
}

void PlugIns::Hold(PlugIn& plugin) {
  held_[plugin.feature] = {plugin.id, std::move(plugin.commands)};
}

void PlugIns::TakeUp(PlugIn& plugin) {
  auto away = held_.extract(plugin.feature);
  if (away.empty() || away.mapped().id != plugin.id) return;
  plugin.commands = std::move(away.mapped().commands);
}

bool PlugIns::End() {
  Lock lock(mutex_);
  isEnd_ = true;
  std::vector<unsigned> features;
  for (const auto& [feature, plugin] : plugins_) {
    features.push_back(feature);
    plugin->commands.clear();
    if (plugin->id == kBackup) plugin->stops.push_back({StopOf(kBackup)});
    plugin->Close();
  }
  mac::AwaitOther(changed_, lock, kPatienceAtEnd, [&] {
    return std::all_of(plugins_.begin(), plugins_.end(), [](const auto& row) {
      return row.second->stage >= Stage::kLeft || row.second->givenUp;
    });
  });
  for (const unsigned feature : features) Find(lock, feature);
  for (const auto& [feature, plugin] : plugins_) {
    TP_LOG(kModule, Failure, L"Plug-in doesn't come to its end: " << plugin->name);
    if (plugin->stage == Stage::kLeft) plugin->thread.join();  // it has nothing more to do
  }
  return plugins_.empty();
}

// The body of a plug-in's thread.
void PlugIns::Live(PlugIn& plugin) {
  AtBoundary(kModule, __func__, [&] {
    if (Make(plugin)) Serve(plugin);
  });
  const bool released = AtBoundary(kModule, "Release", [&] {
    if (plugin.object != nullptr) plugin.object->Release();
  });

  const Lock lock(mutex_);
  plugin.stage = released ? Stage::kGone : Stage::kLeft;
  plugin.givenUp |= !released;
  changed_.notify_all();
}

bool PlugIns::Make(PlugIn& plugin) {
  plugin.library = LoadedLibrary(plugin.name);
  const auto create = plugin.library.Find<CreateFeatureFunction>("CreateNewObject");
  if (create == nullptr || create(&plugin.object) != 1 || plugin.object == nullptr) return false;
  plugin.object->SetFeatCommObj(&lent_);
  plugin.object->RegisterCallBack(PushMessage);
  plugin.object->InjectHOSTOPSObjToBL();
  const char* id = plugin.object->GetRespGUID();
  return id != nullptr && Enter(plugin, id);
}

// From here on it gets commands. False: too late, or its identifier is another one's.
bool PlugIns::Enter(PlugIn& plugin, const char* id) {
  const Lock lock(mutex_);
  const bool known = std::any_of(plugins_.begin(), plugins_.end(), [&](const auto& row) {
    return row.second->id == id && row.second->stage < Stage::kGone;
  });
  if (known || plugin.givenUp) return false;
  plugin.id = id;
  plugin.stage = Stage::kServing;
  plugin.served = true;
  plugin.free = mac::Uptime();
  TakeUp(plugin);
  changed_.notify_all();
  return true;
}

void PlugIns::Serve(PlugIn& plugin) {
  std::thread stops;
  if (plugin.id == kBackup) {
    stops = std::thread([&] {
      Lock lock(mutex_);
      while (plugin.stage < Stage::kEnding || !plugin.stops.empty()) {
        plugin.RunNext(lock, plugin.stops);
        plugin.wake.wait(lock,
                         [&] { return plugin.stage >= Stage::kEnding || !plugin.stops.empty(); });
      }
    });
  }
  {
    Lock lock(mutex_);
    while (!MayEnd(lock, plugin)) {
      const bool isClosing = plugin.stage == Stage::kClosing;
      mac::WaitFor(plugin.wake, lock, isClosing ? kLook : milliseconds::max(), [&] {
        return !plugin.commands.empty() || isEnd_ || isClosing != (plugin.stage == Stage::kClosing);
      });
      plugin.isTaking = true;
      plugin.RunNext(lock, plugin.commands);
      plugin.isTaking = false;
      plugin.RunNext(lock, plugin.repeated);
    }
    Hold(plugin);
    plugin.stage = Stage::kEnding;
    plugin.wake.notify_all();
    changed_.notify_all();
  }
  if (stops.joinable()) stops.join();
  if (const char* stop = StopOf(plugin.id)) plugin.Run(stop);
}

// Whether a plug-in is to end, and nothing runs any more that this would cut off. At the very end
// nobody looks at that.
bool PlugIns::MayEnd(Lock& lock, const PlugIn& plugin) {
  if (isEnd_) return true;
  if (plugin.stage != Stage::kClosing) return false;
  lock.unlock();
  const bool isAtRest = AtBoundary(kModule, __func__, true, [&] {
    return plugin.object->RequestToCompleteJobToFEATPOLICY() == 1;
  });
  lock.lock();
  return isEnd_ || (isAtRest && plugin.stage == Stage::kClosing);
}

// The feature's plug-in, if it has one. One that has gone is freed first.
std::shared_ptr<PlugIn> PlugIns::Find(Lock& lock, unsigned feature) {
  for (;;) {
    const auto found = plugins_.find(feature);
    if (found == plugins_.end()) return nullptr;
    const auto plugin = found->second;
    if (plugin->stage != Stage::kGone) return plugin;
    Free(lock, *plugin);
  }
}

void PlugIns::Free(Lock& lock, PlugIn& plugin) {
  plugin.stage = Stage::kEnding;  // still, for all others
  lock.unlock();
  plugin.thread.join();
  plugin.library = LoadedLibrary();
  lock.lock();
  plugin.stage = Stage::kFreed;
  plugins_.erase(plugin.feature);
  changed_.notify_all();
}
