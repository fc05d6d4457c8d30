// Questions that may never be answered, since a person or a program that hangs stands behind them.
// Each has a thread that nobody ends.

#pragma once

#include <functional>
#include <memory>
#include <mutex>

class OpenQuestions {
 public:
  ~OpenQuestions() { End(); }

  // Returns at once. `ask` uses nothing that ends before the process. `answered` gets its result,
  // or false when it couldn't be asked; it only notes that, and runs no more once `End` has
  // returned.
  void Ask(std::function<bool()> ask, std::function<void(bool)> answered);
  void End();

 private:
  struct Listener {
    std::mutex mutex;
    bool isThere = true;
  };
  const std::shared_ptr<Listener> listener_ = std::make_shared<Listener>();
};
