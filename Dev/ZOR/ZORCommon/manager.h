// The storage-interface manager: lists the machine's drives and makes the objects that talk to
// them.
//
//   Owned<ISILManager> manager(CreateNew_ZOR_Manager());
//   manager->Init(); manager->Scan(&list);
//   const auto info = Make<ISILDevInfo>(*manager, index);

#pragma once

#include "Dev/Foun/release.h"
#include "Dev/ZOR/ZORCommon/device_index.h"
#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/results.h"

// The drives that a scan found, in the order of their arrival. Read it after the scan, from any
// thread.
class ISILDevIndexList {
 public:
  virtual ~ISILDevIndexList() = default;
  virtual void Release() = 0;
  virtual unsigned GetCount() const = 0;
  // Stores the entry, which stays the list's. 4 when there is no such entry.
  virtual eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const = 0;

  // Only the service's own list can do these two: it knows its drives for longer than a scan.
  //
  // Waits until the drive, which was made to leave the bus, is back in its place and its record is
  // read anew. Takes no claim. 1; 4 when it isn't back within 20 s; any other list says 2 at once.
  virtual eZOR_Err AwaitReturn(unsigned /*position*/) const { return ZOR_FAILED; }
  // Whether the drive's disk still has the registry entry under which it was listed. Any other list
  // says yes.
  virtual bool IsThere(unsigned /*position*/) const { return true; }
};

// `Init` and `UnloadAll` run alone; everything else may run from several threads.
class ISILManager {
 public:
  virtual ~ISILManager() = default;
  virtual void Release() = 0;
  virtual eZOR_Err Init() = 0;  // loads the plug-ins; required once before anything else

  // Releases this manager's plug-ins. 2 when one of them stays in the process, since others use it.
  virtual eZOR_Err UnloadAll() = 0;

  // A list that comes back belongs to the caller, also when it is empty.
  virtual eZOR_Err Scan(ISILDevIndexList** list) = 0;
  virtual eZOR_Err ScanWithPath(ISILDevIndexList** list, const char* path) = 0;
  virtual eZOR_Err ScanCardReaders(ISILDevIndexList** list) = 0;

  // An object of the interface that `guid` names (interface_ids.h); it belongs to the caller and
  // must be released before the manager. Test both the result and the object, or call `Make`.
  virtual eZOR_Err CreateObj(void** object, const ISILDevIndex* index, const char* guid) const = 0;
};

// An object of this interface for this drive; null when nobody serves the request.
template <class Interface>
Owned<Interface> Make(const ISILManager& manager, const ISILDevIndex& drive) {
  void* object = nullptr;
  const eZOR_Err result = manager.CreateObj(&object, &drive, Interface::kInterface);
  Owned<Interface> owned(static_cast<Interface*>(object));
  if (result != ZOR_OK) return nullptr;
  return owned;
}

extern "C" ISILManager* CreateNew_ZOR_Manager();
using CreateManagerFunction = ISILManager* (*)();
