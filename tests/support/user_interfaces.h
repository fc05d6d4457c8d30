// The two user interfaces, as programs of the product.

#pragma once

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/host.h"
#include "mac/message_port.h"
#include "tests/support/programs.h"

// By its path beside the libraries.
inline std::string ProductFile(const std::string& path) {
  const ghc::filesystem::path libraries = OSAL::SystemUtilsImplMac::GetCurrentExeDir();
  return (libraries / path).lexically_normal().string();
}

// Without a request it shows the drives.
inline Ended TalCLI(const std::string& request = "") {
  return Started(ProductFile("Tools/TalCLI/bin/TalCLI"),
                 request.empty() ? std::vector<std::string>() : std::vector{request});
}

// Returns when it has its port.
inline mac::NSTask DesktopApplication(const std::vector<std::string>& arguments = {}) {
  mac::NSTask task;
  task.launchPath = ProductFile("../MacOS/OrvendaTalveron");
  task.arguments = arguments;
  EXPECT_TRUE(task.launch()) << task.launchError();
  while (task.isRunning() && !mac::CFMessagePortCreateRemote("TalUI")) std::this_thread::yield();
  return task;
}
