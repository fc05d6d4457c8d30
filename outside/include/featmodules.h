// The feature module manager, which the maker ships beside the system. It owns the feature
// plug-ins, the storage layer, the disk information manager and the system information manager.
//
//   const auto modules = HandedOut<FEATMODULES>(GetNewFEATMODULES);
//   modules->Init(platform, &scanLock);
//   modules->LoadZOR();
//   modules->ScanDevices(true);
//   modules->LoadModule(14, "PORTFEAT");
//   modules->SendP2FMessage("{3E0CE986-B0CD-4455-873A-DCF50CA7D99D}", command);
//
// There is one in a process. Any thread may call any operation, also several at once, but for Init,
// which comes first, and Release, which comes last.
//
// What callers may rely on:
// - Getters never answer null. What they answer stays the same until Release: GetStorageManager and
//   GetDevIndexList give objects that pass each call on to the present manager and list. Indexes,
//   texts and command objects that came from earlier ones stay whole through rescans and updates.
// - An index means one drive, for the life of the process, also while the drive is away. One that
//   was away gets its index back, but for memory cards and flash drives.
// - No operation takes the scan lock, so it may be held while calling any of them.
// - No command of a plug-in runs on the caller's thread.
// - A plug-in that throws or hangs costs only itself.

#pragma once

#include <cstdint>
#include <functional>

#include "outside/include/feature_plugin.h"

enum eDIM_AuthMode : uint8_t;

// Which drives have proved that they are genuine. Belongs to the caller.
class IAuthResult {
 public:
  virtual ~IAuthResult() = default;
  virtual void Release() = 0;
  virtual bool IsAuthenticated(unsigned disk) = 0;  // false also for a disk that was no target
  // As the disk's record gives them. Null for a disk that isn't authenticated.
  virtual const char* GetAuthSerialNo(unsigned disk) = 0;
  virtual const char* GetAuthFWRevision(unsigned disk) = 0;
};

class FEATMODULES {
 public:
  struct __IAuthRequired {
    virtual bool IsTarget(unsigned disk) const = 0;
    virtual ~__IAuthRequired() = default;
  };

  virtual ~FEATMODULES() = default;

  // Ends the plug-ins side by side, 30 s for all together. No message comes afterwards.
  virtual void Release() = 0;

  // Both arguments are lent, and needed until Release. 1.
  virtual int Init(const ICPLManager* platform, IMutex* scanLock) = 0;

  // Loads the plug-in of this load name from the product's folder. 1; 6 when the feature has it
  // already; 2 on any failure, also when the number or the plug-in's identifier is another's.
  // Different features may be loaded at the same time.
  virtual int LoadModule(unsigned featureNumber, const char* loadName) = 0;

  // For an exchange of the plug-in's files. Waits up to 60 s for the commands that run; those that
  // take long don't keep others waiting meanwhile. What hasn't begun then, and all that comes
  // later, waits for the next LoadModule, and is dropped if that fails; after 15 s, features that
  // empty drives refuse it. 1, also when nothing was loaded: the files may be replaced. 2 when the
  // wait ran out, and the plug-in goes on working; also for one that doesn't come to its end, which
  // then keeps its feature number.
  virtual int UnloadModule(unsigned featureNumber) = 0;

  // Queues a copy of the command for the plug-in whose identifier is exactly `featureId`: 1. 2 when
  // there is none. Says nothing of the command's own result.
  virtual int SendP2FMessage(const char* featureId, const char* json) = 0;

  // Gets every message of a plug-in, on the plug-in's threads, several at once. An empty function
  // ends that, and then no call is under way any more when this returns: don't call it from a
  // receiver. Messages without a receiver are dropped.
  virtual void SetMessageReceiver(
      const std::function<void(const char* featureId, const char* json, bool visible)>&) = 0;

  // Returns when the drives are listed and all their records filled. The marks that were set from
  // outside are back at their defaults. A scan that failed gives an empty list. One that can't have
  // all drives within 60 s, since somebody keeps his, leaves everything as it was. Waits for drives
  // that were made to leave the bus.
  virtual void ScanDevices(bool firstScan) = 0;
  virtual void UpdateSysInfoNonDevice() = 0;
  virtual void FirstScanCompleted() = 0;

  // 1 and a result, which tells nothing of disks that are no targets.
  virtual int AuthenticateDrives(IAuthResult** out, const __IAuthRequired& targets) = 0;

  virtual IDIM* GetDIM() = 0;
  virtual ISIM* GetSIM() = 0;
  virtual ISILManager* GetStorageManager() = 0;
  virtual ISILDevIndexList* GetDevIndexList() = 0;

  virtual int LoadZOR() = 0;    // 1 when there is a storage layer, 2 on failure
  virtual int UnloadZOR() = 0;  // 1: its files may be replaced, and the next LoadZOR takes the new
  // After an update of modules: LoadZOR, and the drives' records filled anew. List, indexes and
  // marks stay as they were.
  virtual int RefreshZOR() = 0;

  // Passed on to the disk information manager's operations of the same names.
  virtual void SetIsOrvendaSSD(unsigned disk, bool) = 0;
  virtual void SetIsOrvendaUFD(unsigned disk, bool) = 0;
  virtual void SetIsOrvendaSDC(unsigned disk, bool) = 0;
  virtual void SetIsOrvendaSDXCNVMe(unsigned disk, bool) = 0;
  virtual void SetIsOrvendaSSDWithEnclosure(unsigned disk, bool) = 0;
  virtual void SetAuthMode(unsigned disk, eDIM_AuthMode) = 0;
  virtual void SetArrangedDiskIndex(unsigned disk) = 0;
  virtual void ResetArrangedDiskIndexVec() = 0;
  virtual void SetBenchProfile(unsigned disk, int, int, int, int, int, int, int, int, int, int, int,
                               int, int, int) = 0;
  virtual void SetTempCriteria(unsigned disk, unsigned warning, unsigned critical) = 0;
  virtual void SetVardenSupported(unsigned disk, bool, const wchar_t* notice) = 0;
};

// The library's export: 1 and an object, which its owner ends with Release. 2 and no object when
// one of the managers that it needs is missing, or while there is another one.
//
// When a plug-in can't be ended, what it may use outlives Release, and the process later ends
// without destroying its static objects.
extern "C" int GetNewFEATMODULES(FEATMODULES** out);
using CreateFeatureModulesFunction = int (*)(FEATMODULES**);
