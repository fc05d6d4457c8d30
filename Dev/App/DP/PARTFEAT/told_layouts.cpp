/*
 * Keeps, for each disk number, which disk was shown under it and where each name lay, so that an
 * order can be held against what its user saw. `Remember` writes this, `MayMean` and `PlaceOf`
 * read it, all under one mutex.
 */
#include "Dev/App/DP/PARTFEAT/told_layouts.h"

#include "Dev/Foun/texts.h"

using tp_strutils::WideToUTF8;

bool ToldLayouts::MayMean(unsigned char number, const mac::io_service_t& disk) const {
  const std::lock_guard lock(mutex_);
  const auto told = disks_.find(number);
  return told == disks_.end() || told->second.disk == disk;
}

PartitionPlace ToldLayouts::PlaceOf(unsigned char disk, const std::string& name,
                                    PartitionPlace ordered) const {
  constexpr PartitionPlace kNowhere{UINT64_MAX, UINT64_MAX};
  const std::lock_guard lock(mutex_);
  const auto told = disks_.find(disk);
  if (told == disks_.end()) return ordered;
  const auto& [entry, places, last] = told->second;
  const auto shown = last.find(name);
  // An offset or size of 0 means "any" and proves nothing, so such an order gets the remembered
  // place instead.
  const bool isShown = shown != last.end() && ordered.offset != 0 && ordered.size != 0 &&
                       ordered.offset == shown->second.offset && ordered.size == shown->second.size;
  if (isShown) return ordered;
  const auto place = places.find(name);
  return place == places.end() ? kNowhere : place->second;
}

void ToldLayouts::Remember(const DISK_INFO& layout, const mac::io_service_t& disk,
                           bool withFailure) {
  if (!disk) return;
  const Places places = PlacesOn(layout);
  const std::lock_guard lock(mutex_);
  if (!withFailure) {
    disks_[layout.driveNumber] = {disk, places, places};
  } else if (const auto told = disks_.find(layout.driveNumber); told != disks_.end()) {
    // `insert` leaves known names alone: if "disk4s2" was told at 1000 and now lies at 5000,
    // `places` keeps 1000 while `last` gets 5000.
    told->second.places.insert(places.begin(), places.end());
    told->second.last = places;
  }
}

ToldLayouts::Places ToldLayouts::PlacesOn(const DISK_INFO& disk) {
  Places places;
  for (const CPLPartitionInfo& partition : disk.partitions) {
    const PartitionPlace place{partition.partitionOffset, partition.partitionSize};
    places[WideToUTF8(partition.bsdName)] = place;
    // Volumes share the place of their partition, so a container's name is found too.
    for (const CPLVolumeInfo& volume : disk.volumes) {
      if (volume.partitionNumber == partition.partitionNumber)
        places[WideToUTF8(volume.bsdName)] = place;
    }
  }
  return places;
}
