// Who downloads at the moment, so that a download can be stopped where it runs: a rescan may have
// replaced the version manager since it began.

#pragma once

#include <list>
#include <memory>
#include <mutex>

class IVM;

class Downloads {
 public:
  // For as long as an update or a request runs that may download through this version manager,
  // which may be null. At its end the next download may be tried again.
  class Scope {
   public:
    Scope(Downloads& downloads, std::shared_ptr<IVM> versions);
    ~Scope();
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    Downloads& downloads_;
    std::list<std::shared_ptr<IVM>>::iterator entry_;
  };

  // What is downloaded now won't be tried again. Ends no program.
  void GiveUp();

 private:
  std::mutex mutex_;
  std::list<std::shared_ptr<IVM>> running_;
};
