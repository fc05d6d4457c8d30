// Signals as work of a run loop.
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <mutex>
#include <thread>
#include <vector>

#include "mac/machine/source.h"

namespace mac {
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
  AtEndOf(source, [signal, address = source.get()] { TheSignals().Forget(signal, address); });
  TheSignals().Want(signal, source, std::move(handler));
  return source;
}

}  // namespace mac
