// The export of the library.

#include "Dev/BL/FWUPDATE/manager.h"
#include "Dev/Foun/export.h"

namespace {

class FWUpdateManager : public IFWUPDATE {
 public:
  void Release() override { delete this; }
  void SetBL(const IDIM*) override {}
  void SetZOR(const ISILManager*, const ISILDevIndexList*) override {}
  void SetCPL(const ICPLManager*) override {}
  int DownloadFirmware(unsigned, const wchar_t*, const char*, const unsigned char*,
                       unsigned char) override {
    return FWU_BAD_PACKAGE;
  }
};

}  // namespace

extern "C" EXPORTED IFWUPDATE* CreateNew_FWUMgr() { return new FWUpdateManager; }
