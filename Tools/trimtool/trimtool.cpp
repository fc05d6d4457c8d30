// trimtool enable|disable: switches the system's TRIM setting, once an administrator has agreed.
// Prints nothing; the exit status is 0 when the setting was switched, else 255.

#include <string>

#include "Dev/Foun/logger.h"
#include "mac/process.h"

namespace {

constexpr wchar_t kModule[] = L"TRIM";
constexpr int kFailed = -1;

int trimCommand(bool enable) {
  const std::string word = enable ? "enable" : "disable", title = enable ? "Enable" : "Disable";
  // The system's own switch asks twice whether it is meant.
  const std::string script = R"(do shell script "printf \"y\ny\n\" | trimforce )" + word +
                             R"(" with prompt ")" + title +
                             R"( TRIM Feature" with administrator privileges)";
  if (mac::NSAppleScript(script).executeAndReturnError()) return 0;
  TP_LOG(kModule, Failure, L"TRIM command failed or cancelled");
  return kFailed;
}

}  // namespace

int main(int count, char** arguments) {
  const std::string word = count == 2 ? arguments[1] : "";
  if (word == "enable" || word == "disable") return trimCommand(word == "enable");
  TP_LOG(kModule, Failure, L"Invalid TRIM argument");
  return kFailed;
}
