/*
 * Runs callbacks one by one on the thread of their source's run loop. CFRunLoopSourcePerform puts
 * a callback into the source's queue and one entry into the loop's order; CFRunLoopRun takes the
 * entries in turn and runs one callback for each. Where both locks are held, the source's is taken
 * first and the loop's second; keep that order, or threads can block each other.
 */
#include "mac/run_loop.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "mac/machine/log.h"
#include "mac/machine/source.h"

namespace mac {

// A source keeps its own work; the loop only keeps the order in which sources have some.
class CFRunLoop {
 public:
  std::mutex mutex;
  std::condition_variable changed;
  std::vector<CFRunLoopSourceRef> sources;
  // Weak, so a waiting entry does not keep its source alive; the loop skips entries whose source
  // has gone.
  std::deque<std::weak_ptr<CFRunLoopSource>> order;
  bool stopped = false;
};

class CFRunLoopSource {
 public:
  ~CFRunLoopSource() {
    // Invalidating takes `atEnd` out, so it does not run a second time here.
    if (atEnd) atEnd();
  }

  std::mutex mutex;
  std::condition_variable idle;
  std::weak_ptr<CFRunLoop> loop;
  std::deque<std::function<void()>> work;
  std::thread::id runner;  // the thread on which its work runs now
  bool valid = true;
  std::function<void()> atEnd;
};

namespace {

void Enqueue(CFRunLoop& loop, const CFRunLoopSourceRef& source, std::size_t times) {
  std::lock_guard lock(loop.mutex);
  loop.order.insert(loop.order.end(), times, source);
  loop.changed.notify_one();
}

void RunOne(CFRunLoopSource& source) {
  std::function<void()> work;
  {
    std::lock_guard lock(source.mutex);
    // Invalidating empties the queue but leaves entries in the loop's order, so finding nothing is
    // normal.
    if (source.work.empty()) return;
    work = std::move(source.work.front());
    source.work.pop_front();
    source.runner = std::this_thread::get_id();
  }
  try {
    // No lock is held, so the callback may add work to its source or invalidate it.
    work();
  } catch (const std::exception& error) {
    machine::Log(std::string("a callback failed: ") + error.what());
  } catch (...) {
    machine::Log("a callback failed");
  }
  // What the callback holds is released before `runner` is cleared, so it is gone when a waiting
  // invalidation returns.
  work = nullptr;
  std::lock_guard lock(source.mutex);
  source.runner = {};
  source.idle.notify_all();
}

}  // namespace

CFRunLoopRef CFRunLoopGetMain() {
  static auto& loop = *new CFRunLoopRef(std::make_shared<CFRunLoop>());
  return loop;
}

CFRunLoopRef CFRunLoopGetCurrent() {
  // On Linux the main thread's id equals the process id.
  if (syscall(SYS_gettid) == getpid()) return CFRunLoopGetMain();
  thread_local CFRunLoopRef loop = std::make_shared<CFRunLoop>();
  return loop;
}

void CFRunLoopRun() {
  CFRunLoopRef loop = CFRunLoopGetCurrent();
  std::unique_lock lock(loop->mutex);
  for (;;) {
    loop->changed.wait(lock, [&] { return loop->stopped || !loop->order.empty(); });
    if (loop->stopped) break;
    CFRunLoopSourceRef source = loop->order.front().lock();
    loop->order.pop_front();
    lock.unlock();
    if (source) RunOne(*source);
    // This may be the last reference, and the destructor then calls `atEnd`, which must not happen
    // under the loop's lock.
    source = nullptr;
    lock.lock();
  }
  // Reset on leaving, not on entering: a stop that comes before the run still ends it.
  loop->stopped = false;
}

void CFRunLoopStop(const CFRunLoopRef& loop) {
  if (!loop) return;
  std::lock_guard lock(loop->mutex);
  loop->stopped = true;
  loop->changed.notify_one();
}

void CFRunLoopAddSource(const CFRunLoopRef& loop, const CFRunLoopSourceRef& source) {
  if (!loop || !source) return;
  {
    std::lock_guard lock(loop->mutex);
    loop->sources.push_back(source);
  }
  std::lock_guard lock(source->mutex);
  source->loop = loop;
  // Work may have come before the source had a loop: three waiting callbacks get three entries.
  Enqueue(*loop, source, source->work.size());
}

void CFRunLoopSourceInvalidate(const CFRunLoopSourceRef& source) {
  if (!source) return;
  // Declared outside the block, so the dropped callbacks are destroyed after the lock is released.
  std::deque<std::function<void()>> dropped;
  std::function<void()> atEnd;
  CFRunLoopRef loop;
  {
    std::unique_lock lock(source->mutex);
    source->valid = false;
    dropped.swap(source->work);
    atEnd = std::exchange(source->atEnd, nullptr);
    loop = source->loop.lock();
    // A callback that invalidates its own source would otherwise wait for itself to finish.
    if (source->runner != std::this_thread::get_id()) {
      source->idle.wait(lock, [&] { return source->runner == std::thread::id(); });
    }
  }
  if (atEnd) atEnd();
  if (!loop) return;
  std::lock_guard lock(loop->mutex);
  auto& sources = loop->sources;
  sources.erase(std::remove(sources.begin(), sources.end(), source), sources.end());
}

CFRunLoopSourceRef CFRunLoopSourceCreate() { return std::make_shared<CFRunLoopSource>(); }

void CFRunLoopSourcePerform(const CFRunLoopSourceRef& source, std::function<void()> work) {
  if (!source) return;
  std::lock_guard lock(source->mutex);
  if (!source->valid) return;
  source->work.push_back(std::move(work));
  if (CFRunLoopRef loop = source->loop.lock()) Enqueue(*loop, source, 1);
}

void AtEndOf(const CFRunLoopSourceRef& source, std::function<void()> work) {
  std::lock_guard lock(source->mutex);
  source->atEnd = std::move(work);
}

}  // namespace mac
