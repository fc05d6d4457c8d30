#include "outside/featmodules/storage.h"

eZOR_Err PresentManager::Scan(ISILDevIndexList** list) {
  ISILManager* manager = now;
  return manager ? manager->Scan(list) : ZOR_FAILED;
}

eZOR_Err PresentManager::ScanWithPath(ISILDevIndexList** list, const char* path) {
  ISILManager* manager = now;
  return manager ? manager->ScanWithPath(list, path) : ZOR_FAILED;
}

eZOR_Err PresentManager::ScanCardReaders(ISILDevIndexList** list) {
  ISILManager* manager = now;
  return manager ? manager->ScanCardReaders(list) : ZOR_FAILED;
}

eZOR_Err PresentManager::CreateObj(void** object, const ISILDevIndex* index,
                                   const char* guid) const {
  const ISILManager* manager = now;
  return manager ? manager->CreateObj(object, index, guid) : ZOR_FAILED;
}

unsigned PresentList::GetCount() const {
  const ISILDevIndexList* list = now;
  return list ? list->GetCount() : 0;
}

eZOR_Err PresentList::GetDevIndex(const ISILDevIndex** index, unsigned position) const {
  const ISILDevIndexList* list = now;
  return list ? list->GetDevIndex(index, position) : ZOR_OUT_OF_RANGE;
}

bool Storage::Load() {
  const int unloads = unloads_;
  {
    const std::lock_guard lock(mutex_);
    if (loadedAfter_ == unloads) return true;
  }
  auto next = LoadObject<CreateManagerFunction>("SILH", "CreateNew_ZOR_Manager");
  if (!next || next->Init() != ZOR_OK) return false;

  const std::lock_guard lock(mutex_);
  managers_.push_back(std::move(next));
  manager.now = managers_.back().get();
  loadedAfter_ = unloads;
  return true;
}

void Storage::Show(Owned<ISILDevIndexList> list) {
  const std::lock_guard lock(mutex_);
  drives.now = list.get();
  if (list) lists_.push_back(std::move(list));
}
