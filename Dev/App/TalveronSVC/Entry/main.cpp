// The service's process: one for each user, until SIGUSR1 or SIGTERM ends it. Its status is 0, or
// -1 when it must not run.

#include <signal.h>

#include "Dev/App/TalveronSVC/Entry/monitor.h"

int main() {
  // A peer that has gone is an error of the write, not the service's end.
  signal(SIGPIPE, SIG_IGN);
  TalSVCInterface service(std::make_unique<TalSVCMonitorMac>());
  const bool done =
      service.Init() == 1 && service.RegisterDevNotification() == 1 && service.Run() == 1;
  return done ? 0 : -1;
}
