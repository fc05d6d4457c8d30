/*
 * Checks that the jobs given to RunTogether overlap in time, and that one which throws stops
 * neither the others nor the caller.
 */
#include "Dev/Foun/together.h"

#include <gtest/gtest.h>

#include <future>
#include <stdexcept>

TEST(RunTogether, JobsRunSideBySideAndFailAlone) {
  std::promise<void> met;
  bool last = false;
  // The first job waits for the third, so jobs run one after another would never end.
  RunTogether(L"TEST", {
                           [&] { met.get_future().wait(); },
                           [] { throw std::runtime_error("x"); },
                           [&] { met.set_value(); },
                           [&] { last = true; },
                       });
  EXPECT_TRUE(last);
}
