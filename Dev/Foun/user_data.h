// Where the product keeps the files that belong to one user, and itself.

#pragma once

#include <string>

#include "Dev/Foun/host.h"

// In the user's application-support folder. It may not exist yet.
inline ghc::filesystem::path UserDataFolder() {
  using Host = OSAL::SystemUtilsImplMac;
  return Host::MakeNativePath(Host::GetCommonAppStorageDir() + L"/Orvenda/Orvenda Talveron");
}

// The installed application, the system's or that of any user, and whether a program belongs to
// one.
inline constexpr char kInstalledApplication[] =
    "/Library/Application Support/Orvenda/Orvenda Talveron/OrvendaTalveron.app";
inline bool IsInstalled(const std::string& program) {
  return program.find(kInstalledApplication + std::string("/")) != std::string::npos;
}
