// The storage layer as it is now, behind two objects that stay the same.
//
// Each update of the storage layer brings a new manager, each scan a new list. The ones before stay
// until the end, so that command objects, device indexes and texts that came from them stay whole.

#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "outside/featmodules/places.h"

// Lent to many: loading and unloading are its owner's.
class PresentManager : public ISILManager {
 public:
  void Release() override {}
  eZOR_Err Init() override { return ZOR_OK; }
  eZOR_Err UnloadAll() override { return ZOR_FAILED; }
  eZOR_Err Scan(ISILDevIndexList** list) override;
  eZOR_Err ScanWithPath(ISILDevIndexList** list, const char* path) override;
  eZOR_Err ScanCardReaders(ISILDevIndexList** list) override;
  eZOR_Err CreateObj(void** object, const ISILDevIndex* index, const char* guid) const override;

  std::atomic<ISILManager*> now = nullptr;
};

// A drive that a scan has found, and the registry entry of its disk.
struct FoundDrive {
  const ISILDevIndex* index = nullptr;  // null: nobody is at this place
  uint64_t disk = 0;
};
using FoundDrives = std::vector<FoundDrive>;

class Storage;

class PresentList : public ISILDevIndexList {
 public:
  explicit PresentList(Storage& storage) : storage_(storage) {}

  void Release() override {}
  unsigned GetCount() const override;
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const override;
  eZOR_Err AwaitReturn(unsigned position) const override;
  bool IsThere(unsigned position) const override;

  FoundDrive At(unsigned position) const;

  std::atomic<const FoundDrives*> now = nullptr;  // by index

 private:
  Storage& storage_;
};

// Any thread may call any operation.
class Storage {
 public:
  // The drives' records are read anew for one that is back.
  explicit Storage(const Owned<IDIM>& records) : records_(records) {}

  PresentManager manager;
  PresentList drives{*this};

  // False: there is no new manager, and an earlier one goes on.
  bool Load();
  void Unload() { ++unloads_; }

  // Shows what `scan` finds; null: an empty list. Waits while a drive is away that was made to
  // leave the bus. A scan that such a drive has cut through has missed it, and begins again. While
  // all drives are claimed.
  void Rescan(const std::function<Owned<ISILDevIndexList>()>& scan);

  // As that of the list.
  eZOR_Err AwaitReturn(unsigned index);

 private:
  class Away;
  using NewDrives = std::map<uint64_t, std::optional<Identity>>;

  unsigned AwaitReturns();
  NewDrives AskNewOnes(const FoundDrives& present);
  bool Show(Owned<ISILDevIndexList> found, unsigned returns);
  std::optional<Identity> Ask(const ISILDevIndex& drive) const;
  std::optional<Identity> Who(unsigned index);
  bool IsBackInTime(unsigned index);
  bool TakeBack(unsigned index, const Identity& drive, std::set<uint64_t>& others);
  void Publish(FoundDrives drives, Owned<ISILDevIndexList> found);

  const Owned<IDIM>& records_;
  std::mutex mutex_;
  std::vector<Loaded<ISILManager>> managers_;
  std::vector<Owned<ISILDevIndexList>> lists_;
  std::vector<std::unique_ptr<const FoundDrives>> shown_;
  Places places_;
  unsigned away_ = 0;     // drives that are waited for
  unsigned returns_ = 0;  // how many have been
  std::condition_variable returned_;
  std::atomic<int> unloads_ = 0;
  int loadedAfter_ = -1;  // so many of them
};
