// The raw nodes /dev/diskN and /dev/rdiskN of whole disks.
#include <cerrno>
#include <map>
#include <mutex>

#include "mac/disks.h"
#include "mac/disks/picture.h"
#include "mac/drives/drive.h"
#include "mac/process.h"

namespace mac::raw {
namespace {

struct OpenNode {
  std::string node, drive;
  std::uint64_t entry = 0;  // the disk may leave, and another get its number
  std::int64_t offset = 0;
};

// Neither the mutex nor the map is ever destroyed, so calls made while the process exits still
// find them.
std::mutex& mutex = *new std::mutex;
auto& nodes = *new std::map<int, OpenNode>;
// Counts up from 1 and is not reused after a close. These descriptors are apart from the host's
// and work only with the calls here.
int lastDescriptor = 0;

int Fail(int error) {
  errno = error;
  return -1;
}

// A fault may name the node as the caller does, or the disk.
std::optional<machine::Options> FaultOf(const char* point, const std::string& node) {
  // Turns "/dev/rdisk3" into "disk3". The node must contain "disk", or substr throws; open
  // therefore looks the disk up first.
  const std::string name = node.substr(node.rfind("disk"));
  return machine::Fault(point, {node, "/dev/" + name, "/dev/r" + name, name});
}

int ErrorOf(const machine::Options& fault, int otherwise) {
  return static_cast<int>(machine::Number(fault, "errno", otherwise));
}

}  // namespace

int open(const std::string& node) {
  disks::PicturePtr now = disks::Now();
  const disks::Entry* disk = now->DiskOfNode(node);
  if (!disk) return Fail(ENOENT);
  if (auto fault = FaultOf("raw.open", node)) return Fail(ErrorOf(*fault, EIO));
  if (disk->medium->drive->owner != NSUserName()) return Fail(EACCES);
  std::lock_guard lock(mutex);
  nodes[++lastDescriptor] = {node, disk->drive, disk->id, 0};
  return lastDescriptor;
}

std::int64_t lseek(int descriptor, std::int64_t offset) {
  std::lock_guard lock(mutex);
  auto found = nodes.find(descriptor);
  if (found == nodes.end()) return Fail(EBADF);
  if (offset < 0) return Fail(EINVAL);
  // The offset is absolute and is not compared with the drive's size.
  return found->second.offset = offset;
}

std::int64_t read(int descriptor, void* buffer, std::size_t length) try {
  OpenNode node;
  {
    std::lock_guard lock(mutex);
    auto found = nodes.find(descriptor);
    if (found == nodes.end()) return Fail(EBADF);
    // A copy is taken so that the lock is not held during the drive's read, which would block all
    // other descriptors.
    node = found->second;
  }
  if (!disks::Now()->ById(node.entry)) return Fail(ENXIO);
  if (auto fault = FaultOf("raw.read", node.node)) {
    if (!fault->count("short")) return Fail(ErrorOf(*fault, EIO));
    // A "short" fault still reads, but less: with 512, a request for 4096 bytes gets at most 512,
    // and the offset moves by what was read.
    length = std::min<std::size_t>(length, machine::Number(*fault, "short"));
  }
  const std::int64_t got = drives::Read(node.drive, node.offset, buffer, length);
  if (got < 0) return Fail(static_cast<int>(-got));
  std::lock_guard lock(mutex);
  auto found = nodes.find(descriptor);
  // The descriptor may have been closed during the read; the bytes are still returned, but there
  // is no offset left to move.
  if (found != nodes.end()) found->second.offset = node.offset + got;
  return got;
} catch (const std::exception&) {
  return Fail(EIO);
}

int close(int descriptor) {
  std::lock_guard lock(mutex);
  return nodes.erase(descriptor) ? 0 : Fail(EBADF);
}

int OpenCount() {
  std::lock_guard lock(mutex);
  return static_cast<int>(nodes.size());
}

}  // namespace mac::raw
