// The export of the library.

#include "Dev/BL/PORTUPDATE/manager.h"
#include "Dev/Foun/export.h"

namespace {

class RIRAUpdateManager : public IPORTUPDATE {
 public:
  void Release() override { delete this; }
  void SetZOR(const ISILManager*, const ISILDevIndexList*) override {}
  void SetCPL(const ICPLManager*) override {}
  int Init() override { return eResult_Done; }
  int DownloadBridgeFirmware(unsigned char, const std::wstring&, const std::wstring&,
                             const std::string&) override {
    return eResult_InvalidPackage;
  }
  int DownloadFirmware(unsigned char, const std::wstring&, const std::wstring&,
                       const std::string&) override {
    return eResult_InvalidPackage;
  }
  int DownloadSArea(unsigned char, const std::wstring&, const std::wstring&,
                    const std::string&) override {
    return eResult_InvalidPackage;
  }
  int Relink(unsigned char) override { return eResult_NoLibrary; }
  int UnzipAndDecryptImage(std::wstring&, const std::wstring&, const std::wstring&,
                           const std::string&) override {
    return eResult_InvalidPackage;
  }
};

}  // namespace

extern "C" EXPORTED IPORTUPDATE* CreateNew_RIRAUpdateManager() { return new RIRAUpdateManager; }
