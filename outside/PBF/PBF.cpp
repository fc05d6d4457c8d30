// The recording plug-in. It keeps each command that it gets on the machine (records of the kind
// "feature"), and pushes messages when a command tells it to:
//
//   {"push":["{...}","text",true],"times":100,"threads":4}
//
// pushes it 100 times on each of 4 threads, and ends when all have gone out. Both numbers may be
// missing: one message, on the command's own thread.

#include <thread>
#include <vector>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/json.h"
#include "mac/machine/machine.h"
#include "outside/PBF/plain_feature.h"

namespace {

class RecordingFeature : public PlainFeature {
 public:
  const char* GetRespGUID() override { return product::FeatureId("PB"); }
  int ProcessCmd(const char* json) override {
    return AtBoundary(L"PBF", __func__, 2, [&] {
      mac::machine::Record("feature", mac::Value::dictionary({{"json", json}}));
      const auto command = ParseJson(json);
      if (command && command->isObject() && command->isMember("push")) Push(*command);
      return 1;
    });
  }

 private:
  void Push(const Json::Value& command) {
    const std::string id = command["push"][0].asString(), text = command["push"][1].asString();
    const bool visible = command["push"][2].asBool();
    const auto push = [&, times = command.get("times", 1).asInt()] {
      for (int i = 0; i < times; ++i) PushMessageToFEATMODULES(id.c_str(), text.c_str(), visible);
    };
    std::vector<std::thread> threads(command.get("threads", 0).asUInt());
    for (std::thread& thread : threads) thread = std::thread(push);
    if (threads.empty()) push();
    for (std::thread& thread : threads) thread.join();
  }
};

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return AtBoundary(L"PBF", __func__, 4, [&] {
    *out = new RecordingFeature;
    return 1;
  });
}
