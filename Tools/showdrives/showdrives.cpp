// Prints one line for each drive that the storage-interface manager finds: interface type, disk
// number, device path.

#include <signal.h>

#include <cstdio>
#include <exception>

#include "Dev/ZOR/ZORCommon/manager.h"
#include "mac/control/control.h"
#include "mac/process.h"

namespace {

// Portable drives and cards are looked for only while the desktop application runs. Where there is
// none, a process of its name stands in for it.
class DesktopApplication {
 public:
  DesktopApplication() {
    if (mac::FindProgram("OrvendaTalveron")) return;
    standIn_ = mac::control::AddProcess(
        mac::NSUserName(), "/Applications/OrvendaTalveron.app/Contents/MacOS/OrvendaTalveron");
  }
  ~DesktopApplication() {
    if (standIn_ != 0) kill(standIn_, SIGTERM);
  }
  DesktopApplication(const DesktopApplication&) = delete;
  DesktopApplication& operator=(const DesktopApplication&) = delete;

 private:
  pid_t standIn_ = 0;
};

bool ShowDrives() {
  const DesktopApplication desktop;
  const Owned<ISILManager> manager(CreateNew_ZOR_Manager());
  ISILDevIndexList* found = nullptr;
  if (manager->Init() != ZOR_OK || manager->Scan(&found) != ZOR_OK) return false;

  const Owned<ISILDevIndexList> drives(found);
  const ISILDevIndex* drive = nullptr;
  for (unsigned i = 0; drives->GetDevIndex(&drive, i) == ZOR_OK; ++i) {
    std::printf("type %d  disk %-3u %s\n", drive->IntfType(), drive->PhyDrvNo(), drive->DevPath());
  }
  return true;
}

}  // namespace

int main() try {
  if (ShowDrives()) return 0;
  std::fputs("The drives cannot be listed.\n", stderr);
  return 1;
} catch (const std::exception& e) {
  std::fprintf(stderr, "%s\n", e.what());
  return 1;
}
