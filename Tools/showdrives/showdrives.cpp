// Prints each drive that the storage-interface manager finds: interface type, disk number and
// device path, then what the drive says of itself.

#include <signal.h>

#include <cstdio>
#include <exception>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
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

// An object that has asked the drive; null when nobody can or the drive doesn't answer.
template <class Interface>
Owned<Interface> Asked(const ISILManager& manager, const ISILDevIndex& drive) {
  auto object = Make<Interface>(manager, drive);
  if (object && object->Execute() != DEV_OK) return nullptr;
  return object;
}

void ShowIdentity(ISILDevInfo& info) {
  const auto text = [](const char* given) { return given ? given : "-"; };
  constexpr double kGigabyte = 1e9;
  std::printf("  %s, serial %s, firmware %s, %.1f GB", text(info.GetMN()), text(info.GetSN()),
              text(info.GetFR()),
              static_cast<double>(info.GetMaxLba()) * static_cast<double>(info.GetSectorSize()) /
                  kGigabyte);
}

void ShowHealth(ISILDevSMARTInfo& smart) {
  constexpr unsigned short kUnknown = 0xFFFF;
  constexpr const char* kStates[] = {"not evaluated", "critical", "fair", "good"};
  if (smart.GetTemperatureCelsius() != kUnknown) {
    std::printf(", %d Celsius", smart.GetTemperatureCelsius());
  }
  std::printf(", health %s", kStates[smart.GetHealthStatus()]);
}

bool ShowDrives() {
  const DesktopApplication desktop;
  // The drivers of portable drives talk to the service alone.
  mac::control::SetIdentity(product::kSigningTeam, product::kServiceIdentifier);
  const Owned<ISILManager> manager(CreateNew_ZOR_Manager());
  ISILDevIndexList* found = nullptr;
  if (manager->Init() != ZOR_OK || manager->Scan(&found) != ZOR_OK) return false;

  const Owned<ISILDevIndexList> drives(found);
  const ISILDevIndex* drive = nullptr;
  for (unsigned i = 0; drives->GetDevIndex(&drive, i) == ZOR_OK; ++i) {
    std::printf("type %d  disk %-3u %s\n", drive->IntfType(), drive->PhyDrvNo(), drive->DevPath());
    const auto info = Asked<ISILDevInfo>(*manager, *drive);
    if (!info) continue;
    ShowIdentity(*info);
    const auto smart = Asked<ISILDevSMARTInfo>(*manager, *drive);
    if (smart) ShowHealth(*smart);
    std::printf("\n");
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
