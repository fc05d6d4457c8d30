// The export of the library, and the whole way of an update.

#include "Dev/BL/FWUPDATE/update_manager.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/wipe.h"

extern "C" EXPORTED IFWUPDATE* CreateNew_FWUMgr() { return new FWUpdateManager; }

int FWUpdateManager::DownloadFirmware(unsigned disk, const wchar_t* package, const char* image,
                                      const unsigned char* key, unsigned char keyLength) {
  return RunUpdate(L"FWUM", __func__, [&] {
    key_.assign(key, key + keyLength);
    const WipeAtEnd wipe(key_);
    return _Update(disk, package, image);
  });
}

int FWUpdateManager::_Update(unsigned disk, const std::wstring& package,
                             const std::string& imageName) {
  const Loaded<IFWFLASH> flasher = _Init();
  const Owned<ITalUPPLC> encryption(CreateNew_Tal_UPPLC());
  const auto encryptor = NewEncryptor(*encryption);

  const std::wstring folder = _UnzipFWFile(package);
  _DecodeDSRD(*encryptor, folder + L"/DSRD.enc");

  const Owned<IDIComm> drive(drives_->GetNewDiskInfo_Common(disk));
  if (!drive) throw UpdateFailure{FWU_NO_DRIVE, L"Disk object not found", L"FWUPDATE"};
  FWPackageManager matcher(packageList_, drive->GetModelName(), drive->GetFWRevision(),
                           drive->GetReadBuffer());
  matcher.SSDScanDiskManager();

  const PlainFile image =
      _DecryptImage(*encryptor, folder, imageName, flasher->IsMultiBinarySupportSSD(), matcher);
  flasher->SetZOR(manager_, list_);
  // What it throws can only be read while its library is there.
  const int result = AtBoundary(L"FWUM", "DownloadFirmware", int{FWU_BAD_PACKAGE}, [&] {
    return flasher->UpdateFirmware(disk, image.data, image.length, drive->GetReadBuffer());
  });
  if (result != FWU_DONE) throw UpdateFailure{result, L"Failed to update the firmware"};
  return result;
}

// A flasher may come with each package: its library is given back at the end of the update.
Loaded<IFWFLASH> FWUpdateManager::_Init() {
  LoadedLibrary library("FWFLASH");
  const auto create = library.Find<CreateFlasherFunction>("CreateNew_FWUPDATE");
  if (library && !create) TP_LOG(L"FWUpdateManager", Failure, L"Failed to Load FW Update library");
  Owned<IFWFLASH> flasher(create ? create() : nullptr);
  if (!flasher) throw UpdateFailure{FWU_NO_LIBRARY, L"Failed to init"};
  return {std::move(library), std::move(flasher)};
}
