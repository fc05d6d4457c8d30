#include "Dev/ZOR/SILH/device_list.h"

#include <algorithm>
#include <cstring>

DeviceInterface::eIntfType KnownInterface(DeviceInterface::eIntfType type) {
  const bool known = type >= DeviceInterface::SATA && type <= DeviceInterface::USB_NVME_SD_CARD;
  return known ? type : DeviceInterface::UNKNOWN;
}

eZOR_Err SILHDevIndexList::GetDevIndex(const ISILDevIndex** index, unsigned position) const {
  if (position >= entries_.size()) return ZOR_OUT_OF_RANGE;
  *index = &entries_[position];
  return ZOR_OK;
}

void SILHDevIndexList::AddDevIndex(ISILCDevIndex* index) {
  std::lock_guard lock(filling_);
  if (index->DevPath() == nullptr || index->Detail() == nullptr) return;
  entries_.emplace_back(KnownInterface(index->IntfType()), index->DevPath(), index->Detail(),
                        index->PhyDrvNo());
}

bool SILHDevIndexList::CheckIsDevExist(const char* devPath) {
  if (devPath == nullptr) return false;
  std::lock_guard lock(filling_);
  return std::any_of(entries_.begin(), entries_.end(), [devPath](const SILHDevIndex& entry) {
    return entry.DevPath() != nullptr && std::strcmp(entry.DevPath(), devPath) == 0;
  });
}
