// Who downloads at the moment, so that a download can be stopped where it runs: a rescan may have
// replaced the version manager since it began.

#pragma once

#include <list>
#include <memory>
#include <mutex>
#include <utility>

#include "Dev/BL/VERMGR/update_messages.h"

class IVM;

class Downloads {
  using Running = std::pair<std::shared_ptr<IVM>, GivenUp>;

 public:
  // For as long as an update or a request runs that may make such a download through this version
  // manager, which may be null. At its end the next one may be tried again.
  class Scope {
   public:
    Scope(Downloads& downloads, std::shared_ptr<IVM> versions, GivenUp download);
    ~Scope();
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    Downloads& downloads_;
    std::list<Running>::iterator entry_;
  };

  // Such a download that runs now won't be tried again. Ends no program.
  void GiveUp(GivenUp download);

 private:
  std::mutex mutex_;
  std::list<Running> running_;
};
