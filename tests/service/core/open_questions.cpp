#include "Dev/App/TalveronSVC/open_questions.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <thread>

// The service, which would note the answer, may have ended.
TEST(OpenQuestions, NobodyHearsALateAnswer) {
  for (const bool isLate : {false, true}) {
    std::promise<void> answer;
    std::atomic<int> heard = 0;
    const auto asked = std::make_shared<std::shared_future<void>>(answer.get_future());
    OpenQuestions questions;
    questions.Ask([asked] { return asked->wait(), true; }, [&](bool yes) { heard += yes; });
    if (isLate) questions.End();
    answer.set_value();
    while (asked.use_count() > 1) std::this_thread::yield();
    EXPECT_EQ(heard, !isLate);
  }
}
