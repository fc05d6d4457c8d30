/*
 * Fetches descriptions of volumes and partitions from two sources: property lists printed by
 * diskutil, and disk arbitration. For APFS and CoreStorage the way starts at a partition's
 * registry entry and goes down one class of child at a time to the entry whose BSD name the source
 * is then asked about. A step that fails is logged and ends the walk with an empty result, so
 * callers must check before they use it.
 */
#include "Dev/CPL/HOSTOPS/listing.h"

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/Foun/disk_questions.h"
#include "Dev/Foun/logger.h"
#include "mac/disks.h"

mac::Value DiskUtilityList(const char* function, const wchar_t* what,
                           const std::vector<std::string>& arguments) {
  const std::optional<std::string> output = runDiskUtil(arguments);
  if (!output) {
    TP_LOG_AS(function, kDiskModule, Failure, L"Failed to get list of " << what);
    return {};
  }
  int error = 0;
  mac::Value list = mac::CFPropertyListCreateWithData(*output, &error);
  // Tested by the list itself; the error number only serves the log record.
  if (list.exists()) return list;
  TP_LOG_AS(function, kDiskModule, Failure,
            L"Failed to parse property list of " << what << L", err: " << error);
  return {};
}

mac::Value _GetAPFSContainerDict(const mac::io_service_t& partition) {
  mac::io_service_t entry = partition;
  for (const char* step : {"AppleAPFSContainerScheme", "AppleAPFSMedia"}) {
    // Each round starts from the entry found by the last one: from partition disk0s2 to its
    // container scheme, then to the container's own disk, say disk3, which is the name that
    // diskutil gets.
    entry = CPLDiskImplMac::_GetServiceFromRegistry(entry, step);
    if (entry) continue;
    TP_LOG(kDiskModule, Failure, L"Failed to get " << step << L" service from IORegistry");
    return {};
  }
  const std::string disk = mac::IORegistryEntryCreateCFProperty(entry, "BSD Name").asString();
  return DiskUtilityList(__func__, L"apfs volumes", {"apfs", "list", "-plist", disk});
}

uint64_t SizeOfStores(const mac::Value& container) {
  uint64_t size = 0;
  // A container on stores of 250 and 500 GB gives 750 GB, in bytes.
  for (const mac::Value& store : container["PhysicalStores"].items())
    size += store["Size"].asUInt();
  return size;
}

CoreStorageVolume CoreStorageVolumeOf(const mac::io_service_t& partition, const std::string& disk,
                                      const char* function) {
  // `logged` differs from the class in the last step only: the class is CoreStorageLogical, the
  // record says CoreStorageVolume.
  constexpr struct {
    const char *className, *logged;
  } kSteps[] = {{"CoreStoragePhysical", "CoreStoragePhysical"},
                {"CoreStorageGroup", "CoreStorageGroup"},
                {"CoreStorageLogical", "CoreStorageVolume"}};
  auto failed = [&](const std::string& text) {
    TP_LOG_AS(function, kDiskModule, Failure, text);
    // Both members are empty then, whichever step failed.
    return CoreStorageVolume{};
  };

  mac::io_service_t entry = partition;
  for (const auto& [className, logged] : kSteps) {
    entry = CPLDiskImplMac::_GetServiceFromRegistry(entry, className);
    if (!entry) {
      return failed(std::string("Failed to get ") + logged +
                    " service from IORegistry, bsdName: " + disk);
    }
  }
  // From here on the name is that of the logical volume, not `disk`, which is the partition's and
  // only serves the log records.
  const std::string name = mac::IORegistryEntryCreateCFProperty(entry, "BSD Name").asString();
  if (name.empty()) return failed("Failed to get bsdName from IORegistry");
  const mac::DASessionRef session = mac::DASessionCreate();
  if (!session) return failed("Failed to create session for disk, bsdName: " + disk);
  const mac::DADiskRef volume = mac::DADiskCreateFromBSDName(session, name);
  if (!volume) return failed("Failed to create disk from bsd name, bsdName: " + name);
  mac::Value description = mac::DADiskCopyDescription(volume);
  if (!description.exists()) return failed("Failed to copy disk description, volume: " + name);
  return {entry, std::move(description)};
}
