#include "mac/run_loop.h"

#include <fcntl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <condition_variable>
#include <csignal>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "mac/machine/log.h"

namespace mac {

// A source keeps its own work; the loop only keeps the order in which sources have some.
class CFRunLoop {
 public:
  std::mutex mutex;
  std::condition_variable changed;
  std::vector<CFRunLoopSourceRef> sources;
  std::deque<std::weak_ptr<CFRunLoopSource>> order;
  bool stopped = false;
};

class CFRunLoopSource {
 public:
  ~CFRunLoopSource() {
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
    if (source.work.empty()) return;
    work = std::move(source.work.front());
    source.work.pop_front();
    source.runner = std::this_thread::get_id();
  }
  try {
    work();
  } catch (const std::exception& error) {
    machine::Log(std::string("a callback failed: ") + error.what());
  } catch (...) {
    machine::Log("a callback failed");
  }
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
    source = nullptr;
    lock.lock();
  }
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
  Enqueue(*loop, source, source->work.size());
}

void CFRunLoopSourceInvalidate(const CFRunLoopSourceRef& source) {
  if (!source) return;
  std::deque<std::function<void()>> dropped;
  std::function<void()> atEnd;
  CFRunLoopRef loop;
  {
    std::unique_lock lock(source->mutex);
    source->valid = false;
    dropped.swap(source->work);
    atEnd = std::exchange(source->atEnd, nullptr);
    loop = source->loop.lock();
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

// --- Signals -------------------------------------------------------------------------------------

namespace {

int signalPipe[2];
pid_t signalOwner = 0;

// Which source wants which signal. The signal's own context only writes its number to a pipe.
class Signals {
 public:
  Signals() {
    if (pipe2(signalPipe, O_CLOEXEC) != 0) return;
    signalOwner = getpid();
    std::thread([this] { Serve(); }).detach();
  }

  void Want(int signal, const CFRunLoopSourceRef& source, std::function<void()> handler) {
    {
      std::lock_guard lock(mutex_);
      wanted_.push_back({signal, source, std::make_shared<Handler>(std::move(handler))});
    }
    struct sigaction action {};
    action.sa_handler = Note;
    action.sa_flags = SA_RESTART;
    sigfillset(&action.sa_mask);
    sigaction(signal, &action, nullptr);
  }

  void Forget(int signal, const CFRunLoopSource* source) {
    std::lock_guard lock(mutex_);
    wanted_.erase(std::remove_if(wanted_.begin(), wanted_.end(),
                                 [&](const Wanted& wanted) {
                                   return wanted.signal == signal && wanted.address == source;
                                 }),
                  wanted_.end());
    bool other = std::any_of(wanted_.begin(), wanted_.end(),
                             [&](const Wanted& wanted) { return wanted.signal == signal; });
    if (!other) ::signal(signal, SIG_DFL);
  }

 private:
  struct Handler {
    explicit Handler(std::function<void()> run) : run(std::move(run)) {}
    std::function<void()> run;
    std::atomic<bool> waiting{false};  // handed over and not yet begun: a burst is one call
  };
  struct Wanted {
    Wanted(int signal, const CFRunLoopSourceRef& source, std::shared_ptr<Handler> handler)
        : signal(signal), address(source.get()), source(source), handler(std::move(handler)) {}
    int signal;
    const CFRunLoopSource* address;
    std::weak_ptr<CFRunLoopSource> source;
    std::shared_ptr<Handler> handler;
  };

  static void Note(int signal) {
    if (getpid() != signalOwner) {  // a forked child that has not started its program yet
      ::signal(signal, SIG_DFL);
      raise(signal);
      return;
    }
    int error = errno;
    auto number = static_cast<unsigned char>(signal);
    [[maybe_unused]] ssize_t written = write(signalPipe[1], &number, 1);
    errno = error;
  }

  void Serve() {
    unsigned char signal;
    for (;;) {
      ssize_t length = read(signalPipe[0], &signal, 1);
      if (length < 0 && errno == EINTR) continue;
      if (length != 1) return;
      std::vector<Wanted> wanted;
      {
        std::lock_guard lock(mutex_);
        wanted = wanted_;
      }
      for (const Wanted& one : wanted) {
        if (one.signal == signal) Perform(one);
      }
    }
  }

  static void Perform(const Wanted& wanted) {
    if (wanted.handler->waiting.exchange(true)) return;
    CFRunLoopSourcePerform(wanted.source.lock(), [handler = wanted.handler] {
      handler->waiting = false;
      handler->run();
    });
  }

  std::mutex mutex_;
  std::vector<Wanted> wanted_;
};

Signals& TheSignals() {
  static auto& signals = *new Signals;
  return signals;
}

}  // namespace

CFRunLoopSourceRef SignalSource(int signal, std::function<void()> handler) {
  CFRunLoopSourceRef source = CFRunLoopSourceCreate();
  source->atEnd = [signal, address = source.get()] { TheSignals().Forget(signal, address); };
  TheSignals().Want(signal, source, std::move(handler));
  return source;
}

}  // namespace mac
