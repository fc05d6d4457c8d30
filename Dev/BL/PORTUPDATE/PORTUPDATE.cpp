// The export of the library, and the operations of its manager.

#include <cerrno>

#include "Dev/BL/PORTUPDATE/update_manager.h"
#include "Dev/BL/WHOLEDISK/unmounted_disk.h"
#include "Dev/Foun/export.h"

extern "C" EXPORTED IPORTUPDATE* CreateNew_RIRAUpdateManager() { return new RIRAUpdateManager; }

namespace {

// Of the portable-drive manager.
void Require(int answer, int result, const wchar_t* failure) {
  if (answer != IPSSD::eResult_Done) throw UpdateFailure{result, failure + std::to_wstring(answer)};
}

}  // namespace

int RIRAUpdateManager::Init() {
  return RunUpdate(kModule, __func__, [&]() -> int {
    LoadedLibrary library("FILECRYPT");
    if (!library) throw UpdateFailure{eResult_NoLibrary, L"Failed to load library"};
    const auto create = library.Find<CreateFileEncryptionFunction>("CreateNew_Tal_UPPLC");
    if (!create)
      throw UpdateFailure{eResult_NoFactory,
                          L"Failed to get function pointer, err: " + std::to_wstring(errno)};
    encryptor_.reset();  // before what has made it
    encryption_ = {std::move(library), Owned<ITalUPPLC>(create())};
    if (encryption_) encryptor_ = NewEncryptor(*encryption_);
    if (!encryptor_) throw UpdateFailure{eResult_NoEncryptor, L"Failed to get object"};
    return eResult_Done;
  });
}

Loaded<IPSSD> RIRAUpdateManager::LoadRIRAManager() const {
  auto logic = LoadObject<CreatePortLogicFunction>("PORTLOGIC", "CreateNew_RIRA", [](Missing what) {
    const std::wstring error = L", err: " + std::to_wstring(errno);
    TP_LOG_AS("LoadRIRAManager", kModule, Failure,
              (what == Missing::kLibrary   ? L"Failed to load module" + error
               : what == Missing::kFactory ? L"Failed to get entry point" + error
                                           : L"Failed to create object"));
  });
  if (!logic) throw UpdateFailure{eResult_NoLibrary, L"Failed to load module"};
  logic->Init();
  logic->SetZOR(manager_, list_);
  return logic;
}

// What comes late into an open file would be lost. The drive has its update all the same.
int RIRAUpdateManager::Relink(unsigned char disk) {
  return RunUpdate(kModule, __func__, [&]() -> int {
    const Loaded<IPSSD> logic = LoadRIRAManager();
    if (!list_ || !platform_) throw UpdateFailure{eResult_NoSystemObject, L"Nobody can unmount"};
    UnmountedDisk volumes(*list_, disk, *platform_);
    if (!volumes) throw UpdateFailure{eResult_Done, L"The drive is in use, and stays"};
    logic->SetBlockRelinkEvent(IPSSD::eRelinkEvent_Update);
    if (logic->Relink(disk) == IPSSD::eResult_Done) volumes.Forget();  // the Mac mounts what comes
    return eResult_Done;
  });
}

int RIRAUpdateManager::Download(const char* operation, const std::wstring& folder,
                                const std::wstring& package, const std::string& key,
                                const Update& update) {
  return RunUpdate(kModule, operation, [&]() -> int {
    const Package opened = Open(folder, package, key);
    const Loaded<IPSSD> logic = LoadRIRAManager();
    update(opened, *logic);
    return eResult_Done;
  });
}

int RIRAUpdateManager::DownloadFirmware(unsigned char disk, const std::wstring& folder,
                                        const std::wstring& package, const std::string& key) {
  return Download(__func__, folder, package, key, [&](const Package& opened, IPSSD& logic) {
    const auto variant = [&] {
      unsigned buffer = 0;
      Require(logic.GetRbuf(disk, buffer), eResult_ReadBufferFailed, L"Failed to get data, ret: ");
      return buffer >> 24;
    };
    const bool hasVariants = !opened.Lists("<IFW>") && opened.Lists("MFW");
    const PlainFile image = hasVariants ? VariantImage(opened, variant()) : OnlyImage(opened);
    Require(logic.Update_FW(disk, image.data, image.length), eResult_FirmwareFailed,
            L"Failed to update the firmware, ret: ");
  });
}

int RIRAUpdateManager::DownloadBridgeFirmware(unsigned char disk, const std::wstring& folder,
                                              const std::wstring& package, const std::string& key) {
  return Download(__func__, folder, package, key, [&](const Package& opened, IPSSD& logic) {
    const PlainFile image = OnlyImage(opened);
    Require(logic.Update_BB(disk, image.data, image.length), eResult_FirmwareFailed,
            L"Failed to update the BB, ret: ");
  });
}

int RIRAUpdateManager::DownloadSArea(unsigned char disk, const std::wstring& folder,
                                     const std::wstring& package, const std::string& key) {
  return Download(__func__, folder, package, key, [&](const Package& opened, IPSSD& logic) {
    Require(logic.Update_SArea(disk, SecureArea(opened)), eResult_SecureAreaFailed,
            L"Failed to update the SArea, ret: ");
  });
}

int RIRAUpdateManager::UnzipAndDecryptImage(std::wstring& image, const std::wstring& folder,
                                            const std::wstring& package, const std::string& key) {
  return RunUpdate(kModule, __func__, [&]() -> int {
    image = SecureArea(Open(folder, package, key));
    return eResult_Done;
  });
}
