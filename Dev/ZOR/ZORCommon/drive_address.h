// What a device path says about the way to its drive.

#pragma once

#include <cstdint>
#include <optional>
#include <string>

// The number behind "entry_id:" or "smart_if_id:". None when the path has no such item, or one that
// is no number. 0 means that there is no such object.
std::optional<uint64_t> RegistryId(const char* path, const std::string& key);

// `Open` of the transfers. 1: the path's disk is there, and `entryId` is set, maybe to 0. 7: the disk
// is gone, or the object that serves the drive: one that was pulled and plugged in again has another,
// even where its disk has the old number. 2: the path has no readable "entry_id:". Failures are
// logged as those of `Open`.
int OpenDrive(const std::string& path, uint64_t& entryId);
