// The platform layer's objects, made as its users make them.

#pragma once

#include "Dev/CPL/disk.h"
#include "Dev/CPL/manager.h"
#include "Dev/CPL/monitors.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/release.h"

// The manager is a temporary that is released at the end of the statement, so the object it made
// has to live on without it.
template <class Interface>
Owned<Interface> PlatformObject() {
  return Make<Interface>(*Owned<ICPLManager>(CreateNew_CPL_Manager()));
}

inline Owned<ICPLDisk> DiskObject() { return PlatformObject<ICPLDisk>(); }
inline Owned<ICPLSystem> SystemObject() { return PlatformObject<ICPLSystem>(); }
inline Owned<ICPLPSSDAppMgmt> MonitorsObject() { return PlatformObject<ICPLPSSDAppMgmt>(); }
