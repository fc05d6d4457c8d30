// The storage layer as it is now, behind two objects that stay the same.
//
// Each update of the storage layer brings a new manager, each scan a new list. The ones before stay
// until the end, so that command objects, device indexes and texts that came from them stay whole.

#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "Dev/Foun/loaded_library.h"
#include "Dev/ZOR/ZORCommon/manager.h"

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

class PresentList : public ISILDevIndexList {
 public:
  void Release() override {}
  unsigned GetCount() const override;
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const override;

  std::atomic<const ISILDevIndexList*> now = nullptr;
};

// Any thread may call any operation.
class Storage {
 public:
  PresentManager manager;
  PresentList drives;

  // False: there is no new manager, and an earlier one goes on.
  bool Load();
  void Unload() { ++unloads_; }
  // Null: an empty list.
  void Show(Owned<ISILDevIndexList> list);

 private:
  std::mutex mutex_;
  std::vector<Loaded<ISILManager>> managers_;
  std::vector<Owned<ISILDevIndexList>> lists_;
  std::atomic<int> unloads_ = 0;
  int loadedAfter_ = -1;  // so many of them
};
