// uninstallreport: sends the uninstall report that the service has left. Prints nothing; the exit
// status is 0 when the report was sent, else 255.

#include "Dev/BL/TELEMETRY/engine.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/loaded_library.h"

namespace {

bool SendFIT() {
  // The server's certificate is checked against lists that have to be fetched.
  const auto platform =
      LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
  const auto engine = LoadObject<int (*)(FIT**)>("TELEMETRY", "GetNewFIT");
  if (!engine) return false;
  engine->SetHOSTOPS(platform.get());
  return engine->SendUnistallFITData() == 1;
}

}  // namespace

int main() { return AtBoundary(L"TELEMETRY", "SendFIT", false, SendFIT) ? 0 : -1; }
