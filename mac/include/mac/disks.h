// Disks, mounted volumes and raw disk nodes. Never ask the host's kernel for these: all mount
// points are plain folders of one file system.

#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "mac/property_list.h"
#include "mac/registry.h"
#include "mac/run_loop.h"

namespace mac {

class DASessionRef {  // its callbacks end with its last copy
 public:
  explicit operator bool() const { return state_ != nullptr; }

 private:
  friend struct DiskAccess;  // the layer's own way in
  std::shared_ptr<struct DiskSessionState> state_;
};
class DADiskRef {
 public:
  explicit operator bool() const { return state_ != nullptr; }

 private:
  friend struct DiskAccess;
  std::shared_ptr<const struct DiskState> state_;
};
DASessionRef DASessionCreate();
DADiskRef DADiskCreateFromBSDName(const DASessionRef&,
                                  const std::string& name);  // "disk4" or "/dev/disk4"
DADiskRef DADiskCreateFromVolumePath(const DASessionRef&, const std::string& mountPoint);
Value DADiskCopyDescription(const DADiskRef&);  // Missing: the disk has gone
io_service_t DADiskCopyIOMedia(const DADiskRef&);
DADiskRef DADiskCopyWholeDisk(const DADiskRef&);  // of an APFS volume: the container disk
std::string DADiskGetBSDName(const DADiskRef&);
void DADiskUnmount(const DADiskRef&, bool whole);  // returns at once
void DARegisterDiskAppearedCallback(const DASessionRef&, const Value& match,
                                    std::function<void(const DADiskRef&)>);
void DARegisterDiskDisappearedCallback(const DASessionRef&, const Value& match,
                                       std::function<void(const DADiskRef&)>);
void DASessionScheduleWithRunLoop(const DASessionRef&, const CFRunLoopRef&);

// Keys of a description.
inline constexpr char kDADiskDescriptionMediaBSDNameKey[] = "DAMediaBSDName";
inline constexpr char kDADiskDescriptionMediaWholeKey[] = "DAMediaWhole";
inline constexpr char kDADiskDescriptionMediaRemovableKey[] = "DAMediaRemovable";
inline constexpr char kDADiskDescriptionMediaEjectableKey[] = "DAMediaEjectable";
inline constexpr char kDADiskDescriptionMediaContentKey[] = "DAMediaContent";
inline constexpr char kDADiskDescriptionDeviceInternalKey[] = "DADeviceInternal";
inline constexpr char kDADiskDescriptionDeviceProtocolKey[] = "DADeviceProtocol";
inline constexpr char kDADiskDescriptionDevicePathKey[] = "DADevicePath";
inline constexpr char kDADiskDescriptionVolumeMountableKey[] = "DAVolumeMountable";
inline constexpr char kDADiskDescriptionVolumeNetworkKey[] = "DAVolumeNetwork";
inline constexpr char kDADiskDescriptionVolumeKindKey[] = "DAVolumeKind";
inline constexpr char kDADiskDescriptionVolumeNameKey[] = "DAVolumeName";
inline constexpr char kDADiskDescriptionVolumePathKey[] = "DAVolumePath";
inline constexpr char kDADiskDescriptionVolumeUUIDKey[] = "DAVolumeUUID";

struct StatFs {
  std::string f_mntfromname, f_mntonname, f_fstypename;  // "/dev/disk3s1", mount point, kind
  std::uint64_t size, free;
  bool readOnly, hidden;
  // Each file there seems to belong to whoever asks, and everybody may change it.
  bool ignoresOwnership;
};
std::vector<StatFs> getmntinfo();                      // "/" first, then in order of mounting
bool statfs(const std::string& path, StatFs& volume);  // false: errno
bool fstatfs(int descriptor, StatFs& volume);          // of an open file or folder
int access(const std::string& path, int mode);         // as the system call
bool IsHidden(const std::string& path);                // the file flag 8000h
// Writes out what the volume holds in memory, and waits for it; 0, or -1: errno. This Mac holds
// nothing back: it notes the call as a record "sync".
int sync_volume_np(const std::string& mountPoint);
namespace raw {                                        // descriptors of this layer, not of the host
int open(const std::string& node);                     // read-only; -1: errno
std::int64_t lseek(int descriptor, std::int64_t offset);  // from the start; any offset is taken
std::int64_t read(int descriptor, void* buffer, std::size_t length);  // bytes read, -1: errno
int close(int descriptor);
int OpenCount();  // for tests: 0 at the end
}  // namespace raw
int DropCache(int descriptor);  // writes a file's data out and drops its cached pages; 0, -1

}  // namespace mac
