// The order in which drives are shown, the same in every list and for every plug-in.

#include <algorithm>
#include <tuple>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/feat_list.h"
#include "outside/include/featmodules.h"

namespace {

// Drives that are proved to be the maker's come first, and the one with the running system before
// all.
enum Group { kStartUpDrive, kGenuine, kMakers, kOthers };

// Within a group, by what they are and how they are attached.
enum Kind {
  kMakersNvme,
  kPortableNvme,
  kMakersSata,
  kPortableSata,
  kFlashDrive,
  kCard,
  kOem,
  kOtherNvme,
  kOtherSata,
  kAnyOther,
};

// Kinds of which the drives that came while the service runs follow the others.
bool IsPluggedIn(Kind kind) {
  return kind == kPortableNvme || kind == kPortableSata || kind == kFlashDrive || kind == kCard;
}

Kind KindOf(const IDIComm& drive, eDIM_IntfType type) {
  const bool ssd = drive.IsOrvendaSSD(), portable = drive.IsOrvendaRIRA();
  if (ssd && type == DIM_NVME) return kMakersNvme;
  if (portable && type == DIM_USB_NVME) return kPortableNvme;
  if (ssd && type == DIM_SATA) return kMakersSata;
  if (portable && type == DIM_USB_SATA) return kPortableSata;
  if (drive.isOrvendaUFD()) return kFlashDrive;
  if (drive.isOrvendaSDC() || drive.isOrvendaSDXCNVMe()) return kCard;
  if (drive.IsOrvendaOEM()) return kOem;
  if (!ssd && type == DIM_NVME) return kOtherNvme;
  if (!ssd && type == DIM_SATA) return kOtherSata;
  return kAnyOther;
}

struct Place {
  Group group = kOthers;
  Kind kind = kAnyOther;
  std::string arrival;  // serial numbers of drives that came later; empty for all others

  bool operator<(const Place& other) const {
    return std::tie(group, kind, arrival) < std::tie(other.group, other.kind, other.arrival);
  }
};

// `arrivals`: serial numbers of the portable drives that came while the service runs.
Place PlaceOf(const AdditionalFeatureForOneDrive& drive, const IDIM& drives,
              const std::set<std::string>& arrivals) {
  Place place;
  const Owned<IDIComm> record(drives.GetNewDiskInfo_Common(drive.index));
  if (drive.isOrvendaGenuine) place.group = drive.isOsDisk ? kStartUpDrive : kGenuine;
  if (!record) return place;  // it has just left
  if (!drive.isOrvendaGenuine && (record->IsOrvendaOEM() || record->IsOrvendaRIRA()))
    place.group = kMakers;
  place.kind = KindOf(*record, drives.GetIntfTypeOfDev(drive.index));
  if (IsPluggedIn(place.kind) && arrivals.count(record->GetSerialNo()) != 0)
    place.arrival = record->GetSerialNo();
  return place;
}

}  // namespace

void FeatList::ArrangeFeatureList() {
  TP_LOG(L"UIMGR", Info, L"Arrange feature list started");
  std::vector<AdditionalFeatureForOneDrive> drives;
  std::set<std::string> arrivals;
  {
    std::lock_guard lock(state_.listsMutex);
    drives = state_.drives;
    arrivals = state_.arrivals;
  }

  FEATMODULES& modules = *state_.featModules.get();
  std::vector<std::pair<Place, AdditionalFeatureForOneDrive>> placed;
  bool startUpDriveFound = false;
  for (AdditionalFeatureForOneDrive& drive : drives) {
    Place place = PlaceOf(drive, *modules.GetDIM(), arrivals);
    if (place.group == kStartUpDrive && std::exchange(startUpDriveFound, true))
      place.group = kGenuine;
    placed.emplace_back(std::move(place), std::move(drive));
  }
  std::stable_sort(placed.begin(), placed.end(),
                   [](const auto& left, const auto& right) { return left.first < right.first; });

  drives.clear();
  modules.ResetArrangedDiskIndexVec();
  for (auto& [place, drive] : placed) {
    modules.SetArrangedDiskIndex(drive.index);
    drives.push_back(std::move(drive));
  }
  {
    std::lock_guard lock(state_.listsMutex);
    state_.drives.swap(drives);
  }
  TP_LOG(L"UIMGR", Info, L"Arrange feature list finished");
}
