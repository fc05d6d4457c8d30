// Where the product keeps the files that belong to one user.

#pragma once

#include "Dev/Foun/host.h"

// In the user's application-support folder. It may not exist yet.
inline ghc::filesystem::path UserDataFolder() {
  using Host = OSAL::SystemUtilsImplMac;
  return Host::MakeNativePath(Host::GetCommonAppStorageDir() + L"/Orvenda/Orvenda Talveron");
}
