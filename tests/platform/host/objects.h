// The platform layer's objects, made as its users make them.

#pragma once

#include "Dev/CPL/disk.h"
#include "Dev/CPL/manager.h"
#include "Dev/CPL/monitors.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/release.h"

template <class Interface>
Owned<Interface> PlatformObject(const char* id) {
  const Owned<ICPLManager> manager(CreateNew_CPL_Manager());
  return HandedOut<Interface>([&](Interface** object) {
    return manager->CreateOSALObj(reinterpret_cast<void**>(object), id);
  });
}

inline Owned<ICPLDisk> DiskObject() { return PlatformObject<ICPLDisk>(kCPLDisk); }
inline Owned<ICPLSystem> SystemObject() { return PlatformObject<ICPLSystem>(kCPLSystem); }
inline Owned<ICPLPSSDAppMgmt> MonitorsObject() {
  return PlatformObject<ICPLPSSDAppMgmt>(kCPLPSSDAppMgmt);
}
