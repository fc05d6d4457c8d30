// A drive whose disk is to be changed as a whole, or in its partitions, by the disk utility. That
// knows disks by their numbers alone, and a number is soon another drive's. So:
//
//   const auto drive = WholeDrive::At(*host_, request.diskIndex);
//   if (!drive) return kNoDrive;
//   ...
//   const auto number = drive->DiskNumber();
//   if (!number || !disk->InitializeAndFormatDisk(*number, size)) return kFailed;

#pragma once

#include <cstdint>
#include <optional>

#include "outside/include/feature_plugin.h"

class WholeDrive {
 public:
  enum SystemDisk { kNeverTheSystems, kAlsoTheSystems };

  // The drive of this index. None when it isn't there, or nobody knows what it holds. The disk of
  // the running system, or of its user's home (vital_disks.h), must be asked for: its partitions
  // may be changed, the whole never.
  static std::optional<WholeDrive> At(IFeatCommonObjs& host, unsigned index,
                                      SystemDisk system = kNeverTheSystems);

  // Its number now, 0 to 254; none when it has left. Ask right before each call that changes the
  // disk: partitioning takes long, and after a relink the drive has a new one.
  std::optional<unsigned char> DiskNumber() const;
  uint8_t Index() const { return static_cast<uint8_t>(index_); }

 private:
  WholeDrive(const ISILDevIndexList& drives, unsigned index) : drives_(&drives), index_(index) {}

  const ISILDevIndexList* drives_;  // the feature module manager's
  unsigned index_;
};

// Other features see in the drive's record what it holds now. Waits for all who have claimed one.
// False: this one can't be claimed.
bool UpdateRecord(IFeatCommonObjs& host, uint8_t diskIndex);
