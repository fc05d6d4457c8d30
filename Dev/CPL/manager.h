// The platform layer: disks, volumes, partitions and processes of the host. Its one manager makes
// the objects that do the work:
//
//   const auto disk = Make<ICPLDisk>(*manager);
//
// Manager and objects hold no data: any thread may use them, and an object outlives the manager.

#pragma once

#include "Dev/Foun/release.h"

inline constexpr char kCPLSystem[] = "{8f48da21-249e-448d-b09a-a327e14ebdde}";       // ICPLSystem
inline constexpr char kCPLPSSDAppMgmt[] = "{da89686e-4f03-4dc6-b495-68eaa0894724}";  // monitors
inline constexpr char kCPLDisk[] = "{617a4388-489a-476b-b95e-51558025849a}";         // ICPLDisk

class ICPLManager {
 public:
  virtual ~ICPLManager() = default;
  virtual void Release() = 0;

  // Stores a new object of the class that `id` names exactly, and returns 1; it belongs to the
  // caller, who ends it with its Release. 2 for any other id; `object` then stays as it was.
  // Keeps `errno`, so that a copy error can still be asked for afterwards.
  virtual int CreateOSALObj(void** object, const char* id) const = 0;
};

// An object of this interface.
template <class Interface>
Owned<Interface> Make(const ICPLManager& manager) {
  void* object = nullptr;
  if (manager.CreateOSALObj(&object, Interface::kInterface) != 1) return nullptr;
  return Owned<Interface>(static_cast<Interface*>(object));
}

// The export of the library with the load name HOSTOPS. Never null.
extern "C" ICPLManager* CreateNew_CPL_Manager();
using CreatePlatformManagerFunction = ICPLManager* (*)();
