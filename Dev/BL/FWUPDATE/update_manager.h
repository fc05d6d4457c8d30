// The manager of internal drives' firmware. FWUPDATE.cpp has the whole update, package.cpp the
// steps on the package. Each step either does its work or ends the update with an UpdateFailure.

#pragma once

#include <string>
#include <vector>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/BFWPM/package_list.h"
#include "Dev/BL/FWUPDATE/manager.h"
#include "Dev/Foun/loaded_library.h"
#include "outside/include/filecrypt.h"
#include "outside/include/fwflash.h"

class FWUpdateManager : public IFWUPDATE {
 public:
  void Release() override { delete this; }
  void SetBL(const IDIM* drives) override { drives_ = drives; }
  void SetZOR(const ISILManager* manager, const ISILDevIndexList* list) override {
    manager_ = manager;
    list_ = list;
  }
  void SetCPL(const ICPLManager* platform) override { platform_ = platform; }
  int DownloadFirmware(unsigned disk, const wchar_t* package, const char* image,
                       const unsigned char* key, unsigned char keyLength) override;

 private:
  int _Update(unsigned disk, const std::wstring& package, const std::string& image);
  static Loaded<IFWFLASH> _Init();

  // The steps on the package take away what they have unpacked or read.
  std::wstring _UnzipFWFile(const std::wstring& package) const;  // gives its folder "FW"
  bool _ProcessUnzip(const std::wstring& archive, const std::wstring& folder) const;
  // Adds the records of the package's list to those that are there.
  void _DecodeDSRD(ITalUPPLCEncryptor& encryptor, const std::wstring& file);
  // With `hasVariants` the one for the drive that `matcher` stands for.
  PlainFile _DecryptImage(ITalUPPLCEncryptor& encryptor, const std::wstring& folder,
                          const std::string& name, bool hasVariants,
                          const FWPackageManager& matcher) const;
  // Gives the path of that one; empty when there is none.
  std::wstring _UnzipVariants(ITalUPPLCEncryptor& encryptor, const std::wstring& base,
                              const FWPackageManager& matcher) const;

  const IDIM* drives_ = nullptr;
  const ISILManager* manager_ = nullptr;
  const ISILDevIndexList* list_ = nullptr;
  const ICPLManager* platform_ = nullptr;

  std::vector<unsigned char> key_;  // zeros between updates
  std::vector<FWPackageManager::DSRDInfo> packageList_;
};
