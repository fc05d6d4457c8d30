#include "outside/featmodules/claims.h"

#include <algorithm>

#include "Dev/Foun/boundary.h"
#include "mac/clock.h"

Held Claims::All() {
  return InTime([this] { return std::make_shared<AllDrivesClaim>(*drives_); });
}

Held Claims::One(unsigned drive) {
  return InTime([this, drive]() -> Held {
    auto claim = std::make_shared<DriveClaim>(*drives_, drive);
    return *claim ? claim : nullptr;
  });
}

Held Claims::InTime(std::function<Held()> claim) {
  std::list<Attempt> own(1);
  Attempt& attempt = own.front();
  attempt.thread = std::thread([this, &attempt, claim = std::move(claim)] {
    Held held = AtBoundary(L"FEATMODULES", "InTime", Held(), claim);
    std::unique_lock lock(mutex_);
    if (attempt.givenUp) {
      // Nobody wants it any more. It is given back before End may see that this has ended.
      lock.unlock();
      held.reset();
      lock.lock();
    }
    attempt.held = std::move(held);
    attempt.ended = true;
    ended_.notify_all();
  });

  std::unique_lock lock(mutex_);
  if (!mac::AwaitOther(ended_, lock, std::chrono::seconds(60), [&] { return attempt.ended; })) {
    attempt.givenUp = true;
    late_.splice(late_.end(), own);
    TP_LOG(L"FEATMODULES", Failure, L"Drives are still in use");
    return nullptr;
  }
  lock.unlock();
  attempt.thread.join();
  return std::move(attempt.held);
}

bool Claims::End() {
  std::unique_lock lock(mutex_);
  const auto ended = [](const Attempt& attempt) { return attempt.ended; };
  if (!mac::AwaitOther(ended_, lock, std::chrono::seconds(2),
                       [&] { return std::all_of(late_.begin(), late_.end(), ended); })) {
    return false;
  }
  lock.unlock();
  for (Attempt& attempt : late_) attempt.thread.join();
  return true;
}
