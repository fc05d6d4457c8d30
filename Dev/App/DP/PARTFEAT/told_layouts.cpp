#include "Dev/App/DP/PARTFEAT/told_layouts.h"

#include "Dev/Foun/texts.h"

using tp_strutils::WideToUTF8;

PartitionPlace ToldLayouts::PlaceOf(unsigned char disk, const std::string& name,
                                    PartitionPlace unknown) const {
  constexpr PartitionPlace kNowhere{UINT64_MAX, UINT64_MAX};
  const std::lock_guard lock(mutex_);
  const auto places = disks_.find(disk);
  if (places == disks_.end()) return unknown;
  const auto place = places->second.find(name);
  return place == places->second.end() ? kNowhere : place->second;
}

void ToldLayouts::Remember(const DISK_INFO& disk, bool withFailure) {
  Places places = PlacesOn(disk);
  const std::lock_guard lock(mutex_);
  if (!withFailure) {
    disks_[disk.driveNumber] = std::move(places);
  } else if (const auto known = disks_.find(disk.driveNumber); known != disks_.end()) {
    known->second.merge(places);
  }
}

ToldLayouts::Places ToldLayouts::PlacesOn(const DISK_INFO& disk) {
  Places places;
  for (const CPLPartitionInfo& partition : disk.partitions) {
    const PartitionPlace place{partition.partitionOffset, partition.partitionSize};
    places[WideToUTF8(partition.bsdName)] = place;
    for (const CPLVolumeInfo& volume : disk.volumes) {
      if (volume.partitionNumber == partition.partitionNumber)
        places[WideToUTF8(volume.bsdName)] = place;
    }
  }
  return places;
}
