// The platform layer: disks, volumes, partitions and processes of the host. Its one manager makes
// the objects that do the work:
//
//   auto disk = HandedOut<ICPLDisk>([&](ICPLDisk** out) {
//     return manager->CreateOSALObj(reinterpret_cast<void**>(out), kCPLDisk);
//   });
//
// Manager and objects hold no data: any thread may use them, and an object outlives the manager.

#pragma once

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

// The export of the library with the load name HOSTOPS. Never null.
extern "C" ICPLManager* CreateNew_CPL_Manager();
using CreatePlatformManagerFunction = ICPLManager* (*)();
