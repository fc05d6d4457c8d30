// What it costs to read all drives anew, beside the two parts of it that nothing shortens: the
// volume list, and the slowest drive.
#include "bench.h"
#include "tests/support/drives.h"

namespace bench {
namespace {

constexpr char kSlowest[] = "sd-card";  // pauses before each answer

const Drives& TheDrives() {
  static const Drives drives;
  return drives;
}

std::function<void()> VolumesAndSlowest() {
  return [slowest = TheDrives().IndexOf(kSlowest)] {
    TheDrives()->UpdateVolumeAndPartitionInfo();
    TheDrives()->UpdateOneDiskInfo(slowest);
  };
}

std::function<void()> AllDrives() {
  return [] { TheDrives()->UpdateDiskInfo(); };
}

const Measurements kRecords = {
    {"volumes and the slowest drive", "", VolumesAndSlowest},
    {"records of eight drives", "volumes and the slowest drive", AllDrives},
};

}  // namespace
}  // namespace bench
