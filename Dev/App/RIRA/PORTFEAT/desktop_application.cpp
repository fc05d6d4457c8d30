#include "Dev/App/RIRA/PORTFEAT/desktop_application.h"

#include "Dev/CPL/system.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "mac/process.h"

namespace {

constexpr wchar_t kModule[] = L"PORTFEAT";

}  // namespace

bool IsRunningTalUI(const ICPLManager& platform) {
  const auto system = Make<ICPLSystem>(platform);
  if (system) return system->CheckIsProcessRunning(L"OrvendaTalveron");
  TP_LOG(kModule, Failure, "CPL Manager failed to create ICPLSystem instance");
  return false;
}

void StartTalUI(const std::string& argument) {
  using System = OSAL::SystemUtilsImplMac;
  const auto program =
      System::MakeNativePath(System::GetCurrentExeDir() + L"/../MacOS/OrvendaTalveron");
  mac::NSTask application;
  application.launchPath = program.lexically_normal().string();
  application.arguments = {argument};
  application.captureOutput = false;  // it outlives us
  if (!application.launch()) TP_LOG(kModule, Failure, "Failed to execute process");
}
