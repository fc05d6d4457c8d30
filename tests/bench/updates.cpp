// An update of a portable drive with an image of 8 MiB, beside what nothing shortens: `unzip` of
// its package, and an image that is read from a file and sent.
#include <fstream>

#include "Dev/BL/PORTUPDATE/manager.h"
#include "Dev/Foun/ProductData/drives.h"
#include "bench.h"
#include "tests/support/portable_drive.h"
#include "tests/support/service.h"
#include "tests/support/update_packages.h"

namespace bench {
namespace {

// Times a whole firmware update beside its unavoidable parts, unpacking the package and sending an
// image in chunks. Service and package are made on first use and shared by both entries. Each step
// goes through Require, so a failed step ends the run instead of giving a figure that is too good.
constexpr char kDrive[] = "usb-nvme";
// The image must be a multiple of the chunk, as the loop copies whole chunks: here 128, the last
// at offset 8,323,072.
constexpr size_t kImage = 8 << 20, kChunk = 65536;

const Service& TheService() {
  static const Service service;
  return service;
}

const UpdatePackage& ThePackage() {
  static const UpdatePackage package = Downloaded(
      "FWUP", {{"model", product::IdentityOf(kDrive).model}, {"size", std::to_string(kImage)}});
  return package;
}

void Require(bool done) {
  // An ordinary function, since the arguments do the work: inside an assert they would vanish
  // under NDEBUG.
  if (!done) std::abort();
}

std::function<void()> UnzipAndTransfer() {
  const std::string file = tp_strutils::WideToUTF8(ThePackage().file), folder = file + " unpacked";
  const std::string plain = file + " plain";
  control::Run({"firmware", plain, ThePackage().version, std::to_string(kImage)});
  return [=] {
    // -o overwrites without asking, which matters because each call unpacks into the same folder.
    Require(ProgramOutput("/usr/bin/unzip", {"-o", file, "-d", folder}).has_value());
    Bytes image(kImage);
    // A short file sets the failure bits, so good() holds only when all 8 MiB were read.
    Require(std::ifstream(plain).read(reinterpret_cast<char*>(image.data()), kImage).good());
    const Portable drive = Ready(TheService().Make<ISIL_PortableSSD>(kDrive));
    for (size_t offset = 0; offset < kImage; offset += kChunk) {
      Bytes chunk(&image[offset], &image[offset] + kChunk);
      Require(drive->FirmwareImageDownload(chunk, offset) == 1);
    }
    Require(drive->FirmwareImageCommit() == 1);
  };
}

std::function<void()> Update() {
  const auto disk = static_cast<unsigned char>(TheService().PlaceOf(kDrive));
  // Captured by the closure and so kept alive beyond each updater, which gets just the raw
  // pointer.
  const std::shared_ptr<ICPLManager> platform(CreateNew_CPL_Manager(),
                                              SILC_DeleteByRelease<ICPLManager>());
  return [=] {
    const Owned<IPORTUPDATE> updater(CreateNew_RIRAUpdateManager());
    Require(updater->Init() == 1);
    updater->SetZOR(&TheService().Manager(), &TheService().List());
    updater->SetCPL(platform.get());
    // If the package isn't there yet, the first call makes it, and Cost leaves that call untimed.
    const UpdatePackage& package = ThePackage();
    Require(updater->DownloadFirmware(disk, package.folder, package.file, package.key) == 1);
  };
}

const Measurements kUpdates = {
    {"unzip and transfer of 8 MiB", "", UnzipAndTransfer},
    {"update of a portable drive", "unzip and transfer of 8 MiB", Update},
};

}  // namespace
}  // namespace bench
