// The flasher for drives whose packages hold an image for each variant. The storage layer does the
// work.

#include <iterator>
#include <limits>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "outside/include/fwflash.h"

namespace {

constexpr wchar_t kModule[] = L"MULTIFW";

// What the storage layer answers becomes a code, which is logged; the code becomes the result.
constexpr int kDone = 1, kFailed = 2, kException = 5;

int CodeOf(int answer) {
  constexpr int kCodes[] = {2, 1, 2, 2, 2, 5, 6, 2, 2, 2, 2, 7, 8, 9, 10, 11, 12, 13, 14, 15, 26};
  return answer >= 0 && answer < static_cast<int>(std::size(kCodes)) ? kCodes[answer] : kFailed;
}

int ResultOf(int code) {
  if (code == 26) return 20;
  return code >= 5 && code <= 15 ? code + 4 : kFailed;
}

class MULTIFW : public IFWFLASH {
 public:
  void Release() override { delete this; }
  bool IsMultiBinarySupportSSD() override { return true; }
  void SetZOR(const ISILManager* manager, const ISILDevIndexList* drives) override {
    manager_ = manager;
    drives_ = drives;
  }

  int UpdateFirmware(unsigned disk, const unsigned char* image, unsigned long length,
                     const char*) override {
    const int code = AtBoundary(kModule, "UpdateFirmwareImp", kException,
                                [&] { return UpdateFirmwareImp(disk, image, length); });
    if (code == kDone) return kDone;
    TP_LOG(kModule, Failure, L"FW Download Failed : " << code);
    return ResultOf(code);
  }

 private:
  int UpdateFirmwareImp(unsigned disk, const unsigned char* image, unsigned long length) const {
    const ISILDevIndex* drive = nullptr;
    if (!drives_ || drives_->GetDevIndex(&drive, disk) != ZOR_OK || !drive) {
      TP_LOG(kModule, Failure, L"Failed to get DevIndex");
      return kFailed;
    }
    const auto update = Make<ISILDevFWUpdate>(*manager_, *drive);
    if (!update || length > std::numeric_limits<unsigned>::max()) return kFailed;
    update->SetFWFileBuffer(image);
    update->SetFWFileSize(static_cast<unsigned>(length));
    return CodeOf(update->Execute());
  }

  const ISILManager* manager_ = nullptr;
  const ISILDevIndexList* drives_ = nullptr;
};

}  // namespace

extern "C" EXPORTED IFWFLASH* CreateNew_FWUPDATE() { return new MULTIFW; }
