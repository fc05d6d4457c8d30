// What several operations ask the host of volumes and partitions. Failures are logged for the
// operation that asks (`function`) and give a Missing value.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mac/registry.h"

// Types of partitions, as the registry's "Content" names them.
inline constexpr char kBasicData[] = "EBD0A0A2-B9E5-4433-87C0-68B6B72699C7";
inline constexpr char kAPFSContainer[] = "7C3457EF-0000-11AA-AA11-00306543ECAC";
inline constexpr char kCoreStorage[] = "53746F72-6167-11AA-AA11-00306543ECAC";

// The disk utility's answer, a property list; `what` is its name in log records.
mac::Value DiskUtilityList(const char* function, const wchar_t* what,
                           const std::vector<std::string>& arguments);

// The listing of the APFS container that a partition belongs to, as an array of one, "Containers".
mac::Value _GetAPFSContainerDict(const mac::io_service_t& partition);

// The size of all partitions that the container lies on, on one disk or several.
uint64_t SizeOfStores(const mac::Value& container);

// The one volume of a CoreStorage partition of `disk`, and what disk arbitration tells of it.
struct CoreStorageVolume {
  mac::io_service_t entry;
  mac::Value description;
};
CoreStorageVolume CoreStorageVolumeOf(const mac::io_service_t& partition, const std::string& disk,
                                      const char* function);
