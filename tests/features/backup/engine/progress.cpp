// How far a run is.

#include <gmock/gmock.h>

#include <thread>
#include <utility>
#include <vector>

#include "Dev/App/BR/BACKUPFEAT/Engine/run_progress.h"

using testing::ElementsAre;

// While one thread tells, another one copies.
TEST(RunProgress, NeverRunsBackwards) {
  std::atomic<bool> stop{false};
  std::vector<int> told;
  std::function<void()> meanwhile;
  RunProgress progress(stop, [&](const BRFeatMsg& answer) {
    // Another thread calls Copied() during the first answer and is awaited here, so a lock held
    // around the answer would hang the test. Emptying the variable first keeps the nested answer
    // from starting another thread.
    if (const auto once = std::exchange(meanwhile, nullptr)) std::thread(once).join();
    told.push_back(answer.progress);
  });
  progress.Expect(1, 100);
  meanwhile = [&] { progress.Copied(2); };
  progress.Copied(1);
  EXPECT_THAT(told, ElementsAre(1, 2, 3));
}
