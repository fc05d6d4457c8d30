// How fast drives are scanned, each beside a plain read of its image from end to end.
#include <fcntl.h>
#include <unistd.h>

#include "Dev/ZOR/ZORCommon/interface_ids.h"
#include "Dev/ZOR/ZORCommon/scan_objects.h"
#include "bench.h"
#include "mac/machine/machine.h"
#include "tests/support/service.h"

namespace bench {
namespace {

// Reads 16 MiB per timed call, once from a drive's image file and once through the drive's DMA
// reader. Both walk the image by the same Next, each closure with a counter of its own, so they
// cover the same stretches in the same order. These names are template arguments, so each drive
// gets its own pair of functions, and the tables can hold them as plain function pointers.
constexpr char kSata[] = "sata", kUsbSata[] = "usb-sata", kUsbNvme[] = "usb-nvme";

// The image is read piece after piece, and from the beginning again.
constexpr std::size_t kImage = 256 << 20, kPiece = 16 << 20, kMiB = 1 << 20;
// Piece 0 starts at 0, piece 1 at 16 MiB, piece 15 at 240 MiB, and piece 16 is back at 0.
std::size_t Next(std::size_t& piece) { return piece++ * kPiece % kImage; }

template <const char* drive>
std::function<void()> ReadImage() {
  const std::string path = mac::machine::Folder() + "/disks/" + drive + ".img";
  const int file = open(path.c_str(), O_RDWR | O_CREAT, 0666);
  Bytes data(kMiB, 0x5A);
  // Fills the whole image, since a pread beyond the end of the file would come up short and abort.
  for (std::size_t at = 0; at < kImage; at += kMiB) {
    if (pwrite(file, data.data(), kMiB, at) != kMiB) std::abort();
  }
  return [file, piece = std::size_t{0}, data]() mutable {
    const std::size_t first = Next(piece);
    for (std::size_t at = first; at < first + kPiece; at += kMiB) {
      if (pread(file, data.data(), kMiB, at) != kMiB) std::abort();
    }
  };
}

const Service& TheService() {
  // Made on first use, which falls after main has set up the machine; the tables themselves are
  // filled before main.
  static const Service service;
  return service;
}

template <const char* drive>
std::function<void()> Scan() {
  std::shared_ptr<ISILDevDMARead> reader = TheService().Make<ISILDevDMARead>(drive);
  if (reader->ExecIdentifyDisk(0) != SCAN_OK) std::abort();
  return [reader, piece = std::size_t{0}]() mutable {
    const auto size = reader->GetSectorSize(), atOnce = reader->GetMaxXferLen() / size;
    // From bytes to sectors: with sectors of 512 bytes, piece 1 starts at sector 32768 and is as
    // many sectors long.
    const auto first = Next(piece) / size;
    for (auto at = first; at < first + kPiece / size; at += atOnce) {
      if (reader->ExecDMARead(at, atOnce, size) != SCAN_OK) std::abort();
    }
  };
}

const Measurements kScans = {
    {"its image, SATA", "", ReadImage<kSata>},
    {"its image, USB-SATA", "", ReadImage<kUsbSata>},
    {"its image, USB-NVMe", "", ReadImage<kUsbNvme>},
    {"scan of 16 MiB, SATA", "its image, SATA", Scan<kSata>},
    {"scan of 16 MiB, USB-SATA", "its image, USB-SATA", Scan<kUsbSata>},
    {"scan of 16 MiB, USB-NVMe", "its image, USB-NVMe", Scan<kUsbNvme>},
};

}  // namespace
}  // namespace bench
