#include <gmock/gmock.h>

#include <atomic>
#include <future>

#include "tests/service/uimgr/neighbours.h"

using testing::ElementsAre;

namespace {

// What the service's callback was given.
std::mutex mutex;
std::vector<std::string> heard;
std::function<void()> whileHandling = [] {};

void Hear(const char* featureId, const char* json, bool visible) {
  whileHandling();
  std::lock_guard lock(mutex);
  heard.push_back(std::string(featureId) + " " + json + (visible ? " visible" : ""));
}

std::vector<std::string> HeardAtEnd(Neighbourhood& at) {
  // The last message of the queue has been handled when this one's handler runs.
  struct Last {
    std::promise<void> came;
    void Come(const char*, const char*, bool) { came.set_value(); }
  } last;
  at.manager->messages.relay()->RegisterMessageFunc("last", &last, &Last::Come);
  at.modules.Push("last", "");
  last.came.get_future().wait();
  std::lock_guard lock(mutex);
  return heard;
}

}  // namespace

TEST(FeatureMessages, ReachTheServiceInOrderAndOneAtATime) {
  Neighbourhood at;
  at.manager->RegisterMessageCallbackFunc("{A}", Hear);
  at.manager->RegisterMessageCallbackFunc("{B}", Hear);

  std::atomic<int> running{0}, most{0};
  whileHandling = [&] {
    most = std::max(most.load(), ++running);
    std::this_thread::yield();
    --running;
  };
  std::vector<std::string> expected;
  for (int i = 0; i < 500; ++i) {
    const std::string id = i % 3 ? "{A}" : "{B}", json = std::to_string(i);
    at.modules.Push(id, json, i % 2);
    at.modules.Push("{nobody's}", json);
    expected.push_back(id + " " + json + (i % 2 ? " visible" : ""));
  }
  EXPECT_EQ(HeardAtEnd(at), expected);
  EXPECT_EQ(most, 1);
}

TEST(FeatureMessages, SubscriptionsFromBeforeTheRelayHold) {
  PlayedModules modules;
  const Owned<UIMgr> manager(new UIMgr);
  EXPECT_EQ(manager->SendP2FMessage("{A}", "{}"), 2);
  manager->RegisterMessageCallbackFunc("{A}", Hear);

  std::promise<void> came;
  whileHandling = [&] { came.set_value(); };
  manager->state.featModules.Set(Owned<FEATMODULES>(&modules));
  manager->messages.StartRelay();
  modules.Push("{A}", "early bird");
  came.get_future().wait();
}

TEST(FeatureMessages, AHandlerMaySubscribeAndAThrowingOneCostsOneMessage) {
  Neighbourhood at;
  at.manager->RegisterMessageCallbackFunc("{A}", Hear);
  int calls = 0;
  whileHandling = [&] {
    at.manager->RegisterMessageCallbackFunc("{A}", Hear);
    if (++calls == 1) throw std::runtime_error("bad message");
  };
  at.modules.Push("{A}", "1");
  at.modules.Push("{A}", "2");
  EXPECT_THAT(HeardAtEnd(at), ElementsAre("{A} 2 visible"));
}

TEST(FeatureMessages, TheEndWaitsForTheHandlerAndDropsTheRest) {
  std::promise<void> began;
  std::atomic<int> handled{0};
  {
    Neighbourhood at;
    at.manager->RegisterMessageCallbackFunc("{A}", Hear);
    whileHandling = [&] {
      if (handled == 0) {
        began.set_value();
        // The relay takes no more: it has been told to end.
        while (at.modules.HasReceiver()) std::this_thread::yield();
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
      }
      ++handled;
    };
    for (int i = 0; i < 20; ++i) at.modules.Push("{A}", "");
    began.get_future().wait();
  }
  EXPECT_EQ(handled, 1);
}

TEST(FeatureMessages, CommandsGoStraightToTheFeature) {
  Neighbourhood at;
  at.modules.sendResult = 7;
  EXPECT_EQ(at.manager->SendP2FMessage("{A}", "{}"), 7);
  EXPECT_THAT(at.modules.Calls("SendP2FMessage"), ElementsAre("{A} {}"));
}
