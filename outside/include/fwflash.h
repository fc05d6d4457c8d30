// A firmware flasher for internal drives: a library with the load name FWFLASH.

#pragma once

class ISILDevIndexList;
class ISILManager;

class IFWFLASH {
 public:
  virtual ~IFWFLASH() = default;
  virtual void Release() = 0;
  // True: wants the package with an image for each variant of the drive; false: the single image.
  virtual bool IsMultiBinarySupportSSD() = 0;
  // Both are lent. Right before UpdateFirmware.
  virtual void SetZOR(const ISILManager* manager, const ISILDevIndexList* drives) = 0;
  // 1: the drive has taken the decrypted image. All else is the flasher's error. `readBuffer` is
  // the text of the drive's record.
  virtual int UpdateFirmware(unsigned disk, const unsigned char* image, unsigned long length,
                             const char* readBuffer) = 0;
};

extern "C" IFWFLASH* CreateNew_FWUPDATE();
using CreateFlasherFunction = IFWFLASH* (*)();
