// loginlauncher: starts the desktop application out of sight, a while after the login, and ends
// with it. Prints nothing; the exit status is 0 when the application ended well, else 255.

#include "Dev/Foun/logger.h"
#include "mac/process.h"

namespace {

constexpr wchar_t kModule[] = L"STARTUP";
constexpr int kFailed = -1;

// The host has enough to do right after a login.
constexpr char kWait[] = R"(do shell script "/bin/sleep 20")";
constexpr char kLaunch[] =
    R"(do shell script "\"$HOME\"/Library/'Application Support'/Orvenda/'Orvenda Talveron'/)"
    R"(OrvendaTalveron.app/contents/MacOS/OrvendaTalveron /AUTOHIDE")";

int startTalveronCommand() {
  if (!mac::NSAppleScript(kWait).executeAndReturnError()) {
    TP_LOG(kModule, Failure, L"Sleep command failed");
    return kFailed;
  }
  if (!mac::NSAppleScript(kLaunch).executeAndReturnError()) {
    TP_LOG(kModule, Failure, L"Launching Orvenda Talveron failed");
    return kFailed;
  }
  return 0;
}

}  // namespace

int main() { return startTalveronCommand(); }
