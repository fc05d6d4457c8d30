// What the host's own tools and servers are asked for.

#include <algorithm>
#include <sstream>

#include "Dev/Foun/disk_questions.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/program_output.h"
#include "mac/network.h"
#include "mac/process.h"

namespace OSAL {
namespace {

constexpr char kHostUuid[] =
    "system_profiler SPHardwareDataType | grep \"Hardware UUID\" | cut -d ':' -f 2- | "
    "awk '{print $1}' | tr -d '\\n'";

std::string runCommand(const std::string& command) {
  return mac::ShellOutput(command).value_or("");
}

std::string Without(std::string text, char character) {
  text.erase(std::remove(text.begin(), text.end(), character), text.end());
  return text;
}

// The first word below the heading. Further lines are the rest of a volume's name.
std::string MountedDevice(const std::string& dfOutput) {
  const std::vector<std::string> lines = tp_strutils::Split(dfOutput, '\n');
  std::string device;
  if (lines.size() > 1) std::istringstream(lines[1]) >> device;
  return device;
}

}  // namespace

std::string SystemUtilsImplMac::GetOSName() {
  const std::string name = runCommand("sw_vers -productName") + " " +
                           Without(runCommand(std::string("awk ") + kReleaseNameArguments), '\\') +
                           " " + runCommand("sw_vers -productVersion");
  return Without(name, '\n');
}

std::string SystemUtilsImplMac::GetOSAppThemeMode() {
  const auto style = mac::ShellOutput("defaults read -g AppleInterfaceStyle");
  if (!style) return "";
  return style->find("Dark") != std::string::npos ? "Dark" : "Light";
}

void SystemUtilsImplMac::GetHostUUID(std::wstring& out) {
  out = tp_strutils::UTF8ToWide(runCommand(kHostUuid));
}

void SystemUtilsImplMac::GetDiskIdentifier(std::string& out, const std::string& path) {
  out.clear();
  const auto mounted = ProgramOutput("/bin/df", {"--", path}, "df " + path);
  const std::string device = MountedDevice(mounted.value_or(""));
  if (!device.empty()) out = DiskInfo(device)["DeviceIdentifier"].asString();
}

uint32_t SystemUtilsImplMac::GetRemoteFileSize(const std::wstring& url) {
  constexpr std::chrono::seconds kLimit{10};  // it only tells how far a download is
  return static_cast<uint32_t>(
      mac::expectedContentLength(tp_strutils::WideToUTF8(url), kLimit).value_or(0));
}

}  // namespace OSAL
