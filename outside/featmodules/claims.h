// Claims of drives that aren't waited for without end: a plug-in that hangs may hold its drive for
// ever, and that must stop neither a scan nor the end.

#pragma once

#include <condition_variable>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <thread>

#include "Dev/BL/DRIVEINFO/claims.h"

// Holds its drives until it goes; empty when they could not be had.
using Held = std::shared_ptr<void>;

class Claims {
 public:
  explicit Claims(const Owned<IDIM>& drives) : drives_(drives) {}

  // Both wait for at most 60 s.
  Held All();
  Held One(unsigned drive);

  // True: nobody waits any more, and the disk information manager may go.
  bool End();

 private:
  struct Attempt {
    Held held;
    bool ended = false, givenUp = false;
    std::thread thread;
  };

  Held InTime(std::function<Held()> claim);

  const Owned<IDIM>& drives_;
  std::mutex mutex_;
  std::condition_variable ended_;
  std::list<Attempt> late_;  // given up, but still waiting
};
