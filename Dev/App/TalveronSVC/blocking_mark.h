// The mark by which a user interface says that the service must not end now. The UI manager keeps
// it; here stands whose it is, since it goes with that interface. Any thread may call.

#pragma once

#include <mutex>
#include <string>

class IUIManager;

class BlockingMark {
 public:
  bool Set(IUIManager& uiManager, const std::string& port);  // false: somebody has set it
  bool Clear(IUIManager& uiManager);                         // false: nobody had
  void Left(IUIManager& uiManager, const std::string& port);

 private:
  std::mutex mutex_;
  std::string owner_;
};
